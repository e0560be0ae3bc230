import { UNKNOWN_TYPE } from '../../core/crypto/fileTypes';
import { getStickerKind, type StickerExtension } from '../../core/session/stickerMessage';

type OptionalText = string | null | undefined;

const MIME_TYPES = {
  tgs: 'application/x-tgsticker',
  webm: 'video/webm',
  webp: 'image/webp',
  gif: 'image/gif',
  jpg: 'image/jpeg',
  png: 'image/png',
} satisfies Record<StickerExtension, string>;

/** In the order in which they are tried. A type counts up to its ";", a name up to its "?". */
const PICTURES = [
  { extension: 'webp', type: /^[^;]*webp/i, name: /^[^?]*\.webp\s*(\?|$)/i },
  { extension: 'gif', type: /^[^;]*gif/i, name: /^[^?]*\.gif\s*(\?|$)/i },
  { extension: 'jpg', type: /^[^;]*jpe?g/i, name: /^[^?]*\.jpe?g\s*(\?|$)/i },
] as const;

export function getStickerExtFromMime(mime: OptionalText, nameOrUrl?: OptionalText): StickerExtension {
  const kind = getStickerKind(mime, nameOrUrl);
  if (kind !== 'image') return kind;
  return PICTURES.find(({ type, name }) => type.test(mime ?? '') || name.test(nameOrUrl ?? ''))?.extension ?? 'png';
}

export function getStickerMimeFromExtOrType(mime: OptionalText, nameOrUrl?: OptionalText): string {
  return MIME_TYPES[getStickerExtFromMime(mime, nameOrUrl)];
}

/** The file's own type counts, unless it tells nothing: then the one that its record declares. */
export function getStickerMimeOfFile({ type }: Blob, declared: OptionalText, nameOrUrl: string): string {
  return getStickerMimeFromExtOrType(type && type !== UNKNOWN_TYPE ? type : declared, nameOrUrl);
}

/** For a sticker or a message. An animated WebP doesn't count: only its bytes would tell. */
export function isAnimatedSticker(
  record: Partial<Record<'mimeType' | 'fileMime' | 'imageUrl' | 'fileName', OptionalText>>,
): boolean {
  const extension = getStickerExtFromMime(record.mimeType || record.fileMime, record.imageUrl || record.fileName);
  return extension === 'tgs' || extension === 'webm' || extension === 'gif';
}
