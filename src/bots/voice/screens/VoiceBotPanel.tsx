/*
 * Draws the bot's panel from the session's store and hands the person's actions back to the
 * session, whose changes return through the same store. The state is first narrowed to the panel's
 * room and then picks the body: a spinner while loading, the settings form with its call button
 * when the bot is inactive or no state could be loaded, and otherwise hearing, transcript, prompt
 * and folded settings. Typed text lives in the session's drafts, keyed by room, so it outlasts the
 * components shown here.
 */
import { Bot, ChevronDown, SendHorizontal, X } from 'lucide-react';
import { type FormEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { VoiceBotState } from '../../../../protocol/bots/voiceBot';
import { OneLine } from '../../../widgets/format/OneLine';
import { Button } from '../../../widgets/kit/Button';
import { classes } from '../../../widgets/kit/classes';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { Spinner } from '../../../widgets/kit/Spinner';
import { withoutRoom } from '../session/botState';
import type { VoiceBotSession } from '../session/VoiceBotSession';
import { HearingBox } from './HearingBox';
import { describeEngines } from './panelView';
import { Transcript } from './Transcript';
import css from './VoiceBotPanel.module.css';
import { VoiceBotSettings } from './VoiceBotSettings';

/**
 * The key 'away' is what Head uses for a missing or inactive state; the others are looked up by
 * the status of an active one.
 */
const STATUS_TEXTS = { speaking: 'Говорит', thinking: 'Думает...', listening: 'Слушает', away: 'Не в звонке' };

interface RoomBotProps {
  botSession: VoiceBotSession;
  roomId: string;
}

interface VoiceBotPanelProps extends RoomBotProps {
  /**
   * Both this and muted are only passed on to HearingBox; they don't decide which parts of the
   * panel appear.
   */
  joined: boolean;
  muted: boolean;
  /**
   * Adds the line that names the speech engines, once a state is there.
   */
  isDev?: boolean;
  /** Inside a sheet: no frame and no close button. */
  compact?: boolean;
  /**
   * Ignored when compact is set; without it the header has no close button.
   */
  onClose?: () => void;
}

/** Calls the bot into a call, and then shows what it hears and says. */
export function VoiceBotPanel({ botSession, roomId, joined, muted, isDev, compact, onClose }: VoiceBotPanelProps) {
  // The session's store holds one room at a time, which may not be this one. Then the shared
  // withoutRoom stands in, so another room's state is never drawn here. It has to be one constant
  // object: a selector that builds a new object on each call makes useStore see a change every
  // time.
  const { state, loading, error } = useStore(botSession.store, (now) => (now.roomId === roomId ? now : withoutRoom));

  return (
    <section
      className={classes(css.panel, compact ? css.compact : css.framed)}
      aria-label="Голосовой AI-собеседник"
      data-qel-voice-bot-panel="true"
    >
      <Head botSession={botSession} state={state} onClose={compact ? undefined : onClose} />
      {isDev && state && <p className={css.engines}>{describeEngines(state)}</p>}
      {error && (
        <div key={error} ref={reveal} role="alert" className={css.error}>
          <span>{error}</span>
          <IconButton icon={X} size="small" label="Скрыть ошибку" onClick={() => botSession.clearError()} />
        </div>
      )}
      {state?.serviceConfigured === false && (
        <p className={css.warning}>
          AI-сервис не настроен Разработчиком (укажите API-ключ в настройках Разработчика → AI-бот).
        </p>
      )}
      {!state && loading && (
        <p className={css.loading} role="status">
          <Spinner />
          Загрузка состояния бота...
        </p>
      )}
      {state?.active && (
        <>
          <HearingBox botSession={botSession} joined={joined} muted={muted} />
          <Transcript entries={state.transcript} />
          <PromptLine botSession={botSession} roomId={roomId} />
          <Fold label="Настройки характера и голоса">
            <VoiceBotSettings botSession={botSession} roomId={roomId} state={state} />
          </Fold>
        </>
      )}
      {(state ? !state.active : !loading) && <VoiceBotSettings botSession={botSession} roomId={roomId} state={state} />}
    </section>
  );
}

/** The button that failed may stand far below the banner. */
function reveal(banner: HTMLElement | null): void {
  // React calls this with the element on mount and with null on unmount. The banner is keyed by
  // its text, so a different error mounts a new element and scrolls again, while a rerender with
  // the same text doesn't. With 'nearest', nothing moves if the banner is already in view.
  banner?.scrollIntoView({ block: 'nearest' });
}

interface HeadProps {
  botSession: VoiceBotSession;
  /**
   * Already narrowed to the panel's room; null until a state is known.
   */
  state: VoiceBotState | null;
  onClose?: () => void;
}

function Head({ botSession, state, onClose }: HeadProps) {
  // Any pending action disables the button that sends the bot away, but not the one that
  // interrupts it, so speech can be stopped meanwhile.
  const busy = useStore(botSession.store, (now) => now.busy);
  // The status of an inactive bot is ignored: active false with 'speaking' still gives 'away', and
  // so no stop button.
  const status = state?.active ? state.status : 'away';

  return (
    <header className={css.head}>
      <span className={css.face}>
        <Icon of={Bot} size={20} />
      </span>
      <div className={css.title}>
        <h3>
          <OneLine text={(state?.active && state.config?.name) || 'Голосовой AI-собеседник'} />
        </h3>
        <p className={css.status} data-status={status}>
          {STATUS_TEXTS[status]}
        </p>
      </div>
      {(status === 'speaking' || status === 'thinking') && (
        <Button
          size="small"
          title="Прервать текущую реплику"
          data-qel-voice-bot-interrupt="true"
          onClick={() => botSession.interrupt()}
        >
          Стоп
        </Button>
      )}
      {state?.active && (
        <Button
          size="small"
          look="danger"
          disabled={busy !== null}
          data-qel-voice-bot-leave="true"
          onClick={() => void botSession.dismiss()}
        >
          Убрать
        </Button>
      )}
      {onClose && <IconButton icon={X} size="small" label="Закрыть панель бота" onClick={onClose} />}
    </header>
  );
}

function PromptLine({ botSession, roomId }: RoomBotProps) {
  const field = useRef<HTMLInputElement>(null);
  const busy = useStore(botSession.store, (now) => now.busy);
  // Without a draft this is an empty string, not undefined, which keeps the input controlled from
  // the first render.
  const prompt = useStore(botSession.drafts, (drafts) => drafts[roomId]?.prompt ?? '');

  // Serves both the button and the Enter key. Browsers don't submit a form by Enter while its
  // submit button is disabled, so a blank prompt or a pending action blocks both ways.
  const send = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load a page.
    event.preventDefault();
    // The button is about to be disabled, and would drop the focus.
    field.current?.focus();
    // The field isn't cleared here. The text stays in the draft, so it is still there if sending
    // fails.
    void botSession.sendTextPrompt(prompt);
  };

  return (
    <form className={css.prompt} onSubmit={send}>
      <input
        ref={field}
        dir="auto"
        enterKeyHint="send"
        aria-label="Реплика боту"
        placeholder="Написать реплику боту (озвучит вслух)..."
        data-qel-voice-bot-prompt-input="true"
        value={prompt}
        onChange={(event) => botSession.editDraft(roomId, { prompt: event.target.value })}
      />
      <button
        type="submit"
        title="Отправить фразу боту"
        aria-label="Отправить фразу боту"
        disabled={busy !== null || !prompt.trim()}
        data-qel-voice-bot-prompt-send="true"
      >
        {busy === 'prompt' ? <Spinner size={16} /> : <Icon of={SendHorizontal} size={20} />}
      </button>
    </form>
  );
}

/**
 * The children are mounted only while it is open. Folding the settings away loses no edits,
 * because those are kept in the session's drafts.
 */
function Fold({ label, children }: { label: string; children: ReactNode }) {
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);

  // It opens below the panel's lower edge.
  useEffect(() => {
    // The fragment adds no element of its own, so the button's next sibling is the root element of
    // the children. The effect runs after they are in the page; it relies on them having one root,
    // as the settings form does.
    if (isOpen) button.current?.nextElementSibling?.scrollIntoView({ block: 'nearest' });
  }, [isOpen]);

  return (
    <>
      <button ref={button} type="button" className={css.fold} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {label}
        <Icon of={ChevronDown} size={16} />
      </button>
      {isOpen && children}
    </>
  );
}
