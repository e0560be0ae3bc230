/*
 * Connects the conversation's dialogs to their forms, whose code is loaded separately. For the
 * recorder, the poll and the photo editor, the `dialogs` store says what is open and holds the
 * work to restore; forwarding is opened by its parent through `message`. Each component asks for
 * its code while it is open and draws nothing until that has arrived. Results go to `transfers`,
 * `actions` or the conversation, never back into the form.
 */
import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { Message } from '../../../../protocol/records';
import { haptic } from '../../../core/native/haptic';
import { lazyComponent, useLazyComponent } from '../../../widgets/kit/lazyComponent';
import { useLayoutLock } from '../../../widgets/overlays/useLayoutLock';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import type { Conversation } from '../../conversation';
import type { Transfers } from '../../writing/transfers';

const recorder = lazyComponent(
  async () => (await import('../../../widgets/messages/recorder/CircleRecorderModal')).CircleRecorderModal,
);
const pollForm = lazyComponent(
  async () => (await import('../../../widgets/messages/poll/CreatePollModal')).CreatePollModal,
);
const forwardForm = lazyComponent(
  async () => (await import('../../../widgets/messages/forward/ForwardModal')).ForwardModal,
);
const photoEditor = lazyComponent(
  async () => (await import('../../../widgets/photo/PhotoEditorModal')).PhotoEditorModal,
);
const emojiGrid = lazyComponent(async () => (await import('../../../widgets/emoji/EmojiGrid')).EmojiGrid);

/** Long enough for the chat itself to load first. */
const PRELOAD_AFTER_MS = 2000;

/** Loads the code of everything in this file ahead of time, so that it opens at once, also offline. */
export function usePreloadDialogs(): void {
  useEffect(() => {
    // `allSettled` doesn't reject, so one failed import neither stops the others nor ends as an
    // unhandled rejection.
    const timer = setTimeout(() => {
      // A failure is reported when the dialog is opened.
      void Promise.allSettled([recorder, pollForm, forwardForm, photoEditor, emojiGrid].map(({ load }) => load()));
    }, PRELOAD_AFTER_MS);
    // A screen left within the two seconds doesn't start the preload.
    return () => clearTimeout(timer);
  }, []);
}

/** `EmojiGrid` while it is open and loaded, else null. Each layout draws its own panel around it. */
export function useEmojiGrid(isOpen: boolean, onClose: () => void) {
  return useLazyComponent(emojiGrid, isOpen, onClose);
}

interface DialogProps {
  conversation: Conversation;
}

/** Records a note and sends it. */
export function RecorderDialog({ conversation: { dialogs, transfers } }: DialogProps) {
  const opened = useStore(dialogs.store, (state) => state.recorder);
  const close = () => dialogs.close('recorder');
  const CircleRecorderModal = useLazyComponent(recorder, opened !== null, close);
  // Locks from the moment the dialog is asked for, even while its code is loading. As a hook it
  // must stay above the early return.
  useLayoutLock(opened !== null);
  if (!opened || !CircleRecorderModal) return null;

  // Closes before sending, so the form is gone while the upload runs. The arguments are passed on
  // as they come.
  const send: Transfers['sendRecordedNote'] = (...note) => {
    close();
    transfers.sendRecordedNote(...note);
  };
  // `kept` carries the state stored with the opened dialog, from which a recording is restored
  // after the room was left.
  return <CircleRecorderModal mode={opened.mode} kept={opened.state} onClose={close} onSend={send} />;
}

/** Creates a poll in the room. */
export function PollDialog({ conversation: { dialogs, actions } }: DialogProps) {
  const opened = useStore(dialogs.store, (state) => state.poll);
  const close = () => dialogs.close('poll');
  const CreatePollModal = useLazyComponent(pollForm, opened !== null, close);
  useLayoutLock(opened !== null);
  // Unlike the recorder, submitting doesn't close the form here: it stays open while the poll is
  // being sent, and after a failure. `opened` itself is the kept draft, and while it is null
  // nothing is drawn.
  return opened && CreatePollModal && <CreatePollModal kept={opened} onClose={close} onSubmit={actions.createPoll} />;
}

interface ForwardDialogProps extends DialogProps {
  message: Message | null;
  onClose: () => void;
}

/** Forwards a message of the room. Open while `message` is set. */
export function ForwardDialog({ conversation, message, onClose }: ForwardDialogProps) {
  // Open or not follows from `message` alone, so closing is left to the parent through `onClose`.
  const ForwardModal = useLazyComponent(forwardForm, message !== null, onClose);
  const rooms = useSessionState((state) => state.rooms);
  if (!message || !ForwardModal) return null;

  return (
    <ForwardModal
      message={message}
      rooms={rooms}
      currentRoomId={conversation.roomId}
      onClose={onClose}
      onForwardMany={(targets) => {
        haptic();
        // Returned so that the form can wait for the outcome.
        return conversation.forward(message, targets);
      }}
    />
  );
}

/** Edits a staged photo; the result stays staged. */
export function PhotoEditorDialog({ conversation: { dialogs, transfers } }: DialogProps) {
  const opened = useStore(dialogs.store, (state) => state.photo);
  // The store holds only the id, and the file is looked up on each render. If it has been removed
  // from the tray, this is undefined and the editor disappears, though `opened` may still be set.
  // With no editor open the id is undefined too and matches nothing.
  const photo = useStore(transfers.store, ({ staged }) => staged.find(({ id }) => id === opened?.stagedId));
  const close = () => dialogs.close('photo');
  const PhotoEditorModal = useLazyComponent(photoEditor, photo !== undefined, close);
  useLayoutLock(photo !== undefined);
  if (!opened || !photo || !PhotoEditorModal) return null;

  // `photo` and `opened` are the values of this render, so they remain usable after `close` has
  // changed the store.
  const onPhotoEditorConfirm = (file: File, newCaption: string) => {
    close();
    // The caption the editor began with goes along with the new one, because the composer's text
    // may have changed meanwhile. If it began empty and "Едем?" has since returned to the field,
    // the new caption "Озеро" is added below it.
    transfers.replaceStagedPhoto(photo.id, file, newCaption, opened.caption);
  };
  return (
    <PhotoEditorModal
      file={photo.file}
      initialCaption={opened.caption}
      kept={opened.work}
      onCancel={close}
      onConfirm={onPhotoEditorConfirm}
    />
  );
}
