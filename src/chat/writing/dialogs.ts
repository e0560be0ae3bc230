import { createStore, type StoreApi } from 'zustand/vanilla';
import type { PollWork } from '../../widgets/messages/poll/newPoll';
import type { NoteMode } from '../../widgets/messages/recorder/recordedNote';
import { hasRecording, openingRecorder, type RecorderState } from '../../widgets/messages/recorder/recorderState';
import { createKept, type Kept } from '../../widgets/overlays/keptState';
import type { PhotoWork } from '../../widgets/photo/editHistory';

export interface OpenDialogs {
  recorder: { mode: NoteMode; state: StoreApi<RecorderState> } | null;
  poll: Kept<PollWork> | null;
  /** With what the composer held when it was opened. */
  photo: { stagedId: string; caption: string; work: Kept<PhotoWork> } | null;
}

/**
 * The dialogs that are open over the composer, with everything that was done in them. Whoever is called away from the
 * room, by a notification for example, finds them on return.
 */
export interface Dialogs {
  readonly store: StoreApi<OpenDialogs>;
  openRecorder(mode: NoteMode): void;
  openPoll(): void;
  openPhoto(stagedId: string, caption: string): void;
  close(dialog: keyof OpenDialogs): void;
}

export interface OwnedDialogs extends Dialogs {
  /** The room's screen closes, and with it the dialogs in which nothing was done. */
  leave(): void;
}

/** Those in which something was done. */
export function unfinishedDialogs({ recorder, poll, photo }: OpenDialogs): OpenDialogs {
  return {
    recorder: recorder && hasRecording(recorder.state.getState()) ? recorder : null,
    poll: poll?.getState() ? poll : null,
    photo: photo?.work.getState() ? photo : null,
  };
}

export function createDialogs(): OwnedDialogs {
  const store = createStore<OpenDialogs>(() => ({ recorder: null, poll: null, photo: null }));
  return {
    store,
    openRecorder: (mode) =>
      store.setState({ recorder: { mode, state: createStore<RecorderState>(() => openingRecorder('user')) } }),
    openPoll: () => store.setState({ poll: createKept() }),
    openPhoto: (stagedId, caption) => store.setState({ photo: { stagedId, caption, work: createKept() } }),
    close: (dialog) => store.setState({ [dialog]: null }),
    leave: () => store.setState(unfinishedDialogs),
  };
}
