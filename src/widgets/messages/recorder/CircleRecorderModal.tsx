/*
 * Takes a person through recording a note: preparing, ready, recording and preview, with a retry
 * after a failure. A NoteRecorder does the work and publishes its state in a store; this component
 * draws title, body and buttons from that state and turns presses into calls on the recorder. The
 * finished recording leaves through onSend, either from the preview or straight from the
 * recording.
 */
import { Mic, RefreshCw, Square } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import { Button } from '../../kit/Button';
import { classes } from '../../kit/classes';
import { useJustReplaced } from '../../kit/doubleTap';
import { ErrorLine } from '../../kit/ErrorLine';
import { Icon } from '../../kit/Icon';
import { useUnsentWork } from '../../overlays/useUnsentWork';
import { Sheet } from '../../panels/Sheet';
import { CameraCircle } from './CameraCircle';
import css from './CircleRecorderModal.module.css';
import { callAudioProvider } from './callAudioProvider';
import { NoiseSwitch } from './NoiseSwitch';
import { NotePreview } from './NotePreview';
import { NoteRecorder } from './noteRecorder';
import type { NoteMode, RecordedNote } from './recordedNote';
import { possibleSteps, type RecorderState } from './recorderState';
import { TimeScale } from './TimeScale';
import { useElapsed } from './useElapsed';

interface CircleRecorderModalProps {
  mode: NoteMode;
  /** For whoever wants a recording back that was interrupted by another screen. */
  kept?: StoreApi<RecorderState>;
  /**
   * Called after the recorder itself has been closed.
   */
  onClose: () => void;
  /** Whoever takes the recording closes the recorder. */
  onSend: (recording: Blob, duration: number, mode: NoteMode) => void;
}

/**
 * Looked up by mode and then by phase. With satisfies, a mode without titles is a type error, yet
 * the exact keys stay known for the lookup.
 */
const TITLES = {
  video_note: {
    preparing: 'Подготовка камеры…',
    ready: 'Камера готова к записи',
    recording: 'Запись видео-кружочка',
    preview: 'Предпросмотр кружочка',
  },
  voice: {
    preparing: 'Подготовка микрофона…',
    ready: 'Микрофон готов к записи',
    recording: 'Идёт запись голоса',
    preview: 'Прослушать перед отправкой',
  },
} satisfies Record<NoteMode, object>;

/**
 * Takes the place of the phase's title whenever there is an error, whatever the phase.
 */
const FAILED_TITLE = 'Запись не началась';

/** Records a voice note or a round video note. */
export function CircleRecorderModal({ mode, kept, onClose, onSend }: CircleRecorderModalProps) {
  // Made once for each mounting, so a later change of mode or kept has no effect on a recorder
  // that is already open.
  const [recorder] = useState(() => new NoteRecorder(mode, kept));
  const state = useStore(recorder.store);
  const { phase, error, note } = state;
  const possible = possibleSteps(state);
  const elapsed = useElapsed(phase === 'recording');
  const areButtonsNew = useJustReplaced(phase);
  const body = useRef<HTMLDivElement>(null);
  const title = error ? FAILED_TITLE : TITLES[mode][phase];
  // Both a running recording and a finished one that waits in the preview count as unsent work.
  useUnsentWork(phase === 'recording' || note !== null, 'files');

  // The level goes straight into a CSS variable, so a change of loudness alone needs no render.
  // The listener is set before enter, so it is in place for whatever the recorder reports from
  // then on. Unmounting calls leave, also when nobody pressed a closing button.
  useEffect(() => {
    recorder.onLevel = (level) => body.current?.style.setProperty('--level', level.toFixed(2));
    recorder.enter();
    return () => recorder.leave();
  }, [recorder]);
  // What muteCalls returns serves as the effect's cleanup and so runs when the recorder goes away.
  // Without a provider nothing happens.
  useEffect(() => callAudioProvider()?.muteCalls(), []);
  // The pressed button has gone with its phase; the keyboard must not fall out of the window.
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each phase and failure
  useEffect(() => {
    // When a focused button is removed, the focus falls back to the document's body. Only then is
    // it moved here, so a focus that still has its element stays where it is.
    if (document.activeElement === document.body) body.current?.focus({ preventScroll: true });
  }, [phase, error]);

  // Shared by the sheet and the cancel button. The recorder is closed first, while this component
  // is still mounted.
  const close = () => {
    recorder.close();
    onClose();
  };
  // Also handed to recorder.stop during a recording, which sends the note without a press in the
  // preview.
  const send = ({ recording, duration }: RecordedNote) => onSend(recording, duration, mode);

  // A new phase puts other buttons where the pressed one was, and the second tap of a double tap
  // would land on them. While they count as new, a press does nothing. They get aria-disabled
  // instead of disabled, so they can still take the focus.
  const does = (action: () => void) => ({
    'aria-disabled': areButtonsNew,
    onClick: () => areButtonsNew || action(),
  });

  // An error decides the body first, then a finished note, then the live view. The live view shows
  // the camera circle if the recorder has a video and the microphone if not. Starting over and
  // retrying both call recorder.open, so the same recorder goes on and the sheet stays open.
  return (
    <Sheet
      open
      busy
      onClose={close}
      title={title}
      className={classes(css.recorder, phase === 'recording' && css.recording)}
      foot={
        <>
          {note ? (
            <Button icon={RefreshCw} {...does(() => void recorder.open())}>
              Заново
            </Button>
          ) : (
            <Button look="plain" onClick={close}>
              Отмена
            </Button>
          )}
          {note && (
            <Button look="primary" {...does(() => send(note))}>
              Отправить
            </Button>
          )}
          {error && (
            <Button look="primary" icon={RefreshCw} onClick={() => void recorder.open()}>
              Повторить
            </Button>
          )}
          {!error && (phase === 'preparing' || phase === 'ready') && (
            <Button
              look="primary"
              disabled={!possible.start}
              onClick={() => recorder.start()}
              data-qel-start-record="true"
            >
              {phase === 'preparing' ? 'Подготовка…' : 'Начать запись'}
            </Button>
          )}
          {!error && phase === 'recording' && (
            <>
              <Button
                title="Остановить и прослушать перед отправкой"
                disabled={!possible.stop}
                {...does(() => recorder.stop())}
              >
                <Icon of={Square} size={16} solid />
                Стоп
              </Button>
              <Button look="primary" disabled={!possible.stop} {...does(() => recorder.stop(send))}>
                Отправить
              </Button>
            </>
          )}
        </>
      }
    >
      {/* biome-ignore lint/a11y/useSemanticElements: no form. Its name says with the focus that a recording begins or ends */}
      <div
        ref={body}
        role="group"
        aria-label={title}
        tabIndex={-1}
        className={classes(css.body, !error && !note && css.live)}
      >
        {error ? (
          <ErrorLine>{error}</ErrorLine>
        ) : note ? (
          <NotePreview note={note} mode={mode} />
        ) : (
          <>
            {recorder.video ? (
              <CameraCircle
                video={recorder.video}
                state={state}
                elapsed={elapsed}
                onSwitch={() => recorder.switchCamera()}
              />
            ) : (
              <div className={css.microphone}>
                <Icon of={Mic} size={36} />
              </div>
            )}
            <div className={css.facts}>
              <div className={css.meter} />
              {callAudioProvider() && <NoiseSwitch onChange={(on) => recorder.setNoiseSuppression(on)} />}
              <TimeScale elapsed={elapsed} />
            </div>
          </>
        )}
      </div>
    </Sheet>
  );
}
