import { imageDimensionsFromData } from 'image-dimensions';

export interface PictureKind {
  ending: string;
  mime: string;
  /** What it unpacks to: a few kilobytes can be a gigabyte. It is a claim, and clients measure again. */
  pixels: number;
}

/**
 * As much of a file as `findPictureKind` looks at. Only a JPEG needs so much: its size stands behind remarks, colour
 * profiles and small copies, in pieces of up to 64 KB.
 */
export const PICTURE_START_BYTES = 1024 * 1024;
/** An AVIF of a million tiny parts would take a quarter of a second. */
const OTHERS_START_BYTES = 32 * 1024;

/** Never SVG: it can hold scripts. */
const KINDS: Partial<Record<string, Omit<PictureKind, 'pixels'>>> = {
  jpeg: { ending: '.jpg', mime: 'image/jpeg' },
  png: { ending: '.png', mime: 'image/png' },
  gif: { ending: '.gif', mime: 'image/gif' },
  webp: { ending: '.webp', mime: 'image/webp' },
  avif: { ending: '.avif', mime: 'image/avif' },
  bmp: { ending: '.bmp', mime: 'image/bmp' },
};

/** Judged by the bytes: names and declared types can say anything. Undefined also for a picture that hides its size. */
export function findPictureKind(file: Buffer): PictureKind | undefined {
  const isJpeg = file[0] === 0xff;
  const start = file.subarray(0, isJpeg ? PICTURE_START_BYTES : OTHERS_START_BYTES);
  const found = readBmp(start) ?? imageDimensionsFromData(start);
  const kind = found && KINDS[found.type];
  return kind && { ...kind, pixels: found.width * found.height };
}

/** The one kind that the library doesn't know. */
function readBmp(start: Buffer) {
  if (start.length < 26 || start.toString('latin1', 0, 2) !== 'BM' || start.readUInt32LE(6) !== 0) return undefined;
  const hasShortHeader = start.readUInt32LE(14) === 12;
  const [width, height] = hasShortHeader
    ? [start.readUInt16LE(18), start.readUInt16LE(20)]
    : [start.readInt32LE(18), start.readInt32LE(22)];
  // A negative height means rows from the top.
  return { type: 'bmp', width: Math.abs(width), height: Math.abs(height) };
}
