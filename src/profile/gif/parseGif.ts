import { detectImageFormatFromBytes } from '../../widgets/photo/imageFormat';
import { BLOCK, EXTENSION, HAS_COLOR_TABLE, IS_INTERLACED, LOOP_EXTENSION, NO_TRANSPARENCY } from './format';
import { type Allocate, lzwDecode } from './lzw';

export interface ParsedGif {
  width: number;
  height: number;
  /** 0 is endless. */
  loopCount: number;
  frames: GifFrame[];
}

export interface GifFrame extends GraphicControl {
  /** The rectangle is as the file names it and may reach beyond the screen. */
  left: number;
  top: number;
  width: number;
  height: number;
  /** Red, green and blue of each entry. */
  palette: Uint8Array;
  /**
   * Palette indices, rows from the top. They are valid until the next frame of this GIF is decoded:
   * however long it is, a GIF holds only its bytes and one frame.
   */
  decodePixels(): Uint8Array;
}

interface GraphicControl {
  /** In hundredths of a second. */
  delayCs: number;
  disposal: number;
  transparentIndex: number;
}

/** What the frames of one GIF share. */
interface Source {
  bytes: Uint8Array;
  globalPalette: Uint8Array;
  streamBuffer: Allocate;
  pixelBuffer: Allocate;
}

/** Sizes in a GIF are claims: sixty bytes can name a picture of gigabytes. */
export interface GifBudget {
  /** For the screen, and for each frame. */
  screenPixels: number;
  /** For all frames together. A small frame counts as a whole screen, which is what showing it costs. */
  totalPixels: number;
  frames: number;
}

/** For one file that the user picked: a thousand frames of full HD. */
export const PICKED_GIF_BUDGET: GifBudget = { screenPixels: 4096 * 2160, totalPixels: 2 ** 31, frames: 5000 };

export const MIN_GIF_BYTES = 14;
const SCREEN_END = 13;
const DEFAULT_CONTROL: GraphicControl = { delayCs: 10, disposal: 0, transparentIndex: NO_TRANSPARENCY };
const LOOP_EXTENSIONS = [LOOP_EXTENSION, 'ANIMEXTS1.0'];
const BLACK_PALETTE = new Uint8Array(6);
const INTERLACE_PASSES = [
  { first: 0, step: 8 },
  { first: 4, step: 8 },
  { first: 2, step: 4 },
  { first: 1, step: 2 },
];

/**
 * Null for what is no GIF, or exceeds the budget. Damage ends the reading and keeps the frames before it.
 * Only the structure is read here, which is quick; the frames keep referring to `bytes`.
 */
export function parseGif(bytes: Uint8Array, budget = PICKED_GIF_BUDGET): ParsedGif | null {
  if (bytes.length < MIN_GIF_BYTES || !detectImageFormatFromBytes(bytes)?.isGif) return null;
  const gif: ParsedGif = { width: u16(bytes, 6), height: u16(bytes, 8), loopCount: 0, frames: [] };
  const screenPixels = gif.width * gif.height;
  let position = SCREEN_END + colorTableBytes(u8(bytes, 10));
  if (screenPixels === 0 || screenPixels > budget.screenPixels || position > bytes.length) return null;

  const globalPalette = position > SCREEN_END ? bytes.subarray(SCREEN_END, position) : BLACK_PALETTE;
  const source: Source = { bytes, globalPalette, streamBuffer: reusedBuffer(), pixelBuffer: reusedBuffer() };
  let control = DEFAULT_CONTROL;
  let totalPixels = 0;

  while (position < bytes.length) {
    const block = bytes[position++];
    if (block === BLOCK.extension) {
      const label = bytes[position++];
      if (label === EXTENSION.graphicControl) control = readGraphicControl(bytes, position) ?? control;
      if (label === EXTENSION.application) gif.loopCount = readLoopCount(bytes, position) ?? gif.loopCount;
      position = skipSubBlocks(bytes, position);
    } else if (block === BLOCK.image) {
      const image = readImage(source, position, control);
      if (!image) break;
      const cost = Math.max(screenPixels, image.frame.width * image.frame.height);
      totalPixels += cost;
      gif.frames.push(image.frame);
      if (cost > budget.screenPixels || totalPixels > budget.totalPixels || gif.frames.length > budget.frames)
        return null;
      control = DEFAULT_CONTROL;
      position = image.end;
    } else if (block !== 0) {
      // The trailer, or damage. Stray zeros between blocks are common and harmless.
      break;
    }
  }
  return gif;
}

