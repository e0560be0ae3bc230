import { createStore, type StoreApi } from 'zustand/vanilla';
import { MAX_NON_DEV_FILE_BYTES } from '../../../protocol/limits';
import { isAbortError } from '../../core/failure';
import type { DraftReply } from '../../core/session/drafts';
import type { NoteMode } from '../../widgets/recorder/recordedNote';
import type { ChatContext } from '../context';
import { quoteMessage } from '../quote';
import type { RoomDraft } from './drafts';
import { isPicture, makeId, nameFile, type StagedAttachment } from './staging';
import { beginning, type TransferQueue } from './transferQueue';

/** A recording that could not be sent: it waits above the composer with "Повторить". */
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
  caption: string;
  unsentNotes: readonly UnsentNote[];
}

/** Files and notes that leave this room's composer. They go on when the room is left, and come back when they fail. */
export interface Transfers {
  readonly store: StoreApi<TransfersState>;
  stage(files: Iterable<File>): void;
  unstage(id: string): void;
  clearStaged(): void;
  setCaption(caption: string): void;
  /** The photo editor's answer; an empty caption leaves the old one. */
  replaceStaged(id: string, file: File, caption: string): void;
  sendStaged(): void;
  /** The recorder's answer. */
  sendNote(recording: Blob, duration: number, mode: NoteMode): void;
  retryNote(id: string): void;
  dropNote(id: string): void;
}

export interface OwnedTransfers extends Transfers {
  end(): void;
}

const EMPTY: TransfersState = { staged: [], caption: '', unsentNotes: [] };

