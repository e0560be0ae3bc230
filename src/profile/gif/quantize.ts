import { NO_TRANSPARENCY } from './format';

export interface QuantizedPalette {
  /** Red, green and blue of exactly 2^colorBits entries; unused ones are black. */
  palette: Uint8Array;
  colorBits: number;
  transparentIndex: number;
  /** One for each pixel, row by row. */
  indices: Uint8Array;
}

type Rgba = Uint8Array | Uint8ClampedArray;

/** The opaque colours as 0xRRGGBB, and which of them stands for a colour of the picture. */
interface Colors {
  entries: number[];
  indexOf(color: number): number;
}

/** All pixels whose colours are the same at five bits a channel. */
interface Bin {
  id: number;
  count: number;
  red: number;
  green: number;
  blue: number;
}

interface Box {
  bins: Bin[];
  count: number;
  /** Where the channel with the widest spread lies in a bin's id. */
  shift: number;
  /** How much a split is worth; 0 when there is nothing to split. */
  score: number;
}

const TRANSPARENT = -1;
const MAX_ENTRIES = 256;
const BIN_COUNT = 1 << 15;
/** Red, green, blue: of equal spreads the earlier one is split. */
const CHANNEL_SHIFTS = [10, 5, 0];

/** Up to 255 colours are kept exactly, more are reduced by median cut. Alpha below one half is transparent. */
export function quantizeRgbaToPalette(rgba: Rgba, width: number, height: number): QuantizedPalette {
  const pixels = readColors(rgba, width * height);
  const hasTransparency = pixels.includes(TRANSPARENT);
  const { entries, indexOf } =
    exactColors(pixels) ?? medianCut(pixels, hasTransparency ? MAX_ENTRIES - 1 : MAX_ENTRIES);
  const transparentIndex = hasTransparency ? entries.length : NO_TRANSPARENCY;

  const entryCount = entries.length + (hasTransparency ? 1 : 0);
  const colorBits = entries.length === 0 ? 2 : Math.max(1, Math.ceil(Math.log2(entryCount)));
  const palette = new Uint8Array(3 << colorBits);
  for (const [index, color] of entries.entries()) palette.set([color >> 16, color >> 8, color], index * 3);

  const indices = new Uint8Array(pixels.length);
  for (let at = 0; at < pixels.length; at += 1) {
    const color = pixels[at] as number;
    indices[at] = color === TRANSPARENT ? transparentIndex : indexOf(color);
  }
  return { palette, colorBits, transparentIndex, indices };
}

function readColors(rgba: Rgba, pixelCount: number): Int32Array {
  const view = new DataView(rgba.buffer, rgba.byteOffset, rgba.byteLength);
  const pixels = new Int32Array(pixelCount);
  for (let at = 0; at < pixelCount; at += 1) {
    const pixel = view.getInt32(at * 4);
    pixels[at] = (pixel & 0xff) < 128 ? TRANSPARENT : pixel >>> 8;
  }
  return pixels;
}

/** Null as soon as the colours leave no entry for transparency. */
function exactColors(pixels: Int32Array): Colors | null {
  const indices = new Map<number, number>();
  for (const color of pixels) {
    if (color === TRANSPARENT || indices.has(color)) continue;
    indices.set(color, indices.size);
    if (indices.size === MAX_ENTRIES) return null;
  }
  return { entries: [...indices.keys()], indexOf: (color) => indices.get(color) as number };
}

function medianCut(pixels: Int32Array, limit: number): Colors {
  const boxes = [toBox(histogram(pixels))];
  while (boxes.length < limit) {
    const best = boxes.reduce((most, box) => (box.score > most.score ? box : most));
    if (best.score === 0) break;
    boxes.splice(boxes.indexOf(best), 1, ...split(best));
  }

  const boxOfBin = new Uint8Array(BIN_COUNT);
  for (const [index, { bins }] of boxes.entries()) {
    for (const { id } of bins) boxOfBin[id] = index;
  }
  return { entries: boxes.map(averageColor), indexOf: (color) => boxOfBin[binId(color)] as number };
}

function histogram(pixels: Int32Array): Bin[] {
  const byId = new Array<Bin | undefined>(BIN_COUNT);
  const bins: Bin[] = [];
  for (const color of pixels) {
    if (color === TRANSPARENT) continue;
    const id = binId(color);
    let bin = byId[id];
    if (!bin) {
      bin = { id, count: 0, red: 0, green: 0, blue: 0 };
      byId[id] = bin;
      bins.push(bin);
    }
    bin.count += 1;
    bin.red += color >> 16;
    bin.green += (color >> 8) & 0xff;
    bin.blue += color & 0xff;
  }
  return bins;
}

function toBox(bins: Bin[]): Box {
  const count = bins.reduce((sum, bin) => sum + bin.count, 0);
  const widest = CHANNEL_SHIFTS.map((shift) => ({ shift, spread: spreadOf(bins, shift) })).reduce((most, channel) =>
    channel.spread > most.spread ? channel : most,
  );
  return { bins, count, shift: widest.shift, score: widest.spread * Math.log2(count + 1) };
}

function spreadOf(bins: Bin[], shift: number): number {
  let [lowest, highest] = [31, 0];
  for (const bin of bins) {
    lowest = Math.min(lowest, levelOf(bin, shift));
    highest = Math.max(highest, levelOf(bin, shift));
  }
  return highest - lowest;
}

/** Into halves of about the same number of pixels, neither of them empty. */
function split({ bins, count, shift }: Box): Box[] {
  bins.sort((one, other) => levelOf(one, shift) - levelOf(other, shift));
  let cut = 0;
  for (let passed = 0; passed < count / 2 && cut < bins.length - 1; cut += 1) passed += (bins[cut] as Bin).count;
  return [toBox(bins.slice(0, cut)), toBox(bins.slice(cut))];
}

function averageColor({ bins, count }: Box): number {
  const average = (channel: 'red' | 'green' | 'blue') =>
    Math.round(bins.reduce((sum, bin) => sum + bin[channel], 0) / count);
  return (average('red') << 16) | (average('green') << 8) | average('blue');
}

function binId(color: number): number {
  return ((color >> 9) & 0x7c00) | ((color >> 6) & 0x3e0) | ((color >> 3) & 0x1f);
}

function levelOf({ id }: Bin, shift: number): number {
  return (id >> shift) & 31;
}
