import { GifByteSink } from '../GifByteSink';
import { lzwEncode } from '../lzw';

/** What is left out is as in the simplest GIF: the whole screen, the global palette, no graphic control. */
export interface FrameSample {
  /** In the order of the file. One number fills the frame. */
  pixels: number | ArrayLike<number>;
  rect?: [left: number, top: number, width: number, height: number];
  palette?: number[];
  interlaced?: boolean;
  control?: { delayCs?: number; disposal?: number; transparentIndex?: number };
}

export interface GifSample {
  width: number;
  height: number;
  frames: FrameSample[];
  loopCount?: number;
  /** As 0xRRGGBB; its length is a power of two. */
  palette?: number[];
}

export const RED_GREEN_BLUE_WHITE = [0xff0000, 0x00ff00, 0x0000ff, 0xffffff];

/** Writes what other programs write and our own encoder never does: partial frames, interlacing, any disposal. */
export function buildGif({ width, height, frames, loopCount, palette = RED_GREEN_BLUE_WHITE }: GifSample) {
  const sink = new GifByteSink();
  const tableFlags = (colors: number[]) => 0x80 | (Math.log2(colors.length) - 1);
  const pushTable = (colors: number[]) => sink.pushBytes(colors.flatMap((color) => [color >> 16, color >> 8, color]));

  sink.pushAscii('GIF89a');
  sink.pushU16(width);
  sink.pushU16(height);
  sink.pushBytes([tableFlags(palette), 0, 0]);
  pushTable(palette);
  if (loopCount !== undefined) {
    sink.pushAscii('\x21\xff\x0bNETSCAPE2.0\x03\x01');
    sink.pushBytes([loopCount, loopCount >> 8, 0]);
  }

  for (const frame of frames) {
    if (frame.control) {
      const { delayCs = 10, disposal = 0, transparentIndex } = frame.control;
      const flags = (disposal << 2) | (transparentIndex === undefined ? 0 : 1);
      sink.pushBytes([0x21, 0xf9, 4, flags, delayCs, delayCs >> 8, transparentIndex ?? 0, 0]);
    }
    const rect = frame.rect ?? [0, 0, width, height];
    sink.pushByte(0x2c);
    for (const value of rect) sink.pushU16(value);
    sink.pushByte((frame.palette ? tableFlags(frame.palette) : 0) | (frame.interlaced ? 0x40 : 0));
    pushTable(frame.palette ?? []);
    const { pixels } = frame;
    const indices =
      typeof pixels === 'number' ? new Uint8Array(rect[2] * rect[3]).fill(pixels) : Uint8Array.from(pixels);
    const minCodeSize = Math.max(2, Math.log2((frame.palette ?? palette).length));
    sink.pushByte(minCodeSize);
    sink.pushBytes(lzwEncode(indices, minCodeSize));
  }
  sink.pushByte(0x3b);
  return sink.toUint8Array();
}

/** The same numbers below `limit` for the same seed, and hard to compress. */
export function noise(length: number, limit: number, seed = 1): Uint8Array {
  let state = seed;
  return Uint8Array.from({ length }, () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return (state >>> 16) % limit;
  });
}
