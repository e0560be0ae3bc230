/*
 * Keeps the staged files and unsent notes of a room in a store and hands them to `sendBatch`.
 * Sending first takes the files or the note out of the store, and the text and reply out of the
 * draft; the outcome then decides what is put back. The public methods start this work without
 * waiting for it, so failures reach the user through `context` and not the caller. The signal of
 * `ending` goes along with the uploads and is checked before anything is restored, so that nothing
 * returns after `end`.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import { MAX_NON_DEV_FILE_BYTES } from '../../../protocol/limits';
import { isAbortError } from '../../core/failure';
import type { DraftReply } from '../../core/session/drafts';
import type { AwaitedMedia, SendMediaRequest } from '../../core/session/session';
import type { Batch } from '../../core/session/upload';
import type { NoteMode } from '../../widgets/messages/recorder/recordedNote';
import type { ChatContext } from '../chatContext';
import type { PictureSizes } from '../files/pictureSizes';
import { buildReplyRef } from '../quote';
import { createSendBatch } from './batches';
import type { RoomDraft } from './roomDraft';
import { isPicture, makeId, nameFile, type StagedAttachment } from './staging';

/** A recording that was not sent: it waits above the composer with "Повторить". */
export interface UnsentNote {
  id: string;
  mode: NoteMode;
  /** In seconds. */
  duration: number;
  recording: Blob;
  /**
   * Kept as the draft had it; the quote is built from it anew for each try.
   */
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

/**
 * `end` is kept out of `Transfers`, so that code which is merely given the transfers has no access
 * to it.
 */
export interface OwnedTransfers extends Transfers {
  end(): void;
}

/**
 * Shared as the start and end state of each room, so its arrays must not be changed in place;
 * updates build new ones.
 */
const EMPTY: TransfersState = { staged: [], unsentNotes: [] };

export function createTransfers(
  context: ChatContext,
  roomId: string,
  draft: RoomDraft,
  sizes: PictureSizes,
  isEditing: () => boolean,
): OwnedTransfers {
  const { session, getPolicy } = context;
  const { clock } = session.environment;
  const store = createStore<TransfersState>(() => EMPTY);
  // Ids of files that came back after a failure, by which `stageAgain` tells them from files
  // staged since. Ids stay here when their files are sent again or removed; that does no harm, as
  // they are only compared with what is staged at the time.
  const returnedFiles = new Set<string>();
  const ending = new AbortController();
  const hasEnded = () => ending.signal.aborted;
  const sendBatch = createSendBatch(session, roomId);

  const isDev = () => session.store.getState().user?.isDev ?? false;
  /** During an edit the draft is hidden: neither its text nor its reply goes with a file. */
  const readDraft = () => (isEditing() ? { text: '', replyTo: null } : draft.get());
  // Returns null for a refused file, after telling the user why. The size limit doesn't hold for
  // developers, but an empty file is refused for them too.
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
  // An abort is announced as a cancelled upload unless it came from `end`, which stays silent.
  // Other errors are shown even after the end.
  const reportFailure = (error: unknown, fallback: string) => {
    if (!isAbortError(error)) context.showFailure(error, fallback, roomId);
    else if (!hasEnded()) context.showNotice(getPolicy().texts.uploadCancelled);
  };

  /** Before those staged since, but after others that came back earlier. */
  const stageAgain = (unsent: readonly StagedAttachment[]) => {
    const { staged } = store.getState();
    // With 1.jpg returned earlier and 3.jpg staged since, a failing 2.jpg splits the list into
    // [1.jpg] and [3.jpg], which gives 1, 2, 3.
    const earlier = staged.filter(({ id }) => returnedFiles.has(id));
    const since = staged.filter(({ id }) => !returnedFiles.has(id));
    for (const { id } of unsent) returnedFiles.add(id);
    store.setState({ staged: [...earlier, ...unsent, ...since] });
  };

  const sendStaged = async () => {
    const { staged } = store.getState();
    if (staged.length === 0) return;
    // Taken before the upload, because `giveBack` is told when the text left the composer, not
    // when the sending failed.
    const writtenAt = clock.now();
    const { text, replyTo } = readDraft();
    const caption = text.trim();
    // Emptied before the first await, so that a second call finds nothing and can't send the same
    // files again.
    store.setState({ staged: [] });
    // During an edit `readDraft` gave nothing, so the hidden draft must stay as it is.
    if (!isEditing()) draft.set({ text: '', replyTo: null });

    const files = staged.map(({ file, isImage }, index) => ({
      fileName: file.name,
      size: file.size,
      load: async (): Promise<SendMediaRequest> => {
        if (isImage) void sizes.expect(file);
        const request = { file, fileName: file.name, type: 'file' } as const;
        // Only the first file carries the caption and the reply; otherwise they would appear once
        // per file.
        return index === 0 ? { ...request, caption, replyTo: quote(replyTo) } : request;
      },
    }));
    const outcomes = await sendBatch('file', files, ending.signal);
    // The outcomes are in the order of `staged`, and this is the first rejected one.
    const failure = outcomes.find((outcome) => outcome.status === 'rejected');
    if (!failure) return context.showSent(getPolicy().texts.filesSent?.(staged.length, isDev()));
    if (!hasEnded() && !isAbortError(failure.reason)) {
      // Delivered files stay away: if the first of three arrived and the others failed, the second
      // and third come back.
      stageAgain(staged.filter((_, index) => outcomes[index]?.status === 'rejected'));
    }
    // True only if the first file was rejected, the one that carried the caption. This holds for a
    // cancel too, although the files themselves are then dropped.
    if (!hasEnded() && outcomes[0] === failure) draft.giveBack(caption, replyTo, writtenAt);
    reportFailure(failure.reason, getPolicy().texts.filesNotSent);
  };

  const quote = (replyTo: DraftReply | null) => (replyTo ? buildReplyRef(replyTo, getPolicy().quotes) : undefined);

  // Turns the outcome of a batch of one into a rejection, so that callers can handle it with
  // `catch`.
  const sendAlone = async (kind: Batch['kind'], media: AwaitedMedia) => {
    const [outcome] = await sendBatch(kind, [media], ending.signal);
    if (outcome?.status === 'rejected') throw outcome.reason;
  };

  const sendNote = async (note: UnsentNote) => {
    const { mode, recording, duration, replyTo } = note;
    const fileName = nameNote(mode, recording.type);
    const request = { file: recording, fileName, type: mode, duration, replyTo: quote(replyTo) };
    try {
      await sendAlone(mode, { fileName, size: recording.size, load: async () => request });
    } catch (error) {
      // Also after a cancel, unlike staged files. The same object goes back, so its id and reply
      // survive.
      if (!hasEnded()) store.setState(({ unsentNotes }) => ({ unsentNotes: [...unsentNotes, note] }));
      reportFailure(error, getPolicy().texts.noteNotSent);
    }
  };

  // Depending on the layout, a sticker goes as a batch with a line in the bar and takes the reply
  // along, or straight through the session, leaving the reply in the composer.
  const sendSticker = async (prepare: () => Promise<SendMediaRequest>) => {
    const isUpload = getPolicy().stickerSending === 'as upload';
    const replyTo = isUpload ? readDraft().replyTo : null;
    if (replyTo) draft.set({ replyTo: null });
    // `prepare` runs inside `load`, so each try fetches the file anew. The reply is spread last
    // and replaces any that `prepare` returned.
    const media = { fileName: '', size: 0, load: async () => ({ ...(await prepare()), replyTo: quote(replyTo) }) };
    try {
      await (isUpload ? sendAlone('sticker', media) : session.sendMedia(roomId, media, { signal: ending.signal }));
    } catch (error) {
      if (!hasEnded() && replyTo) draft.giveBack('', replyTo);
      reportFailure(error, getPolicy().texts.stickerNotSent);
    }
  };

  // Removes the note and returns it, or undefined if there is none. A second `retryNote` with the
  // same id therefore sends nothing.
  const takeNote = (id: string) => {
    const { unsentNotes } = store.getState();
    store.setState({ unsentNotes: unsentNotes.filter((note) => note.id !== id) });
    return unsentNotes.find((note) => note.id === id);
  };

  return {
    store,
    stageAttachments: (files) => {
      // A refused file becomes an empty list and drops out; the others are still staged.
      const accepted = [...files].flatMap((file) => accept(file) ?? []);
      if (accepted.length > 0) store.setState(({ staged }) => ({ staged: [...staged, ...accepted] }));
    },
    removeStagedAttachment: (id) => {
      const { staged } = store.getState();
      store.setState({ staged: staged.filter((entry) => entry.id !== id) });
    },
    clearStagedAttachments: () => store.setState({ staged: [] }),
    replaceStagedPhoto: (id, file, caption, before) => {
      // The edited photo keeps its id and its place in the list.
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
      // Where notes carry no reply, the reply stays in the composer for the next message.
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
      // From here on `hasEnded` is true, so uploads rejected by this abort put nothing back into
      // the emptied store.
      ending.abort();
      store.setState(EMPTY);
    },
  };
}

function nameNote(mode: NoteMode, type: string): string {
  // Searched within the type, since parameters may follow: "audio/ogg;codecs=opus" gives "ogg",
  // and a type with neither word gives "webm".
  const extension = ['mp4', 'ogg'].find((known) => type.includes(known)) ?? 'webm';
  return `${mode === 'video_note' ? 'video_circle' : 'voice_note'}.${extension}`;
}
