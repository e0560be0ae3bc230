/*
 * Sends copies of one message to several rooms and sums up which ones got it. A message with a
 * stored file goes through a batch whose copies share one opened source; texts and polls are sent
 * to each room directly. Both ways yield settled outcomes in the order of the rooms, from which
 * the count, the missed rooms and one error text are built. The source is opened by the first copy
 * that loads, and its lease is held until the batch has settled.
 */
import type { Message, Room } from '../../../protocol/records';
import { describeError, Failure, isAbortError, judge, MissingKey } from '../../core/failure';
import type { SendMediaRequest } from '../../core/session/session';
import { FileUnavailable } from '../../core/transfer/download';
import { fetchFile } from '../../core/transfer/fetchFile';
import { nameRoom, nameSender } from '../../widgets/messages/forward/describe';
import type { ForwardResult } from '../../widgets/messages/forward/targets';
import { freshPoll } from '../../widgets/messages/poll/newPoll';
import type { ChatContext } from '../chatContext';
import type { SendBatch } from '../writing/batches';
import { sendPoll } from './sendPoll';

type ForwardContext = Pick<ChatContext, 'session' | 'getPolicy'>;

/**
 * Copies a message into rooms. It never throws: a room that refuses its copy doesn't keep the others from theirs, and
 * cancelling ends it silently.
 */
export async function forwardToRooms(
  context: ForwardContext,
  message: Message,
  rooms: readonly Room[],
  sendBatch: SendBatch,
): Promise<ForwardResult> {
  const outcomes = hasFile(message)
    ? await forwardFile(context, message, rooms, sendBatch)
    : await Promise.allSettled(rooms.map((room) => forwardText(context, message, room)));
  const reasons = outcomes.map((outcome) => (outcome.status === 'rejected' ? outcome.reason : null));
  // Outcomes are matched to rooms by position, so both branches above must keep the order of the
  // rooms.
  const missed = rooms.filter((_, index) => reasons[index]);
  const reached = rooms.length - missed.length;
  // One cancelled copy silences the whole report, but what has arrived still counts: with three
  // rooms, one reached and two aborted, the result is reached 1, no missed rooms and an empty
  // failure.
  if (missed.length === 0 || reasons.some(isAbortError)) return { reached, missed: [], failure: '' };

  const reason = reasons.find(Boolean);
  const names = missed.map((room) => `«${nameRoom(room)}»`).join(', ');
  const why =
    describeMissingKey(context, reason, 'target') ?? describeError(reason, context.getPolicy().texts.notForwarded);
  return { reached, missed, failure: `Не удалось переслать в ${names}. ${why}` };
}

/**
 * Undefined makes the callers fall back to their general wording, so only developers are told
 * about a missing key.
 */
function describeMissingKey({ session, getPolicy }: ForwardContext, error: unknown, side: 'source' | 'target') {
  if (!(error instanceof MissingKey) || !session.store.getState().user?.isDev) return undefined;
  return getPolicy().texts.forwardKeyMissing?.[side];
}

function forwardText(context: ForwardContext, message: Message, { id }: Room): Promise<void> {
  const { text, fileName, pollData } = message;
  const forwardedFrom = nameSender(message);
  if (pollData) return sendPoll(context, id, freshPoll(pollData), { forwardedFrom });
  return context.session.sendText(id, text || fileName, { forwardedFrom });
}

const DEFAULT_NAMES = { file: 'file', voice: 'voice_note.webm', video_note: 'video_circle.webm' };

/**
 * A file message without an address counts as text here; forwardText then sends its text or,
 * failing that, its file name.
 */
function hasFile({ type, fileUrl }: Message): boolean {
  return fileUrl !== '' && (type === 'file' || type === 'voice' || type === 'video_note');
}

/** Fetched and decrypted once, whatever the number of rooms; each gets a container under its own key. */
async function forwardFile(context: ForwardContext, message: Message, rooms: readonly Room[], sendBatch: SendBatch) {
  const { type, text, fileName, fileSize, fileMime, duration } = message;
  const kind = type === 'voice' || type === 'video_note' ? type : 'file';
  const source = openSource(context, message);
  const load = async (): Promise<SendMediaRequest> => ({
    file: await source.read(),
    fileName: fileName || DEFAULT_NAMES[kind],
    fileMime: fileMime || undefined,
    type: kind,
    duration,
    caption: text,
    forwardedFrom: nameSender(message),
  });
  try {
    const copies = rooms.map(({ id }) => ({ roomId: id, fileName, size: fileSize, load }));
    // The await matters: with a bare promise the finally block would release the file while copies
    // are still uploading.
    return await sendBatch('forward', copies);
  } finally {
    // Only now: a large file is read from the disk while it uploads, and the cache removes files without a lease.
    source.release();
  }
}

function openSource(context: ForwardContext, message: Message) {
  const { session, getPolicy } = context;
  const { texts } = getPolicy();
  const isDev = session.store.getState().user?.isDev ?? false;
  let opening: ReturnType<typeof session.openFile> | undefined;
  let reading: Promise<Blob> | undefined;

  const read = async () => {
    opening = session.openFile(message);
    const lease = await opening.catch((error) => {
      // Being away is the one failure to open that clears the stored promise, so the next load
      // opens the file again. Other failures stay stored and are shared by the remaining copies.
      const isAway = judge(error, session.store.getState().connected) === 'away';
      // It is asked for again.
      if (isAway) reading = undefined;
      // An abort must pass unchanged, since forwardToRooms recognises it and ends silently.
      if (isAway || isAbortError(error) || error instanceof FileUnavailable) throw error;
      throw new Failure(describeMissingKey(context, error, 'source') ?? texts.forwardedFileNotOpened(isDev));
    });
    const failure = texts.forwardedFileNotRead(isDev);
    return (
      lease.blob ?? fetchFile(session.environment.server.fetch, lease.url, { fileName: message.fileName, failure })
    );
  };

  return {
    read: () => {
      reading ??= read();
      return reading;
    },
    // Waits for an opening still under way and does nothing if no copy was loaded. A failed
    // opening has no lease, so its rejection is swallowed.
    release: () => void opening?.then((lease) => lease.release()).catch(() => undefined),
  };
}
