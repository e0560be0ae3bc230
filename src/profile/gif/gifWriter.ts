import { clamp } from '../../core/tools/clamp';
import { BLOCK, DISPOSAL, EXTENSION, HAS_COLOR_TABLE, LOOP_EXTENSION, NO_TRANSPARENCY } from './format';
import { GifByteSink } from './GifByteSink';
import { lzwEncode } from './lzw';
import { quantizeRgbaToPalette } from './quantize';

/** Writes a GIF in which every frame is a whole picture with a palette of its own. */
export interface GifWriter {
  addFrame(rgba: Uint8Array | Uint8ClampedArray, delayCs: number): void;
  /** Of the file, if it were finished now. */
  readonly size: number;
  finish(): Uint8Array<ArrayBuffer>;
}

/** Eight bits a channel, no global palette. */
const SCREEN_FLAGS = 0x70;
const KEPT_OPAQUE = DISPOSAL.keep << 2;
const CLEARED_OPAQUE = DISPOSAL.clear << 2;
const CLEARED_TRANSPARENT = CLEARED_OPAQUE | 1;

export function createGifWriter(width: number, height: number, loopCount: number): GifWriter {
  const sink = new GifByteSink(32768);
  /** Where the flags of the previous frame lie, if that frame stays on the screen. */
  let keptFlagsAt: number | null = null;

  sink.pushAscii('GIF89a');
  sink.pushU16(width);
  sink.pushU16(height);
  sink.pushBytes([SCREEN_FLAGS, 0, 0]);
  sink.pushBytes([BLOCK.extension, EXTENSION.application, LOOP_EXTENSION.length]);
  sink.pushAscii(LOOP_EXTENSION);
  sink.pushBytes([3, 1]);
  sink.pushU16(loopCount);
  sink.pushByte(0);

  function writeGraphicControl(delayCs: number, transparentIndex: number): void {
    const isOpaque = transparentIndex === NO_TRANSPARENCY;
    // Left on the screen, the previous frame would show through the holes of this one.
    if (!isOpaque && keptFlagsAt !== null) sink.replaceByte(keptFlagsAt, CLEARED_OPAQUE);
    sink.pushBytes([BLOCK.extension, EXTENSION.graphicControl, 4]);
    keptFlagsAt = isOpaque ? sink.size : null;
    sink.pushByte(isOpaque ? KEPT_OPAQUE : CLEARED_TRANSPARENT);
    sink.pushU16(clamp(delayCs, 0, 0xffff));
    sink.pushBytes([isOpaque ? 0 : transparentIndex, 0]);
  }

  return {
    addFrame(rgba, delayCs) {
      const { palette, colorBits, transparentIndex, indices } = quantizeRgbaToPalette(rgba, width, height);
      const minCodeSize = Math.max(2, colorBits);
      writeGraphicControl(delayCs, transparentIndex);
      sink.pushByte(BLOCK.image);
      for (const value of [0, 0, width, height]) sink.pushU16(value);
      sink.pushByte(HAS_COLOR_TABLE | (colorBits - 1));
      sink.pushBytes(palette);
      sink.pushByte(minCodeSize);
      sink.pushBytes(lzwEncode(indices, minCodeSize));
    },
    get size() {
      return sink.size + 1;
    },
    finish() {
      sink.pushByte(BLOCK.trailer);
      return sink.toUint8Array();
    },
  };
}
