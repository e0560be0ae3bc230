import { encryptString } from '../../../../protocol/crypto/texts';
import { MAX_NON_DEV_FILE_BYTES } from '../../../../protocol/limits';
import type { OutgoingMessage, OwnUser } from '../../../../protocol/records';
import { createAbortError, Failure } from '../../failure';
import { inferMediaMime } from '../../transfer/mediaTypes';
import { LONGEST_WAIT_MS, sleepAbortable } from '../../transfer/watchedConnection';
import { onReconnect } from '../onReconnect';
import type { SendMediaRequest, Session } from '../session';
import type { SessionCore } from '../sessionContext';
import { findRoom } from '../sessionState';
import { isLoginPage } from '../whenReachable';
import type { Outbox } from './outbox';
import { directKeysOf } from './outdatedKeys';
import type { ExpectedFile } from './pendingUploads';
import { refuseTooLong, requireRoom, requireRoomKey, sealFields } from './sealing';
import { describeUnsent } from './unsentMessages';

/** What the server is told instead of a file's name. */
const NEUTRAL_NAME = 'encrypted.enc';

export interface FileSending extends Pick<Session, 'sendMedia'> {
  /** Logout ends every upload. */
  stopUploads(): void;
}

export function createFileSending(core: SessionCore, outbox: Outbox): FileSending {
  const { environment, store } = core;
  const { clock } = environment;
  let running = new AbortController();

  const upload = async (user: OwnUser, roomId: string, request: SendMediaRequest): Promise<OutgoingMessage> => {
    const { file, fileName, replyTo, forwardedFrom, signal, onProgress } = request;
    const roomKey = await requireRoomKey(core, requireRoom(core, roomId));
    const [{ fileUrl }, fields, sealedName, sealedMime] = await Promise.all([
      environment.transfer.uploadEncryptedFile({
        file,
        fileName: NEUTRAL_NAME,
        roomKey: roomKey.key,
        userId: user.id,
        isDev: user.isDev,
        signal,
        onProgress,
        onReconnect: (run) => onReconnect(core, run),
      }),
      sealFields(core, roomKey, request.caption ?? '', { replyTo, forwardedFrom }),
      encryptString(roomKey.key, fileName),
      encryptString(roomKey.key, request.fileMime ?? inferMediaMime(fileName, file.type)),
    ]);
    const { pollData: _, ...ownFields } = fields;
    return {
      roomId,
      senderId: user.id,
      type: request.type,
      ...ownFields,
      fileUrl,
      fileName: sealedName,
      fileSize: file.size,
      fileMime: sealedMime,
      ...(request.duration || core.getPolicy().sendsNullFields ? { duration: request.duration ?? 0 } : {}),
    };
  };

  const prepare = async (roomId: string, request: SendMediaRequest, expected: ExpectedFile, signal: AbortSignal) => {
    const { user } = store.getState();
    const { file } = request;
    if (!user) throw new Failure('Необходима авторизация');
    if (!user.isDev && file.size > MAX_NON_DEV_FILE_BYTES) throw new Failure('Максимальный размер файла — 5 ГБ');
    if (signal.aborted) throw createAbortError(core.getPolicy().texts.cancelled);
    const caption = request.caption?.trim() ?? '';
    refuseTooLong(caption);
    const onProgress: SendMediaRequest['onProgress'] = (progress) => {
      expected.noteProgress(progress.phase);
      request.onProgress?.(progress);
    };
    for (;;) {
      const directKeys = directKeysOf(core, roomId);
      const message = await upload(user, roomId, { ...request, caption, signal, onProgress }).catch((error) => {
        if (!isLoginPage(core, error)) throw error;
      });
      if (!message) {
        onProgress({ percent: 0, loadedBytes: 0, totalBytes: file.size, phase: 'waiting' });
        await sleepAbortable(clock, LONGEST_WAIT_MS, signal, (run) => onReconnect(core, run));
        continue;
      }
      while (outbox.mayLackKeys(roomId)) await sleepAbortable(clock, LONGEST_WAIT_MS, signal, outbox.onRoomsKnown);
      // With new keys, nobody could read it.
      if (directKeysOf(core, roomId) === directKeys) return message;
    }
  };

  const sendMedia: Session['sendMedia'] = async (roomId, request) => {
    const { expected = outbox.expectFile(roomId, request.file.size) } = request;
    const { signal: signedOut } = running;
    const signal = AbortSignal.any([signedOut, ...(request.signal ? [request.signal] : [])]);
    const roomName = findRoom(store.getState(), roomId)?.displayName;
    let sending: Promise<void>;
    try {
      const message = await prepare(roomId, request, expected, signal);
      sending = outbox.send({ roomId, message, writtenAt: expected.writtenAt }, { signal });
    } catch (error) {
      // Whoever is removed from a chat, or has left it, reads what became of the file.
      const isRoomGone = roomName && !signedOut.aborted && !findRoom(store.getState(), roomId);
      throw isRoomGone ? new Failure(describeUnsent(roomName, 'Вас больше нет в этом чате')) : error;
    } finally {
      expected.end();
    }
    await sending;
  };

  return {
    sendMedia,
    stopUploads: () => {
      running.abort();
      running = new AbortController();
    },
  };
}
