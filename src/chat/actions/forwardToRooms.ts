import type { Message, Room } from '../../../protocol/records';
import { createAbortError, describeError, Failure, isAbortError, MissingKey } from '../../core/failure';
import type { FileLease } from '../../core/session/files';
import type { ExpectedFile } from '../../core/session/messages/pendingUploads';
import { whenReachable } from '../../core/session/whenReachable';
import { FileUnavailable } from '../../core/transfer/download';
import { fetchFile } from '../../core/transfer/fetchFile';
import type { UploadProgress } from '../../core/transfer/transfer';
import type { RetryStep } from '../../core/transfer/watchedConnection';
import { nameRoom, nameSender } from '../../widgets/messages/forward/describe';
import type { ForwardResult } from '../../widgets/messages/forward/targets';
import { freshPoll } from '../../widgets/messages/poll/newPoll';
import type { ChatContext } from '../chatContext';
import { initialProgress } from '../writing/transferQueue';
import { sendPoll } from './sendPoll';

export interface ForwardOptions {
  signal?: AbortSignal;
  /** While a file goes to chat number `place`, counted from 1. */
  onProgress?: (place: number, progress: UploadProgress) => void;
  /** The places of a file in the chats, in their order. */
  expected?: readonly ExpectedFile[];
}

type ForwardContext = Pick<ChatContext, 'session' | 'getPolicy'>;

/**
 * Copies a message into rooms, one after the other. It never throws: a room that refuses its copy doesn't keep
 * the others from theirs, and cancelling ends it silently.
 */
export async function forwardToRooms(
  context: ForwardContext,
  message: Message,
  rooms: readonly Room[],
  options: ForwardOptions = {},
): Promise<ForwardResult> {
  if (!hasFile(message)) return sendCopies(context, message, rooms, null, options);

  // Fetched and decrypted once, whatever the number of rooms; each gets a container under its own key.
  const source = openSource(context, message, options);
  const reading = source.then((lease) => getPlainMedia(context, message, lease));
  try {
    return await sendCopies(context, message, rooms, unlessCancelled(reading, options.signal), options);
  } finally {
    // Only now: a large file is read from the disk while it uploads, and the cache removes files without a lease.
    source.then((lease) => lease.release()).catch(() => undefined);
  }
}

async function sendCopies(
  context: ForwardContext,
  message: Message,
  rooms: readonly Room[],
  file: Promise<Blob> | null,
  { signal, onProgress, expected = [] }: ForwardOptions,
): Promise<ForwardResult> {
  const missed: Room[] = [];
  let reason: unknown;
  let reached = 0;

  for (const [index, room] of rooms.entries()) {
    try {
      const reportUpload = (progress: UploadProgress) => onProgress?.(index + 1, progress);
      await forwardMessageToRoom(context, message, room, await file, {
        signal,
        onProgress: reportUpload,
        expected: expected[index],
      });
      reached += 1;
    } catch (error) {
      if (signal?.aborted || isAbortError(error)) return { reached, missed: [], failure: '' };
      reason ??= error;
      missed.push(room);
    }
  }
  if (missed.length === 0) return { reached, missed, failure: '' };
  const names = missed.map((room) => `«${nameRoom(room)}»`).join(', ');
  const why =
    describeMissingKey(context, reason, 'target') ?? describeError(reason, context.getPolicy().texts.notForwarded);
  return { reached, missed, failure: `Не удалось переслать в ${names}. ${why}` };
}

function describeMissingKey({ session, getPolicy }: ForwardContext, error: unknown, side: 'source' | 'target') {
  if (!(error instanceof MissingKey) || !session.store.getState().user?.isDev) return undefined;
  return getPolicy().texts.forwardKeyMissing?.[side];
}

interface CopyOptions {
  signal?: AbortSignal;
  onProgress: (progress: UploadProgress) => void;
  expected?: ExpectedFile;
}

function forwardMessageToRoom(
  context: ForwardContext,
  message: Message,
  room: Room,
  file: Blob | null,
  { signal, onProgress, expected }: CopyOptions,
): Promise<void> {
  const { session } = context;
  const { type, text, pollData, fileMime, duration } = message;
  const forwardedFrom = nameSender(message);
  if (pollData) return sendPoll(context, room.id, freshPoll(pollData), { forwardedFrom, signal });
  if (!file) return session.sendText(room.id, text || message.fileName, { forwardedFrom, signal });

  const kind = type === 'voice' || type === 'video_note' ? type : 'file';
  const fileName = message.fileName || DEFAULT_NAMES[kind];
  return session.sendMedia(room.id, {
    file,
    fileName,
    fileMime: fileMime || undefined,
    type: kind,
    duration,
    caption: text,
    forwardedFrom,
    signal,
    onProgress,
    expected,
  });
}

const DEFAULT_NAMES = { file: 'file', voice: 'voice_note.webm', video_note: 'video_circle.webm' };

function hasFile({ type, fileUrl }: Message): boolean {
  return fileUrl !== '' && (type === 'file' || type === 'voice' || type === 'video_note');
}

function openSource(
  context: ForwardContext,
  message: Message,
  { signal, onProgress }: ForwardOptions,
): Promise<FileLease> {
  const { session, getPolicy } = context;
  const isDev = session.store.getState().user?.isDev ?? false;
  const onRetry = (step: RetryStep) => onProgress?.(0, { ...initialProgress(message.fileSize), ...step });
  return whenReachable(session, () => session.openFile(message), { signal, onRetry }).catch((error) => {
    if (isAbortError(error) || error instanceof FileUnavailable) throw error;
    throw new Failure(describeMissingKey(context, error, 'source') ?? getPolicy().texts.forwardedFileNotOpened(isDev));
  });
}

/** The decrypted file of a message. */
async function getPlainMedia(context: ForwardContext, { fileName }: Message, lease: FileLease): Promise<Blob> {
  if (lease.blob) return lease.blob;
  const { session, getPolicy } = context;
  const failure = getPolicy().texts.forwardedFileNotRead(session.store.getState().user?.isDev ?? false);
  return fetchFile(session.environment.server.fetch, lease.url, { fileName, failure });
}

/** A download is shared with other readers of the file, so a cancel only ends the wait for it. */
function unlessCancelled<Result>(work: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    signal?.addEventListener('abort', () => reject(createAbortError()), { once: true });
    work.then(resolve, reject);
  });
}
