import type { Message } from '../../../protocol/records';

/**
 * A sticker travels as an ordinary file; only its name tells that it is one:
 * "qel_sticker_{pack}__{sticker}.{ext}", or without the pack part for a sticker that has none.
 */
const PREFIX = 'qel_sticker_';
const PACK_ID = /^qel_sticker_([0-9a-f-]{8,64})__/i;

export type StickerExtension = 'tgs' | 'webm' | 'webp' | 'gif' | 'jpg' | 'png';
export type StickerKind = 'tgs' | 'webm' | 'image';

export function isStickerMessage(message: Partial<Pick<Message, 'type' | 'fileName'>> | null | undefined): boolean {
  return message?.type === 'file' && (message.fileName ?? '').toLowerCase().startsWith(PREFIX);
}

export function buildStickerFileName(
  sticker: { id: string; packId?: string | null },
  extension: StickerExtension,
): string {
  const pack = sticker.packId ? `${sticker.packId}__` : '';
  return `${PREFIX}${pack}${sticker.id}.${extension}`;
}

export function extractStickerPackId(fileName: string | null | undefined): string | null {
  return PACK_ID.exec(fileName ?? '')?.[1] ?? null;
}

/** How a sticker has to be played. */
export function getStickerKind(mime?: string | null, nameOrUrl?: string | null): StickerKind {
  const type = firstPart(mime, ';');
  const name = firstPart(nameOrUrl, '?');
  if (type.includes('tgsticker') || type.includes('lottie') || name.endsWith('.tgs')) return 'tgs';
  if (type.startsWith('video/') || name.endsWith('.webm')) return 'webm';
  return 'image';
}

function firstPart(text: string | null | undefined, separator: string): string {
  return (text ?? '').split(separator, 1)[0]?.trim().toLowerCase() ?? '';
}
