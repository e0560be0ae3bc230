/*
 * Shows one form for two purposes: it summons the bot when it is inactive or unknown, and changes
 * its config or clears its memory while it is active. The values shown are computed on each render
 * by laying the room's unsaved edits over the state. An edit travels up from Fields into the
 * session's drafts and comes back as new form values; toConfig tidies them only when they are
 * sent.
 */
import { Bot, ChevronDown } from 'lucide-react';
import { useId } from 'react';
import { useStore } from 'zustand';
import { VOICE_BOT_LIMITS, type VoiceBotConfig, type VoiceBotState } from '../../../../protocol/bots/voiceBot';
import { Segments } from '../../../widgets/fields/Segments';
import { OneLine } from '../../../widgets/format/OneLine';
import { Button } from '../../../widgets/kit/Button';
import { Icon } from '../../../widgets/kit/Icon';
import type { VoiceBotSession } from '../session/VoiceBotSession';
import { DEFAULT_BOT_NAME, DEFAULT_VOICES, FALLBACK_PRESETS } from './choices';
import { fillForm, labelVoice, toConfig } from './panelView';
import css from './VoiceBotSettings.module.css';

/**
 * The literal types kept by "as const" let the chosen value pass into the config's responseMode
 * without a cast.
 */
const RESPONSE_MODES = [
  { value: 'free', label: 'Свободный диалог' },
  { value: 'mention', label: 'По имени' },
] as const;

interface VoiceBotSettingsProps {
  botSession: VoiceBotSession;
  roomId: string;
  /**
   * May be null: the form then works on the starting values, and the bot can be called before any
   * state has loaded.
   */
  state: VoiceBotState | null;
}

/** The bot's name, voice and character: for calling it, or for changing it while it is in the call. */
export function VoiceBotSettings({ botSession, roomId, state }: VoiceBotSettingsProps) {
  const busy = useStore(botSession.store, (now) => now.busy);
  // Holds just the changed fields, and is undefined until the first edit in this room.
  const edits = useStore(botSession.drafts, (drafts) => drafts[roomId]?.settings);
  const form = fillForm(state, edits);
  // One pending action disables the buttons of both layouts, while the value of busy picks the one
  // that shows progress.
  const isBusy = busy !== null;

  // Merges into the edits and not into the whole form. With edits { name: 'Над' } and a change {
  // bargeIn: false } the draft holds those two fields, and the voice still follows the bot's own
  // settings. Storing the form would freeze the untouched fields too.
  const edit = (change: Partial<VoiceBotConfig>) => botSession.editDraft(roomId, { settings: { ...edits, ...change } });
  // Trimming waits until now, since doing it on each keystroke would make a space at the end of a
  // word impossible to type.
  const summon = () => void botSession.summon(toConfig(form));
  const save = () => void botSession.updateConfig(toConfig(form));
  const clearMemory = () => void botSession.clearMemory();

  return (
    <div className={css.form}>
      <Fields state={state} form={form} onEdit={edit} />
      {state?.active ? (
        <div className={css.actions}>
          <Button look="primary" busy={busy === 'config'} disabled={isBusy} onClick={save}>
            Сохранить
          </Button>
          <Button busy={busy === 'clear'} disabled={isBusy} onClick={clearMemory}>
            Очистить память
          </Button>
        </div>
      ) : (
        <div className={css.actions}>
          <Button
            look="primary"
            icon={Bot}
            busy={busy === 'join'}
            disabled={isBusy || state?.serviceConfigured === false}
            data-qel-voice-bot-join="true"
            onClick={summon}
          >
            Позвать AI-бота в звонок
          </Button>
        </div>
      )}
    </div>
  );
}

interface FieldsProps {
  state: VoiceBotState | null;
  form: VoiceBotConfig;
  /**
   * Takes just the fields that changed; the caller merges them into the draft.
   */
  onEdit: (change: Partial<VoiceBotConfig>) => void;
}

/**
 * A preset has no stored choice of its own: it looks pressed when its traits equal the form's,
 * both trimmed. Pressing one only replaces the traits text, and typing in that text releases it
 * again. The trim in toConfig therefore doesn't unmark a preset after saving.
 */
function Fields({ state, form, onEdit }: FieldsProps) {
  // Ties labels to their fields by ids that stay unique even if two such forms are on the page.
  const id = useId();
  // An empty list counts like a missing state, so the select always has something to offer. The
  // presets below follow the same rule.
  const voices = state?.voices.length ? state.voices : DEFAULT_VOICES;
  const presets = state?.presets.length ? state.presets : FALLBACK_PRESETS;
  // The same form without the edits. It fills the data-qel-stored attributes, which let typed text
  // be told from the stored value.
  const stored = fillForm(state);

  return (
    <>
      <label className={css.field}>
        Имя бота
        <input
          dir="auto"
          maxLength={VOICE_BOT_LIMITS.name}
          placeholder={DEFAULT_BOT_NAME}
          value={form.name}
          data-qel-stored={stored.name}
          onChange={(event) => onEdit({ name: event.target.value })}
        />
      </label>
      <div className={css.field}>
        <label htmlFor={`${id}voice`}>Голос</label>
        <select id={`${id}voice`} value={form.voiceId} onChange={(event) => onEdit({ voiceId: event.target.value })}>
          {/* Else the list would show its first voice, while another one is sent. */}
          {!voices.some((voice) => voice.id === form.voiceId) && <option>{form.voiceId}</option>}
          {voices.map((voice) => (
            <option key={voice.id} value={voice.id}>
              {labelVoice(voice)}
            </option>
          ))}
        </select>
        <Icon of={ChevronDown} size={16} />
      </div>
      <fieldset className={css.presets}>
        <legend>Характер (пресеты)</legend>
        {presets.map((preset) => (
          <button
            key={preset.id}
            type="button"
            aria-pressed={preset.traits.trim() === form.traits.trim()}
            onClick={() => onEdit({ traits: preset.traits })}
          >
            <OneLine text={preset.label} />
          </button>
        ))}
      </fieldset>
      <div className={css.field}>
        <label htmlFor={`${id}traits`}>Характер и манера общения</label>
        <textarea
          id={`${id}traits`}
          dir="auto"
          rows={2}
          maxLength={VOICE_BOT_LIMITS.traits}
          placeholder="Опишите характер или роль собеседника..."
          value={form.traits}
          data-qel-stored={stored.traits}
          onChange={(event) => onEdit({ traits: event.target.value })}
        />
      </div>
      <Segments
        label="Когда бот отвечает"
        segments={RESPONSE_MODES}
        value={form.responseMode}
        onChange={(responseMode) => onEdit({ responseMode })}
      />
      <label className={css.check}>
        <input type="checkbox" checked={form.bargeIn} onChange={(event) => onEdit({ bargeIn: event.target.checked })} />
        Можно перебивать
      </label>
    </>
  );
}
