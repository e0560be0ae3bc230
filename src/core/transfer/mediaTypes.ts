import { MAX_STICKER_BYTES } from '../../../protocol/limits';
import type { Message } from '../../../protocol/records';
import { typeName, UNKNOWN_TYPE } from '../crypto/fileTypes';

const AUTO_DECRYPT_MEDIA_MAX_BYTES = 25 * 1024 * 1024;
const AUTO_DECRYPT_DOC_MAX_BYTES = 5 * 1024 * 1024;
/** Almost seven minutes of a round video note: people expect it to play, not to be a file. */
const AUTO_DECRYPT_NOTE_MAX_BYTES = 64 * 1024 * 1024;

const EXT_TO_MIME = new Map([
  ['mp4', 'video/mp4'],
  ['m4v', 'video/mp4'],
  ['webm', 'video/webm'],
  ['mov', 'video/quicktime'],
  ['mkv', 'video/x-matroska'],
  ['avi', 'video/x-msvideo'],
  ['3gp', 'video/3gpp'],
  ['mp3', 'audio/mpeg'],
  ['ogg', 'audio/ogg'],
  ['oga', 'audio/ogg'],
  ['opus', 'audio/ogg'],
  ['wav', 'audio/wav'],
  ['m4a', 'audio/mp4'],
  ['aac', 'audio/mp4'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['svg', 'image/svg+xml'],
  ['avif', 'image/avif'],
]);

export const PICTURE_EXTENSIONS = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp', 'svg', 'avif', 'heic', 'heif'];
/** Matches the name of a picture, in any letter case. */
export const PICTURE_NAME = new RegExp(`\\.(${PICTURE_EXTENSIONS.join('|')})$`, 'i');
const MEDIA_EXT_RE = /\.(mp4|webm|mov|mkv|avi|m4v|3gp|mp3|ogg|oga|opus|wav|flac|aac|m4a|wma)$/i;

/** The declared type if it says anything, else what the name suggests. */
export function inferMediaMime(fileName: string, declaredType: string): string {
  const declared = typeName(declaredType);
  // A type that could not be decrypted is a sentence, not a type.
  if (declared.includes('/') && declared !== UNKNOWN_TYPE) return declared;
  const extension = /\.([^.]+)$/.exec((fileName.split(/[?#]/)[0] ?? '').trim())?.[1] ?? '';
  return EXT_TO_MIME.get(extension.toLowerCase()) ?? UNKNOWN_TYPE;
}

/** What a message says of its file. */
type FileClaims = Pick<Message, 'type' | 'fileName' | 'fileMime' | 'fileSize'>;

/** How many bytes of an attachment may be loaded without a tap. */
export function autoDecryptLimit({ type, fileName, fileMime }: Omit<FileClaims, 'fileSize'>): number {
  if (/^qel_sticker_/i.test(fileName)) return MAX_STICKER_BYTES;
  if (type === 'voice' || type === 'video_note') return AUTO_DECRYPT_NOTE_MAX_BYTES;
  const isMedia =
    /^(image|video|audio)\//.test(typeName(fileMime)) || PICTURE_NAME.test(fileName) || MEDIA_EXT_RE.test(fileName);
  return isMedia ? AUTO_DECRYPT_MEDIA_MAX_BYTES : AUTO_DECRYPT_DOC_MAX_BYTES;
}

/** Whether loading starts without a tap. The size is the sender's claim: the download needs `autoDecryptLimit` too. */
export function shouldAutoDecryptAttachment(message: FileClaims): boolean {
  return message.fileSize <= autoDecryptLimit(message);
}