/** Browsers show a frame that asks for no time, or next to none, for a tenth of a second. */
export function clampGifDelayCsToMs(delayCs: number): number {
  return delayCs <= 1 ? 100 : delayCs * 10;
}

function readGraphicControl(bytes: Uint8Array, start: number): GraphicControl | null {
  if (u8(bytes, start) < 4 || start + 5 > bytes.length) return null;
  const flags = u8(bytes, start + 1);
  return {
    delayCs: u16(bytes, start + 2),
    disposal: (flags >> 2) & 7,
    transparentIndex: flags & 1 ? u8(bytes, start + 4) : NO_TRANSPARENCY,
  };
}

function readLoopCount(bytes: Uint8Array, start: number): number | null {
  const nameEnd = start + 1 + u8(bytes, start);
  if (!LOOP_EXTENSIONS.includes(String.fromCharCode(...bytes.subarray(start + 1, nameEnd)))) return null;
  let loopCount: number | null = null;
  for (let at = nameEnd; u8(bytes, at) > 0; at += 1 + u8(bytes, at)) {
    if (u8(bytes, at) >= 3 && bytes[at + 1] === 1 && at + 4 <= bytes.length) loopCount = u16(bytes, at + 2);
  }
  return loopCount;
}

function readImage(
  { bytes, globalPalette, streamBuffer, pixelBuffer }: Source,
  start: number,
  control: GraphicControl,
) {
  const flags = u8(bytes, start + 8);
  const paletteStart = start + 9;
  const paletteEnd = paletteStart + colorTableBytes(flags);
  if (paletteEnd >= bytes.length) return null;

  const width = u16(bytes, start + 4);
  const height = u16(bytes, start + 6);
  const end = skipSubBlocks(bytes, paletteEnd + 1);
  const frame: GifFrame = {
    ...control,
    left: u16(bytes, start),
    top: u16(bytes, start + 2),
    width,
    height,
    palette: paletteEnd > paletteStart ? bytes.subarray(paletteStart, paletteEnd) : globalPalette,
    decodePixels() {
      const stream = joinSubBlocks(bytes.subarray(paletteEnd + 1, end), streamBuffer);
      const stored = lzwDecode(u8(bytes, paletteEnd), stream, width * height, pixelBuffer);
      return flags & IS_INTERLACED ? deinterlacePixels(stored, width, height) : stored;
    },
  };
  return { frame, end };
}

function deinterlacePixels(stored: Uint8Array, width: number, height: number): Uint8Array {
  const pixels = new Uint8Array(stored.length);
  let from = 0;
  for (const { first, step } of INTERLACE_PASSES) {
    for (let row = first; row < height; row += step, from += width) {
      pixels.set(stored.subarray(from, from + width), row * width);
    }
  }
  return pixels;
}

/** The position after the terminator. */
function skipSubBlocks(bytes: Uint8Array, start: number): number {
  let at = start;
  while (u8(bytes, at) > 0) at += 1 + u8(bytes, at);
  return at + 1;
}

function joinSubBlocks(blocks: Uint8Array, allocate: Allocate): Uint8Array {
  const joined = allocate(blocks.length);
  let length = 0;
  for (let at = 0; u8(blocks, at) > 0; at += 1 + u8(blocks, at)) {
    const block = blocks.subarray(at + 1, at + 1 + u8(blocks, at));
    joined.set(block, length);
    length += block.length;
  }
  return joined.subarray(0, length);
}

/** Fresh memory for every frame would cost about as much as decoding it. */
function reusedBuffer(): Allocate {
  let buffer = new Uint8Array(0);
  return (length) => {
    if (buffer.length < length) buffer = new Uint8Array(length);
    return buffer;
  };
}

function colorTableBytes(flags: number): number {
  return flags & HAS_COLOR_TABLE ? 3 << ((flags & 7) + 1) : 0;
}

/** Zero beyond the end, which also terminates the sub-blocks of a file that was cut off. */
function u8(bytes: Uint8Array, at: number): number {
  return bytes[at] ?? 0;
}

function u16(bytes: Uint8Array, at: number): number {
  return u8(bytes, at) | (u8(bytes, at + 1) << 8);
}
