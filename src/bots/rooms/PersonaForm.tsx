/*
 * Edits the persona of a new or an existing bot. The typed values are not local state: each change
 * goes to the `roomBots` store as a draft under `botId`, and the form renders that draft back.
 * Submitting only calls `onSubmit`; the parent does the saving and closes the form. The store also
 * tells whether this bot is being saved or its character card is being generated, and fields and
 * buttons lock accordingly.
 */
import { Check, Plus, Sparkles } from 'lucide-react';
import { type FormEvent, useEffect, useId, useRef } from 'react';
import { useStore } from 'zustand';
import { ROOM_BOT_LIMITS } from '../../../protocol/bots/roomBot';
import { FieldLabel } from '../../widgets/fields/FieldLabel';
import { Segments } from '../../widgets/fields/Segments';
import { TextArea } from '../../widgets/fields/TextArea';
import { TextField } from '../../widgets/fields/TextField';
import { Button } from '../../widgets/kit/Button';
import { ADD_TEXTS, EDIT_TEXTS, type FieldTexts } from './formTexts';
import css from './PersonaForm.module.css';
import { hasValidName, INITIATIVE_OPTIONS, PERSONA_MODE_OPTIONS, type PersonaOption } from './persona';
import { draftOf, NEW_BOT, type RoomBots } from './roomBots';

interface PersonaFormProps {
  roomBots: RoomBots;
  /** `NEW_BOT` for adding one. */
  botId: string;
  /**
   * Called only with a valid name and while the bot is not busy. It gets no values: they are in
   * the draft.
   */
  onSubmit: () => void;
  onCancel: () => void;
}

/** Who the bot is: the form for adding and for editing. */
export function PersonaForm({ roomBots, botId, onSubmit, onCancel }: PersonaFormProps) {
  // Subscribes to the whole store, as the draft, both busy lists and the service state are all
  // needed here.
  const state = useStore(roomBots.store);
  // Prefix for the field ids, so that two forms on one page don't share labels.
  const formId = useId();
  const form = useRef<HTMLFormElement>(null);
  // The button that opened the form is gone, so the form takes the focus. A field would raise a phone's keyboard.
  useEffect(() => {
    // Focusing would make the browser scroll by its own rules. That is turned off, and the next
    // line scrolls only as far as needed, or not at all if the form is already in view.
    form.current?.focus({ preventScroll: true });
    form.current?.scrollIntoView({ block: 'nearest' });
  }, []);

  const draft = draftOf(state, botId);
  const isNew = botId === NEW_BOT;
  // A new bot has no id yet, so `NEW_BOT` stands in for it in the busy lists and the drafts.
  const isBusy = state.busy.includes(botId);
  const isGenerating = state.generating.includes(botId);
  // Generation does not block submitting; only a bad name or a running save does.
  const isReady = hasValidName(draft) && !isBusy;
  const texts = isNew ? ADD_TEXTS : EDIT_TEXTS;

  const submit = (event: FormEvent) => {
    // Keeps the browser from sending the form itself and reloading the page.
    event.preventDefault();
    // The submit button is disabled under the same condition. The check here holds for any other
    // way of submitting.
    if (isReady) onSubmit();
  };
  // With `rows` the field is a text area, without it a single line: the profile gets 4 rows, the
  // name none. The field's name also picks its length limit, its value in the draft and the key
  // that is edited.
  const renderField = (
    name: 'name' | 'characterSource' | 'characterCard' | 'traits',
    mark: `data-qel-${string}`,
    { label, placeholder }: FieldTexts,
    rows?: number,
  ) => {
    const field = {
      id: formId + name,
      [mark]: 'true',
      dir: 'auto',
      placeholder,
      maxLength: ROOM_BOT_LIMITS[name],
      required: name === 'name',
      // What is typed now would be lost when the answer arrives.
      readOnly: isBusy || (isGenerating && name === 'characterCard'),
      value: draft[name],
      // Writes one field of the draft and leaves the others as they are.
      onChange: (text: string) => roomBots.editDraft(botId, { [name]: text }),
    };
    return (
      <div>
        <FieldLabel htmlFor={field.id}>{label}</FieldLabel>
        {rows ? <TextArea {...field} rows={rows} /> : <TextField {...field} autoComplete="off" />}
      </div>
    );
  };

  // The role is locked during generation as well as during a save, since leaving character mode
  // would remove the card being filled. The initiative is locked only during a save. Generating
  // needs a valid name and a configured service.
  return (
    <form ref={form} tabIndex={-1} className={css.form} onSubmit={submit}>
      <OptionToggle
        label="Роль AI-бота"
        mark="data-qel-bot-persona-mode"
        options={PERSONA_MODE_OPTIONS}
        value={draft.personaMode}
        disabled={isBusy || isGenerating}
        onChange={(personaMode) => roomBots.editDraft(botId, { personaMode })}
      />
      {renderField('name', 'data-qel-bot-name-input', texts.name[draft.personaMode])}
      {draft.personaMode === 'character' && (
        <>
          {renderField('characterSource', 'data-qel-bot-source-input', texts.source)}
          {renderField('characterCard', 'data-qel-bot-card-input', texts.card, 4)}
          <Button
            size="small"
            icon={Sparkles}
            className={css.generate}
            data-qel-bot-generate-card="true"
            busy={isGenerating}
            disabled={!isReady || state.service === 'notConfigured'}
            onClick={() => roomBots.generateCharacterCard(botId)}
          >
            {isGenerating ? 'Собираю...' : 'Собрать через ИИ'}
          </Button>
        </>
      )}
      {renderField('traits', 'data-qel-bot-traits-input', texts.traits[draft.personaMode], 3)}
      <OptionToggle
        label="Инициативность"
        mark="data-qel-bot-initiative"
        options={INITIATIVE_OPTIONS}
        value={draft.initiative}
        disabled={isBusy}
        onChange={(initiative) => roomBots.editDraft(botId, { initiative })}
      />
      {isNew && (
        <p>
          Бот получает E2EE-ключ только этой группы, подстраивается под вашу манеру общения, обращается по никам и умеет
          слушать голосовые.
        </p>
      )}
      <footer className={css.footer}>
        <Button onClick={onCancel}>Отмена</Button>
        <Button
          type="submit"
          look="primary"
          icon={isNew ? Plus : Check}
          data-qel-bot-submit={isNew ? 'true' : undefined}
          busy={isBusy}
          disabled={!isReady}
        >
          {!isNew && 'Сохранить'}
          {isNew && (isBusy ? 'Подключение E2EE...' : 'Создать и добавить')}
        </Button>
      </footer>
    </form>
  );
}

/**
 * `Value` ties the three together: the options, the current value and what `onChange` receives
 * share one type.
 */
interface OptionToggleProps<Value> {
  label: string;
  mark: `data-qel-${string}`;
  options: readonly PersonaOption<Value>[];
  value: Value;
  disabled: boolean;
  onChange: (value: Value) => void;
}

/**
 * Everything but the options goes on to `Segments` as it is. The line below shows the hint of the
 * chosen option, and stays empty if no option matches the value.
 */
function OptionToggle<Value extends string>({ options, ...toggle }: OptionToggleProps<Value>) {
  return (
    <div className={css.toggle}>
      <span>{toggle.label}</span>
      <Segments {...toggle} segments={options} />
      <p>{options.find(({ value }) => value === toggle.value)?.hint}</p>
    </div>
  );
}