export function createTransfers(
  context: ChatContext,
  roomId: string,
  draft: RoomDraft,
  queue: TransferQueue,
  isEditing: () => boolean,
): OwnedTransfers {
  const { session, getPolicy } = context;
  const { clock, objectUrls } = session.surroundings;
  const store = createStore<TransfersState>(() => EMPTY);
  let hasEnded = false;

  const isDev = () => session.store.getState().user?.isDev ?? false;
  /** During an edit the draft is put aside: neither its text nor its reply goes with a file. */
  const readDraft = () => (isEditing() ? { text: '', replyTo: null } : draft.get());
  const release = (entries: readonly StagedAttachment[]) => {
    for (const { previewUrl } of entries) if (previewUrl) objectUrls.revoke(previewUrl);
  };
  const accept = (file: File): StagedAttachment | null => {
    const { texts } = getPolicy();
    const refuse = (text: string) => {
      context.tell(text, 'error');
      return null;
    };
    if (file.size === 0) return refuse(texts.emptyFile(file.name || 'вложение'));
    if (file.size > MAX_NON_DEV_FILE_BYTES && !isDev()) return refuse(texts.largeFile(file.name || 'вложение'));
    const named = nameFile(file, clock.now());
    const isImage = isPicture(named);
    return { id: makeId(clock.now()), file: named, isImage, previewUrl: isImage ? objectUrls.create(named) : '' };
  };
  const fail = (error: unknown, fallback: string) => {
    if (hasEnded) return;
    if (isAbortError(error)) context.tell(getPolicy().texts.uploadCancelled);
    else context.tellFailure(error, fallback);
  };

  const sendStaged = async () => {
    const { staged, caption } = store.getState();
    if (staged.length === 0) return;
    const { text, replyTo } = readDraft();
    const isTextCaption = getPolicy().textWithFiles === 'as caption' && !caption.trim() && text.trim() !== '';
    const words = isTextCaption ? text.trim() : caption.trim();
    store.setState({ staged: [], caption: '' });
    if (!isEditing()) draft.set({ text: isTextCaption ? '' : text, replyTo: null });

    const { name: fileName = '', size: fileSize = 0 } = staged[0]?.file ?? {};
    const subject = { kind: 'file', fileName, fileSize, place: 1, count: staged.length } as const;
    let sent = 0;
    try {
      await queue.add('here', subject, async (signal, report) => {
        for (const entry of staged) {
          const { file } = entry;
          report({ fileName: file.name, place: sent + 1, progress: beginning(file.size) });
          await session.sendMedia(roomId, {
            file,
            fileName: file.name,
            type: 'file',
            signal,
            onProgress: (progress) => report({ progress }),
            ...(sent === 0 && { caption: words, replyTo: quote(replyTo) }),
          });
          release([entry]);
          sent += 1;
        }
      });
      context.tell(getPolicy().texts.filesSent?.(staged.length, isDev()), 'success');
    } catch (error) {
      const unsent = staged.slice(sent);
      if (hasEnded || isAbortError(error)) {
        release(unsent);
      } else {
        const isFirst = sent === 0;
        store.setState((now) => ({
          staged: [...unsent, ...now.staged],
          caption: isFirst && !isTextCaption ? joinLines(words, now.caption) : now.caption,
        }));
        if (isFirst) draft.giveBack(isTextCaption ? text : '', replyTo);
      }
      fail(error, getPolicy().texts.filesNotSent);
    }
  };

  const quote = (replyTo: DraftReply | null) => (replyTo ? quoteMessage(replyTo, getPolicy().quotes) : undefined);

  const sendNote = async (note: UnsentNote) => {
    const { mode, recording, duration, replyTo } = note;
    const subject = { kind: mode, fileName: '', fileSize: recording.size, place: 1, count: 1 };
    try {
      await queue.add('here', subject, async (signal, report) => {
        report({ progress: beginning(recording.size) });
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
      if (!hasEnded && !isAbortError(error)) {
        store.setState(({ unsentNotes }) => ({ unsentNotes: [...unsentNotes, note] }));
      }
      fail(error, getPolicy().texts.noteNotSent);
    }
  };

  const takeNote = (id: string) => {
    const { unsentNotes } = store.getState();
    store.setState({ unsentNotes: unsentNotes.filter((note) => note.id !== id) });
    return unsentNotes.find((note) => note.id === id);
  };

  return {
    store,
    stage: (files) => {
      const accepted = [...files].flatMap((file) => accept(file) ?? []);
      if (accepted.length > 0) store.setState(({ staged }) => ({ staged: [...staged, ...accepted] }));
    },
    unstage: (id) => {
      const { staged } = store.getState();
      release(staged.filter((entry) => entry.id === id));
      store.setState({ staged: staged.filter((entry) => entry.id !== id) });
    },
    clearStaged: () => {
      release(store.getState().staged);
      store.setState({ staged: [], caption: '' });
    },
    setCaption: (caption) => store.setState({ caption }),
    replaceStaged: (id, file, caption) =>
      store.setState(({ staged, caption: before }) => ({
        caption: caption.trim() || before,
        staged: staged.map((entry) => {
          if (entry.id !== id) return entry;
          release([entry]);
          return { id, file, isImage: true, previewUrl: objectUrls.create(file) };
        }),
      })),
    sendStaged: () => void sendStaged(),
    sendNote: (recording, duration, mode) => {
      const replyTo = getPolicy().notesCarryReply ? readDraft().replyTo : null;
      if (replyTo) draft.set({ replyTo: null });
      void sendNote({ id: makeId(clock.now()), mode, duration, recording, replyTo });
    },
    retryNote: (id) => {
      const note = takeNote(id);
      if (note) void sendNote(note);
    },
    dropNote: takeNote,

    end: () => {
      hasEnded = true;
      queue.end();
      release(store.getState().staged);
      store.setState(EMPTY);
    },
  };
}

function nameNote(mode: NoteMode, type: string): string {
  const extension = ['mp4', 'ogg'].find((known) => type.includes(known)) ?? 'webm';
  return `${mode === 'video_note' ? 'video_circle' : 'voice_note'}.${extension}`;
}

function joinLines(...texts: string[]): string {
  return texts.filter((text) => text.trim()).join('\n');
}
