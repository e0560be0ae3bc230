import { createGunzip } from 'node:zlib';
import { Queues } from '../base/queues';
import { findPictureKind } from '../files/pictureKinds';

export interface StickerKind {
  ending: string;
  mime: string;
  /** 0 for a film or an animation: whoever plays it measures it. */
  pixels: number;
}

const PICTURE_ENDINGS = ['.png', '.jpg', '.webp', '.gif'];
const MAX_ANIMATION_BYTES = 16 * 1024 * 1024;
/** Of commas and brackets. Whoever plays it parses all of it at once. */
const MAX_ANIMATION_VALUES = 1_000_000;
const MAX_ANIMATION_DEPTH = 1000;
const LAYERS = '"layers"';
/** Between these the others have their turn. */
const PIECE_BYTES = 64 * 1024;
/** One at a time: a few kilobytes unpack to megabytes. */
const unpacking = new Queues();

/** Judged by the bytes: names and declared types can say anything. */
export async function findStickerKind(bytes: Buffer): Promise<StickerKind | undefined> {
  const picture = findPictureKind(bytes);
  if (picture) return PICTURE_ENDINGS.includes(picture.ending) ? picture : undefined;
  if (isWebm(bytes)) return { ending: '.webm', mime: 'video/webm', pixels: 0 };
  return (await unpacking.run('', () => isAnimation(bytes)))
    ? { ending: '.tgs', mime: 'application/x-tgsticker', pixels: 0 }
    : undefined;
}

/** Matroska files start the same way, and name another document type in their header. */
function isWebm(bytes: Buffer): boolean {
  const header = bytes.toString('latin1', 0, 64);
  return header.startsWith('\x1a\x45\xdf\xa3') && header.includes('webm');
}

/**
 * Parsing would tell more, but may take a second; and whoever plays it can't trust it anyway. Signs inside of texts
 * count too: an honest animation has few.
 */
async function isAnimation(bytes: Buffer): Promise<boolean> {
  const unpacked = createGunzip({ chunkSize: PIECE_BYTES });
  unpacked.end(bytes);
  let [size, values, depth, hasLayers, before] = [0, 0, 0, false, ''];
  try {
    for await (const piece of unpacked as AsyncIterable<Buffer>) {
      const text = piece.toString('latin1');
      if (size === 0 && !/^\s*\{/.test(text)) return false;
      size += piece.length;
      if (size > MAX_ANIMATION_BYTES) return false;
      hasLayers ||= (before + text).includes(LAYERS);
      before = text.slice(-LAYERS.length);
      for (let at = 0; at < text.length; at += 1) {
        const sign = text[at];
        if (sign === ',') values += 1;
        else if (sign === '[' || sign === '{') {
          values += 1;
          depth += 1;
        } else if (sign === ']' || sign === '}') depth -= 1;
        if (values > MAX_ANIMATION_VALUES || depth > MAX_ANIMATION_DEPTH) return false;
      }
    }
    return hasLayers;
  } catch {
    return false;
  }
}
