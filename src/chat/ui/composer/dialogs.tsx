import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { Message } from '../../../../protocol/records';
import { haptic } from '../../../core/native/haptic';
import { lazyComponent, useLazyComponent } from '../../../widgets/kit/lazyComponent';
import type { NoteMode } from '../../../widgets/messages/recorder/recordedNote';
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
    const timer = setTimeout(() => {
      // A failure is reported when the dialog is opened.
      void Promise.allSettled([recorder, pollForm, forwardForm, photoEditor, emojiGrid].map(({ load }) => load()));
    }, PRELOAD_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);
}

/** `EmojiGrid` while it is open and loaded, else null. Each layout draws its own panel around it. */
export function useEmojiGrid(isOpen: boolean, onClose: () => void) {
  return useLazyComponent(emojiGrid, isOpen, onClose);
}

interface DialogProps {
  conversation: Conversation;
  onClose: () => void;
}

/** Records a note and sends it. Open while `mode` is set. */
export function RecorderDialog({ conversation, mode, onClose }: DialogProps & { mode: NoteMode | null }) {
  const CircleRecorderModal = useLazyComponent(recorder, mode !== null, onClose);
  useLayoutLock(mode !== null);
  if (!mode || !CircleRecorderModal) return null;

  const send: Transfers['sendRecordedNote'] = (...note) => {
    onClose();
    conversation.transfers.sendRecordedNote(...note);
  };
  return <CircleRecorderModal mode={mode} onClose={onClose} onSend={send} />;
}

/** Creates a poll in the room. */
export function PollDialog({ conversation, open, onClose }: DialogProps & { open: boolean }) {
  const CreatePollModal = useLazyComponent(pollForm, open, onClose);
  useLayoutLock(open);
  return CreatePollModal && <CreatePollModal onClose={onClose} onSubmit={conversation.actions.createPoll} />;
}

/** Forwards a message of the room. Open while `message` is set. */
export function ForwardDialog({ conversation, message, onClose }: DialogProps & { message: Message | null }) {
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
        return conversation.forward(message, targets);
      }}
    />
  );
}

interface PhotoEditorDialogProps {
  transfers: Transfers;
  stagedId: string | null;
  onClose: () => void;
}

/** Edits a staged photo; the result stays staged. Open while `stagedId` names a staged file. */
export function PhotoEditorDialog({ transfers, stagedId, onClose }: PhotoEditorDialogProps) {
  const photo = useStore(transfers.store, ({ staged }) => staged.find(({ id }) => id === stagedId));
  const caption = useStore(transfers.store, (state) => state.caption);
  const PhotoEditorModal = useLazyComponent(photoEditor, photo !== undefined, onClose);
  useLayoutLock(photo !== undefined);
  if (!photo || !PhotoEditorModal) return null;

  const onPhotoEditorConfirm = (file: File, newCaption: string) => {
    onClose();
    transfers.replaceStagedPhoto(photo.id, file, newCaption);
  };
  return (
    <PhotoEditorModal file={photo.file} initialCaption={caption} onCancel={onClose} onConfirm={onPhotoEditorConfirm} />
  );
}
