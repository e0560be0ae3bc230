import type { Message, Room } from '../../../protocol/records';
import { describeError, Failure, isAbortError } from '../../core/failure';
import type { Session } from '../../core/session/session';
import type { UploadProgress } from '../../core/transfer/transfer';
import { nameRoom, nameSender } from '../../widgets/forward/describe';
import { freshPoll } from '../../widgets/poll/newPoll';
import { sendPoll } from './sendPoll';

export interface ForwardOptions {
  signal?: AbortSignal;
  /** While a file goes to chat number `place`, counted from 1. */
  onProgress?: (place: number, progress: UploadProgress) => void;
}

export interface ForwardResult {
  /** How many chats have their copy. */
  reached: number;
  /** Chats that got no copy. */
  missed: Room[];
  /** Names them and says why; empty when nothing went wrong, also after cancelling. */
  failure: string;
}

/**
 * Copies a message into rooms, one after the other. It never throws: a room that refuses its copy doesn't keep
 * the others from theirs, and cancelling ends it silently.
 */
export async function forwardToRooms(
  session: Session,
  message: Message,
  rooms: readonly Room[],
  { signal, onProgress }: ForwardOptions = {},
): Promise<ForwardResult> {
  // Fetched and decrypted once, whatever the number of rooms; each gets a container under its own key.
  const file = hasFile(message) ? readFile(session, message) : null;
  const missed: Room[] = [];
  let reason: unknown;

  let reached = 0;

  for (const [index, room] of rooms.entries()) {
    try {
      const reportUpload = (progress: UploadProgress) => onProgress?.(index + 1, progress);
      await forwardMessageToRoom(session, message, room, await file, { signal, onProgress: reportUpload });
      reached += 1;
    } catch (error) {
      if (signal?.aborted || isAbortError(error)) return { reached, missed: [], failure: '' };
      reason ??= error;
      missed.push(room);
      if (session.store.getState().connected) continue;
      // Without a connection nobody else can be reached either.
      missed.push(...rooms.slice(index + 1));
      break;
    }
  }
  return { reached, missed, failure: missed.length > 0 ? describeFailure(missed, reason) : '' };
}

interface CopyOptions {
  signal?: AbortSignal;
  onProgress: (progress: UploadProgress) => void;
}

function forwardMessageToRoom(
  session: Session,
  message: Message,
  room: Room,
  file: Blob | null,
  { signal, onProgress }: CopyOptions,
): Promise<void> {
  const { type, text, pollData, fileMime, duration } = message;
  const forwardedFrom = nameSender(message);
  if (pollData) return sendPoll(session, room.id, freshPoll(pollData), { forwardedFrom, signal });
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
  });
}

const DEFAULT_NAMES = { file: 'file', voice: 'voice_note.webm', video_note: 'video_circle.webm' };

const NOT_LOADED = 'Не удалось загрузить вложение для пересылки';
const NOT_DECRYPTED = 'Не удалось расшифровать вложение для пересылки';

function hasFile({ type, fileUrl }: Message): boolean {
  return fileUrl !== '' && (type === 'file' || type === 'voice' || type === 'video_note');
}

async function readFile(session: Session, message: Message): Promise<Blob> {
  const lease = await session.openFile(message).catch((error) => {
    if (isAbortError(error)) throw error;
    throw new Failure(session.store.getState().user?.isDev ? NOT_DECRYPTED : NOT_LOADED);
  });
  try {
    if (lease.blob) return lease.blob;
    const answer = await session.surroundings.server.fetch(lease.url);
    if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
    return await answer.blob();
  } catch {
    throw new Failure('Не удалось загрузить файл для пересылки');
  } finally {
    lease.release();
  }
}

function describeFailure(missed: readonly Room[], reason: unknown): string {
  const names = missed.map((room) => `«${nameRoom(room)}»`).join(', ');
  return `Не удалось переслать в ${names}. ${describeError(reason, 'Ошибка пересылки')}`;
}
