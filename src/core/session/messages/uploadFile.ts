/*
 * Turns one file into a sealed message for a room. The checks come first (a signed-in user, the
 * size, the caption's length, the room's key), so that a refusal costs no upload. Then the file
 * goes to the server while the caption, name and type are sealed with the same room key, and the
 * message is put together from the results.
 */
import { encryptString } from '../../../../protocol/crypto/texts';
import { MAX_NON_DEV_FILE_BYTES } from '../../../../protocol/limits';
import type { OutgoingMessage } from '../../../../protocol/records';
import { Failure } from '../../failure';
import { inferMediaMime } from '../../transfer/mediaTypes';
import type { Line } from '../../transfer/watchedConnection';
import type { FileStore } from '../files';
import type { SendMediaRequest } from '../session';
import type { SessionCore } from '../sessionContext';
import type { ReportProgress } from '../upload';
import { refuseTooLong, requireRoom, requireRoomKey, sealFields } from './sealing';

/** What the server is told instead of a file's name. */
const NEUTRAL_NAME = 'encrypted.enc';

interface UploadOptions extends Line {
  signal: AbortSignal;
  report: ReportProgress;
}

/** Seals a file for the room and brings it to the server. Gives the message that carries it. */
export type UploadFile = (
  roomId: string,
  request: SendMediaRequest,
  options: UploadOptions,
) => Promise<OutgoingMessage>;

export function createUploadFile(core: SessionCore, files: Pick<FileStore, 'keepSentFile'>): UploadFile {
  const { environment, store } = core;

  return async (roomId, request, { report, ...line }) => {
    const { file, fileName, replyTo, forwardedFrom } = request;
    const { user } = store.getState();
    if (!user) throw new Failure('Необходима авторизация');
    // A file of exactly the limit still passes, and dev accounts skip the check.
    if (!user.isDev && file.size > MAX_NON_DEV_FILE_BYTES) throw new Failure('Максимальный размер файла — 5 ГБ');
    const caption = request.caption?.trim() ?? '';
    refuseTooLong(caption);
    const fileMime = request.fileMime ?? inferMediaMime(fileName, file.type);
    const roomKey = await requireRoomKey(core, requireRoom(core, roomId));
    // These run side by side, as none needs another's result. If one fails, no message is given.
    // The poll data is taken out here so that it doesn't reach the message with the other fields.
    const [{ fileUrl }, { pollData: _, ...fields }, sealedName, sealedMime] = await Promise.all([
      environment.transfer.uploadEncryptedFile({
        file,
        fileName: NEUTRAL_NAME,
        roomKey: roomKey.key,
        userId: user.id,
        isDev: user.isDev,
        onProgress: report,
        ...line,
      }),
      sealFields(core, roomKey, caption, { replyTo, forwardedFrom }),
      encryptString(roomKey.key, fileName),
      encryptString(roomKey.key, fileMime),
    ]);
    // The copy is kept under the address that the server gave, so this has to follow the upload.
    // It gets the plain type, the message the sealed one.
    await files.keepSentFile(fileUrl, { ...request, fileMime });
    return {
      roomId,
      senderId: user.id,
      type: request.type,
      ...fields,
      fileUrl,
      fileName: sealedName,
      fileSize: file.size,
      fileMime: sealedMime,
      ...(request.duration || core.getPolicy().sendsNullFields ? { duration: request.duration ?? 0 } : {}),
    };
  };
}
