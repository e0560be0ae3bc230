import { createStore, type StoreApi } from 'zustand/vanilla';
import { MAX_NON_DEV_FILE_BYTES } from '../../../protocol/limits';
import { isAbortError } from '../../core/failure';
import type { DraftReply } from '../../core/session/drafts';
import { holdUnsent } from '../../core/session/holdUnsent';
import type { SendMediaRequest } from '../../core/session/session';
import type { NoteMode } from '../../widgets/messages/recorder/recordedNote';
import type { ChatContext } from '../chatContext';
import type { PictureSizes } from '../files/pictureSizes';
import { buildReplyRef } from '../quote';
import type { RoomDraft } from './roomDraft';
import { isPicture, makeId, nameFile, type StagedAttachment } from './staging';
import { initialProgress, type TransferQueue } from './transferQueue';

/** A recording that was not sent: it waits above the composer with "Повторить". */
export interface UnsentNote {
  id: string;
  mode: NoteMode;
  /** In seconds. */
  duration: number;
  recording: Blob;
  replyTo: DraftReply | null;
}

export interface TransfersState {
  staged: readonly StagedAttachment[];
  unsentNotes: readonly UnsentNote[];
}

/**
 * The staged files and recorded notes of one room. What is written in the composer is the caption of the first file.
 * Uploads continue after the room is left; what fails is restored. A cancelled upload gives back what can't be chosen
 * again: the caption, the reply and recordings, but no files.
 */
export interface Transfers {
  readonly store: StoreApi<TransfersState>;
  stageAttachments(files: Iterable<File>): void;
  removeStagedAttachment(id: string): void;
  clearStagedAttachments(): void;
  /**
   * Takes the photo editor's result. `before` is what the editor started with. An empty caption keeps what is written
   * in the composer, and so does one that was left as it was.
   */
  replaceStagedPhoto(id: string, file: File, caption: string, before: string): void;
  sendStagedAttachments(): void;
  /** `duration` is in seconds. */
  sendRecordedNote(recording: Blob, duration: number, mode: NoteMode): void;
  retryNote(id: string): void;
  discardNote(id: string): void;
  /** `prepare` fetches the sticker's file from its pack. */
  sendSticker(prepare: () => Promise<SendMediaRequest>): void;
}

export interface OwnedTransfers extends Transfers {
  end(): void;
}

const EMPTY: TransfersState = { staged: [], unsentNotes: [] };

