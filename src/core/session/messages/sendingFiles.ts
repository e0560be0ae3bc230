import { encryptString } from '../../../../protocol/crypto/texts';
import { CHUNKED_UPLOAD_THRESHOLD, MAX_NON_DEV_FILE_BYTES } from '../../../../protocol/limits';
import type { OutgoingMessage, OwnUser } from '../../../../protocol/records';
import { createAbortError, Failure } from '../../failure';
import { inferMediaMime } from '../../transfer/mediaTypes';
import type { SendMediaRequest, Session } from '../session';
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
  const { environment, store } = core;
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

  const sendMedia: Session['sendMedia'] = async (roomId, request) => {
    const { user } = store.getState();
    const { file } = request;
    if (!user) throw new Failure('Необходима авторизация');
    if (!user.isDev && file.size > MAX_NON_DEV_FILE_BYTES) throw new Failure('Максимальный размер файла — 5 ГБ');
    if (request.signal?.aborted) throw createAbortError(core.getPolicy().texts.cancelled);
    const caption = request.caption?.trim() ?? '';
    refuseTooLong(caption);

    const signal = AbortSignal.any([running.signal, ...(request.signal ? [request.signal] : [])]);
    const writtenAt = environment.clock.now();
    const endUpload = file.size < CHUNKED_UPLOAD_THRESHOLD ? outbox.expectFile(roomId, writtenAt) : undefined;
    let sending: Promise<void>;
    try {
      const message = await upload(user, roomId, { ...request, caption, signal });
      sending = outbox.send({ roomId, message, writtenAt }, { signal });
    } finally {
      endUpload?.();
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
