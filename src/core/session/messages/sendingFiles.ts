import { encryptString } from '../../../../protocol/crypto/texts';
import { MAX_NON_DEV_FILE_BYTES } from '../../../../protocol/limits';
import { createAbortError, Failure, Unreachable } from '../../failure';
import { inferMediaMime } from '../../transfer/mediaTypes';
import type { Session } from '../session';
import type { SessionCore } from '../sessionContext';
import type { Outbox } from './outbox';
import { refuseTooLong, requireRoom, requireRoomKey, sealFields } from './sealing';

/** What the server is told instead of a file's name. */
const NEUTRAL_NAME = 'encrypted.enc';

export interface FileSending extends Pick<Session, 'sendMedia'> {
  /** Logout ends every upload. */
  stopUploads(): void;
}

export function createFileSending(core: SessionCore, outbox: Outbox): FileSending {
  const { environment, store, channel } = core;
  let running = new AbortController();

  const sendMedia: Session['sendMedia'] = async (roomId, request) => {
    const { user } = store.getState();
    const { file, fileName, onProgress } = request;
    if (!user) throw new Failure('Необходима авторизация');
    if (!user.isDev && file.size > MAX_NON_DEV_FILE_BYTES) throw new Failure('Максимальный размер файла — 5 ГБ');
    if (request.signal?.aborted) throw createAbortError(core.getPolicy().texts.cancelled);
    const caption = request.caption?.trim() ?? '';
    refuseTooLong(caption);

    const signal = AbortSignal.any([running.signal, ...(request.signal ? [request.signal] : [])]);
    const roomKey = await requireRoomKey(core, requireRoom(core, roomId));
    const [upload, fields, sealedName, sealedMime] = await Promise.all([
      environment.transfer.uploadEncryptedFile({
        file,
        fileName: NEUTRAL_NAME,
        roomKey: roomKey.key,
        userId: user.id,
        isDev: user.isDev,
        signal,
        onProgress,
      }),
      sealFields(core, roomKey, caption, { replyTo: request.replyTo, forwardedFrom: request.forwardedFrom }),
      encryptString(roomKey.key, fileName),
      encryptString(roomKey.key, request.fileMime ?? inferMediaMime(fileName, file.type)),
    ]);
    await channel.waitForSocket(signal);
    const connected = channel.connected();
    if (!connected) throw new Unreachable(core.getPolicy().texts.notConnected);

    const { pollData: _, ...ownFields } = fields;
    const message = {
      roomId,
      senderId: user.id,
      type: request.type,
      ...ownFields,
      fileUrl: upload.fileUrl,
      fileName: sealedName,
      fileSize: file.size,
      fileMime: sealedMime,
      ...(request.duration || core.getPolicy().sendsNullFields ? { duration: request.duration ?? 0 } : {}),
    };
    await outbox.send(connected, message, null, signal);
  };

  return {
    sendMedia,
    stopUploads: () => {
      running.abort();
      running = new AbortController();
    },
  };
}
