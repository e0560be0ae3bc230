import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { hasTooManyValues, isRecord } from '../base/json';
import { findPictureKind } from '../files/pictures';

export interface StickerKind {
  ending: string;
  mime: string;
}

const PICTURE_ENDINGS = ['.png', '.jpg', '.webp', '.gif'];
const MAX_ANIMATION_BYTES = 16 * 1024 * 1024;
const MAX_ANIMATION_VALUES = 1_000_000;

/** Judged by the bytes: names and declared types can say anything. */
export async function findStickerKind(bytes: Buffer): Promise<StickerKind | undefined> {
  const picture = findPictureKind(bytes);
  if (picture) return PICTURE_ENDINGS.includes(picture.ending) ? picture : undefined;
  if (isWebm(bytes)) return { ending: '.webm', mime: 'video/webm' };
  return (await isAnimation(bytes)) ? { ending: '.tgs', mime: 'application/x-tgsticker' } : undefined;
}

/** Matroska files start the same way, and name another document type in their header. */
function isWebm(bytes: Buffer): boolean {
  const header = bytes.toString('latin1', 0, 64);
  return header.startsWith('\x1a\x45\xdf\xa3') && header.includes('webm');
}

async function isAnimation(bytes: Buffer): Promise<boolean> {
  try {
    const json = (await promisify(gunzip)(bytes, { maxOutputLength: MAX_ANIMATION_BYTES })).toString();
    if (hasTooManyValues(json, MAX_ANIMATION_VALUES)) return false;
    const animation: unknown = JSON.parse(json);
    return isRecord(animation) && Array.isArray(animation.layers);
  } catch {
    return false;
  }
}
