import { createStore, type StoreApi } from 'zustand/vanilla';
import { MAX_NON_DEV_FILE_BYTES } from '../../../protocol/limits';
import { isAbortError } from '../../core/failure';
import type { DraftReply } from '../../core/session/drafts';
import { holdUnsent } from '../../core/session/holdUnsent';
import type { SendMediaRequest } from '../../core/session/session';
import { whenReachable } from '../../core/session/whenReachable';
import type { RetryStep } from '../../core/transfer/watchedConnection';
import type { NoteMode } from '../../widgets/messages/recorder/recordedNote';
import type { ChatContext } from '../chatContext';
import type { TransferSubject } from '../chatPolicy';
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
  const ending = new AbortController();
  const hasEnded = () => ending.signal.aborted;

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
    if (!isAbortError(error)) context.showFailure(error, fallback, roomId);
    else if (!hasEnded()) context.showNotice(getPolicy().texts.uploadCancelled);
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
    // From now on, though others may have to go first.
    const expected = staged.map(({ file }) => session.expectFile(roomId, file.size));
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
            expected: expected[sent],
            ...(sent === 0 && { caption, replyTo: quote(replyTo) }),
          });
          sent += 1;
        }
      });
      context.showSent(getPolicy().texts.filesSent?.(staged.length, isDev()));
    } catch (error) {
      const unsent = staged.slice(sent);
      if (!hasEnded() && !isAbortError(error)) stageAgain(unsent);
      if (sent === 0 && !hasEnded()) draft.giveBack(caption, replyTo, writtenAt);
      reportFailure(error, getPolicy().texts.filesNotSent);
    } finally {
      for (const file of expected) file.end();
    }
  };

  const quote = (replyTo: DraftReply | null) => (replyTo ? buildReplyRef(replyTo, getPolicy().quotes) : undefined);

  /** Its place among the messages is taken now, though others may have to go first. */
  const uploadAlone = async (
    kind: TransferSubject['kind'],
    fileSize: number,
    prepare: () => Promise<SendMediaRequest>,
  ) => {
    const expected = session.expectFile(roomId, fileSize);
    try {
      await queue.add('own', { kind, fileName: '', fileSize, place: 1, count: 1 }, async (signal, report) => {
        const onRetry = (step: RetryStep) => {
          expected.noteProgress(step.phase);
          report({ progress: { ...initialProgress(fileSize), ...step } });
        };
        const request = await whenReachable(session, prepare, { signal, onRetry });
        signal.throwIfAborted();
        report({ progress: initialProgress(request.file.size) });
        const onProgress: SendMediaRequest['onProgress'] = (progress) => report({ progress });
        await session.sendMedia(roomId, { ...request, signal, onProgress, expected });
      });
    } finally {
      expected.end();
    }
  };

  const sendNote = async (note: UnsentNote) => {
    const { mode, recording, duration, replyTo } = note;
    const fileName = nameNote(mode, recording.type);
    const request = { file: recording, fileName, type: mode, duration, replyTo: quote(replyTo) };
    try {
      await uploadAlone(mode, recording.size, async () => request);
    } catch (error) {
      if (!hasEnded()) store.setState(({ unsentNotes }) => ({ unsentNotes: [...unsentNotes, note] }));
      reportFailure(error, getPolicy().texts.noteNotSent);
    }
  };

  const uploadSticker = async (prepare: () => Promise<SendMediaRequest>) => {
    const { replyTo } = readDraft();
    if (replyTo) draft.set({ replyTo: null });
    try {
      await uploadAlone('sticker', 0, async () => ({ ...(await prepare()), replyTo: quote(replyTo) }));
    } catch (error) {
      if (!hasEnded() && replyTo) draft.giveBack('', replyTo);
      throw error;
    }
  };

  const sendStickerAtOnce = async (prepare: () => Promise<SendMediaRequest>) => {
    const expected = session.expectFile(roomId, 0);
    const { signal } = ending;
    try {
      const onRetry = ({ phase }: RetryStep) => expected.noteProgress(phase);
      const request = await whenReachable(session, prepare, { signal, onRetry });
      await session.sendMedia(roomId, { ...request, signal, expected });
    } finally {
      expected.end();
    }
  };

  const sendSticker = async (prepare: () => Promise<SendMediaRequest>) => {
    try {
      if (getPolicy().stickerSending === 'as upload') await uploadSticker(prepare);
      else await holdUnsent(session, sendStickerAtOnce(prepare));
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
      ending.abort();
      queue.end();
      store.setState(EMPTY);
    },
  };
}

function nameNote(mode: NoteMode, type: string): string {
  const extension = ['mp4', 'ogg'].find((known) => type.includes(known)) ?? 'webm';
  return `${mode === 'video_note' ? 'video_circle' : 'voice_note'}.${extension}`;
}
