import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { MAX_SHOWN_PIXELS } from '../../protocol/limits';
import { isTooComplex } from '../base/json';
import { Queues } from '../base/queues';
import { countPixels } from '../files/countPixels';
import { findPictureKind } from '../files/pictures';

export interface StickerKind {
  ending: string;
  mime: string;
}

const PICTURE_ENDINGS = ['.png', '.jpg', '.webp', '.gif'];
const MAX_ANIMATION_BYTES = 16 * 1024 * 1024;
const MAX_ANIMATION_VALUES = 1_000_000;
/** One at a time: a few kilobytes unpack to megabytes, in the threads that also read files. */
const unpacking = new Queues();

/** Judged by the bytes: names and declared types can say anything. */
export async function findStickerKind(bytes: Buffer): Promise<StickerKind | undefined> {
  const picture = findPictureKind(bytes);
  if (picture) return PICTURE_ENDINGS.includes(picture.ending) ? picture : undefined;
  if (isWebm(bytes)) return { ending: '.webm', mime: 'video/webm' };
  return (await unpacking.run('', () => isAnimation(bytes)))
    ? { ending: '.tgs', mime: 'application/x-tgsticker' }
    : undefined;
}

/** Packs are shown to others as they are. */
export async function hasTooManyPixels(bytes: Buffer, { ending }: StickerKind): Promise<boolean> {
  const pixels = await countPixels(ending, async (at, length) => bytes.subarray(at, at + length));
  return pixels > MAX_SHOWN_PIXELS;
}

/** Matroska files start the same way, and name another document type in their header. */
function isWebm(bytes: Buffer): boolean {
  const header = bytes.toString('latin1', 0, 64);
  return header.startsWith('\x1a\x45\xdf\xa3') && header.includes('webm');
}

/** Parsing would tell more, but may take a second; and whoever plays it can't trust it anyway. */
async function isAnimation(bytes: Buffer): Promise<boolean> {
  try {
    const json = (await promisify(gunzip)(bytes, { maxOutputLength: MAX_ANIMATION_BYTES })).toString('latin1');
    return /^\s*\{/.test(json) && /"layers"\s*:\s*\[/.test(json) && !isTooComplex(json, MAX_ANIMATION_VALUES);
  } catch {
    return false;
  }
}