export function createTransfers(
  context: ChatContext,
  roomId: string,
  draft: RoomDraft,
  queue: TransferQueue,
  sizes: PictureSizes,
  isEditing: () => boolean,
): OwnedTransfers {
  const { session, getPolicy } = context;
  const { clock } = session.environment;
  const store = createStore<TransfersState>(() => EMPTY);
  const returnedFiles = new Set<string>();
  let hasEnded = false;

  const isDev = () => session.store.getState().user?.isDev ?? false;
  /** During an edit the draft is hidden: neither its text nor its reply goes with a file. */
  const readDraft = () => (isEditing() ? { text: '', replyTo: null } : draft.get());
  const accept = (file: File): StagedAttachment | null => {
    const { texts } = getPolicy();
    const refuse = (text: string) => {
      context.showNotice(text, 'error');
      return null;
    };
    if (file.size === 0) return refuse(texts.emptyFile(file.name || 'вложение'));
    if (file.size > MAX_NON_DEV_FILE_BYTES && !isDev()) return refuse(texts.largeFile(file.name || 'вложение'));
    const named = nameFile(file, clock.now());
    return { id: makeId(clock.now()), file: named, isImage: isPicture(named) };
  };
  const reportFailure = (error: unknown, fallback: string) => {
    if (hasEnded) return;
    if (isAbortError(error)) context.showNotice(getPolicy().texts.uploadCancelled);
    else context.showFailure(error, fallback, roomId);
  };

  /** Before those staged since, but after others that came back earlier. */
  const stageAgain = (unsent: readonly StagedAttachment[]) => {
    const { staged } = store.getState();
    const earlier = staged.filter(({ id }) => returnedFiles.has(id));
    const since = staged.filter(({ id }) => !returnedFiles.has(id));
    for (const { id } of unsent) returnedFiles.add(id);
    store.setState({ staged: [...earlier, ...unsent, ...since] });
  };

  const sendStaged = async () => {
    const { staged } = store.getState();
    if (staged.length === 0) return;
    const writtenAt = clock.now();
    const { text, replyTo } = readDraft();
    const caption = text.trim();
    store.setState({ staged: [] });
    if (!isEditing()) draft.set({ text: '', replyTo: null });

    const { name: fileName = '', size: fileSize = 0 } = staged[0]?.file ?? {};
    const subject = { kind: 'file', fileName, fileSize, place: 1, count: staged.length } as const;
    let sent = 0;
    try {
      await queue.add('own', subject, async (signal, report) => {
        for (const { file, isImage } of staged) {
          if (isImage) void sizes.expect(file);
          report({ fileName: file.name, place: sent + 1, progress: initialProgress(file.size) });
          await session.sendMedia(roomId, {
            file,
            fileName: file.name,
            type: 'file',
            signal,
            onProgress: (progress) => report({ progress }),
            ...(sent === 0 && { caption, replyTo: quote(replyTo) }),
          });
          sent += 1;
        }
      });
      // Otherwise the banner says that they are still to go.
      const isThrough = session.store.getState().unsentCount === 0;
      if (isThrough) context.showNotice(getPolicy().texts.filesSent?.(staged.length, isDev()), 'success');
    } catch (error) {
      const unsent = staged.slice(sent);
      if (!hasEnded && !isAbortError(error)) stageAgain(unsent);
      if (sent === 0 && !hasEnded) draft.giveBack(caption, replyTo, writtenAt);
      reportFailure(error, getPolicy().texts.filesNotSent);
    }
  };

  const quote = (replyTo: DraftReply | null) => (replyTo ? buildReplyRef(replyTo, getPolicy().quotes) : undefined);

  const sendNote = async (note: UnsentNote) => {
    const { mode, recording, duration, replyTo } = note;
    const subject = { kind: mode, fileName: '', fileSize: recording.size, place: 1, count: 1 };
    try {
      await queue.add('own', subject, async (signal, report) => {
        report({ progress: initialProgress(recording.size) });
        await session.sendMedia(roomId, {
          file: recording,
          fileName: nameNote(mode, recording.type),
          type: mode,
          duration,
          replyTo: quote(replyTo),
          signal,
          onProgress: (progress) => report({ progress }),
        });
      });
    } catch (error) {
      if (!hasEnded) store.setState(({ unsentNotes }) => ({ unsentNotes: [...unsentNotes, note] }));
      reportFailure(error, getPolicy().texts.noteNotSent);
    }
  };

  const uploadSticker = async (prepare: () => Promise<SendMediaRequest>) => {
    const { replyTo } = readDraft();
    if (replyTo) draft.set({ replyTo: null });
    const subject = { kind: 'sticker', fileName: '', fileSize: 0, place: 1, count: 1 } as const;
    try {
      await queue.add('own', subject, async (signal, report) => {
        const request = await prepare();
        signal.throwIfAborted();
        report({ progress: initialProgress(request.file.size) });
        const onProgress: SendMediaRequest['onProgress'] = (progress) => report({ progress });
        await session.sendMedia(roomId, { ...request, replyTo: quote(replyTo), signal, onProgress });
      });
    } catch (error) {
      if (!hasEnded && replyTo) draft.giveBack('', replyTo);
      throw error;
    }
  };

  const sendSticker = async (prepare: () => Promise<SendMediaRequest>) => {
    try {
      if (getPolicy().stickerSending === 'as upload') await uploadSticker(prepare);
      else
        await holdUnsent(
          session,
          prepare().then((request) => session.sendMedia(roomId, request)),
        );
    } catch (error) {
      reportFailure(error, getPolicy().texts.stickerNotSent);
    }
  };

  const takeNote = (id: string) => {
    const { unsentNotes } = store.getState();
    store.setState({ unsentNotes: unsentNotes.filter((note) => note.id !== id) });
    return unsentNotes.find((note) => note.id === id);
  };

  return {
    store,
    stageAttachments: (files) => {
      const accepted = [...files].flatMap((file) => accept(file) ?? []);
      if (accepted.length > 0) store.setState(({ staged }) => ({ staged: [...staged, ...accepted] }));
    },
    removeStagedAttachment: (id) => {
      const { staged } = store.getState();
      store.setState({ staged: staged.filter((entry) => entry.id !== id) });
    },
    clearStagedAttachments: () => store.setState({ staged: [] }),
    replaceStagedPhoto: (id, file, caption, before) => {
      store.setState(({ staged }) => ({
        staged: staged.map((entry) => (entry.id === id ? { id, file, isImage: true } : entry)),
      }));
      const text = caption.trim();
      if (!text || text === before.trim()) return;
      // What the editor didn't show must not go: a draft hidden by an edit, or a text that could not be sent meanwhile.
      if (draft.get().text === before) draft.set({ text });
      else draft.giveBack(text, null);
    },
    sendStagedAttachments: () => void sendStaged(),
    sendRecordedNote: (recording, duration, mode) => {
      const replyTo = getPolicy().notesCarryReply ? readDraft().replyTo : null;
      if (replyTo) draft.set({ replyTo: null });
      void sendNote({ id: makeId(clock.now()), mode, duration, recording, replyTo });
    },
    retryNote: (id) => {
      const note = takeNote(id);
      if (note) void sendNote(note);
    },
    discardNote: takeNote,
    sendSticker: (prepare) => void sendSticker(prepare),

    end: () => {
      hasEnded = true;
      queue.end();
      store.setState(EMPTY);
    },
  };
}

function nameNote(mode: NoteMode, type: string): string {
  const extension = ['mp4', 'ogg'].find((known) => type.includes(known)) ?? 'webm';
  return `${mode === 'video_note' ? 'video_circle' : 'voice_note'}.${extension}`;
}
