/** Reads a part of a file: less of it at its end. */
export type ReadPart = (at: number, length: number) => Promise<Buffer>;

const START_BYTES = 32;
/** AVIF names its size among other facts, before the pixels. */
const AVIF_HEADER_BYTES = 64 * 1024;
const JPEG_PIECE_BYTES = 4096;
/** A file of 20 MB has some 300 of the longest. */
const MAX_JPEG_SEGMENTS = 1000;

/**
 * How many pixels a picture unpacks to, by what its header says: a few kilobytes can be a gigabyte. 0 if it says
 * nothing, as a damaged file may. Clients measure again before they show a picture.
 */
export async function countPixels(ending: string, read: ReadPart): Promise<number> {
  try {
    if (ending === '.jpg') return await countInJpeg(read);
    if (ending === '.avif') return countInAvif(await read(0, AVIF_HEADER_BYTES));
    return HEADERS[ending]?.(await read(0, START_BYTES)) ?? 0;
  } catch (error) {
    // The file ends before its size.
    if (error instanceof RangeError) return 0;
    throw error;
  }
}

const HEADERS: Partial<Record<string, (start: Buffer) => number>> = {
  '.png': (start) => start.readUInt32BE(16) * start.readUInt32BE(20),
  '.gif': (start) => start.readUInt16LE(6) * start.readUInt16LE(8),
  '.bmp': (start) =>
    start.readUInt32LE(14) === 12
      ? start.readUInt16LE(18) * start.readUInt16LE(20)
      : // A negative height means rows from the top.
        Math.abs(start.readInt32LE(18) * start.readInt32LE(22)),
  '.webp': (start) => {
    const chunk = start.toString('latin1', 12, 16);
    if (chunk === 'VP8X') return (start.readUIntLE(24, 3) + 1) * (start.readUIntLE(27, 3) + 1);
    if (chunk !== 'VP8L') return (start.readUInt16LE(26) & 0x3fff) * (start.readUInt16LE(28) & 0x3fff);
    const sides = start.readUInt32LE(21);
    return ((sides & 0x3fff) + 1) * (((sides >>> 14) & 0x3fff) + 1);
  },
};

/** The size stands in the frame's header, behind remarks, profiles and small copies of any length. */
async function countInJpeg(read: ReadPart): Promise<number> {
  let at = 2;
  for (let segments = 0; segments < MAX_JPEG_SEGMENTS; segments += 1) {
    const piece = await read(at, JPEG_PIECE_BYTES);
    // Like browsers, it skips whatever is no marker.
    const marker = /\xff+([^\0\xff])/.exec(piece.toString('latin1'));
    if (!marker) {
      if (piece.length < JPEG_PIECE_BYTES) return 0;
      at += JPEG_PIECE_BYTES - 1;
      continue;
    }
    const kind = marker[1]?.charCodeAt(0) ?? 0;
    at += marker.index + marker[0].length;
    if (kind === 1 || (kind >= 0xd0 && kind <= 0xd9)) continue; // has no segment
    const segment = await read(at, 7);
    if (kind >= 0xc0 && kind <= 0xcf && !NO_FRAMES.includes(kind))
      return segment.readUInt16BE(3) * segment.readUInt16BE(5);
    at += segment.readUInt16BE(0);
  }
  return Number.POSITIVE_INFINITY;
}

/** Tables that stand among the frames' numbers. */
const NO_FRAMES = [0xc4, 0xc8, 0xcc];

/** It may hold several pictures: a small copy, or the tiles of a large one. */
function countInAvif(header: Buffer): number {
  let most = 0;
  for (let at = header.indexOf('ispe'); at >= 0; at = header.indexOf('ispe', at + 4)) {
    most = Math.max(most, header.readUInt32BE(at + 8) * header.readUInt32BE(at + 12));
  }
  return most;
}
