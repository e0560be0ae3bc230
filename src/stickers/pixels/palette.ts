/*
 * Measures how different two colours look and finds the dominant colours of a set of pixels.
 * Samples, for instance from the picture's border, are sorted into coarse buckets; these are
 * visited from the commonest down and either merged into a similar palette entry or added as a new
 * one. The same distance decides on merging here and on closeness to a palette for callers.
 */
import { clamp } from '../../core/tools/clamp';
import { alphaAt, colorAt, meanColor, type Pixels, type Rgb, roundColor } from './grid';

export interface BgPaletteEntry extends Rgb {
  /** How many pixels were merged into this colour. */
  count: number;
}

export const WHITE: Rgb = { r: 255, g: 255, b: 255 };

const MAX_ENTRIES = 4;
/**
 * In units of `colorDistance`, where greys count about 0.82 per level: greys up to 29 levels apart
 * merge.
 */
const MERGE_DISTANCE = 24;
const MIN_ENTRY_SHARE = 0.04;

/**
 * Linear, so the luma of a difference is the difference of the lumas, and may be negative.
 */
export const luma = (r: number, g: number, b: number) => 0.299 * r + 0.587 * g + 0.114 * b;

/** A change of hue weighs more than a change of brightness, so a shadow stays close to the ground it falls on. */
export function perceptualColorDist(r1: number, g1: number, b1: number, r2: number, g2: number, b2: number): number {
  const rMean = (r1 + r2) / 2;
  const dr = r1 - r2;
  const dg = g1 - g2;
  const db = b1 - b2;
  const dy = luma(dr, dg, db);
  const weighted = 0.34 * Math.sqrt((2 + rMean / 256) * dr * dr + 4 * dg * dg + (2 + (255 - rMean) / 256) * db * db);
  // Zero between two greys, whose channels all differ by the same amount as their luma.
  const chroma = Math.sqrt((db - dy) * (db - dy) + (dr - dy) * (dr - dy));
  // Black to white: 0.45 × 260 + 0 + 0.36 × 255 = 208.8.
  return 0.45 * weighted + 0.72 * chroma + 0.36 * Math.abs(dy);
}

export function colorDistance(one: Rgb, other: Rgb): number {
  return perceptualColorDist(one.r, one.g, one.b, other.r, other.g, other.b);
}

export function minPaletteDist(r: number, g: number, b: number, palette: readonly Rgb[]): number {
  // Stays this large for an empty palette, so that no colour counts as close to it.
  let nearest = 1e9;
  for (const entry of palette) nearest = Math.min(nearest, perceptualColorDist(r, g, b, entry.r, entry.g, entry.b));
  return nearest;
}

export function paletteDistanceAt(pixels: Pixels, index: number, palette: readonly Rgb[]): number {
  const { r, g, b } = colorAt(pixels, index);
  return minPaletteDist(r, g, b, palette);
}

/** The background's colours, judged by the picture's border. */
export function estimateBorderBgPalette(pixels: Pixels, width: number, height: number): BgPaletteEntry[] {
  // 1.5 % of the shorter side, within limits: 2 pixels for a side of 40, 3 for 200, 4 for 1000.
  const band = clamp(Math.round(Math.min(width, height) * 0.015), 2, 4);
  const samples: number[] = [];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // A subject often stands on the middle of the bottom edge.
      const isBottomCorner = y >= height - band && (x < width * 0.25 || x >= width * 0.75);
      const isBorder = y < band || x < band || x >= width - band || isBottomCorner;
      if (isBorder && alphaAt(pixels, y * width + x) >= 128) samples.push(y * width + x);
    }
  }
  return samples.length > 0 ? dominantColors(pixels, samples) : [{ ...WHITE, count: 1 }];
}

/** Up to four colours that most of these pixels have; at least one, unless there are no pixels. */
export function dominantColors(pixels: Pixels, samples: readonly number[]): BgPaletteEntry[] {
  const buckets = bucketsByCount(pixels, samples);
  const palette: BgPaletteEntry[] = [];
  for (const bucket of buckets) {
    const similar = palette.find((entry) => colorDistance(entry, bucket) <= MERGE_DISTANCE);
    // Changes the entry in place, so it keeps its position while its colour shifts. Even a bucket
    // too rare for an entry of its own counts here.
    if (similar) Object.assign(similar, merge(similar, bucket));
    else if (palette.length < MAX_ENTRIES && bucket.count >= samples.length * MIN_ENTRY_SHARE) palette.push(bucket);
  }
  // In a very mixed picture no bucket may reach the minimum share; then the commonest stands
  // alone.
  return palette.length > 0 ? palette : buckets.slice(0, 1);
}

function bucketsByCount(pixels: Pixels, samples: readonly number[]): BgPaletteEntry[] {
  const buckets = new Map<number, number[]>();
  for (const index of samples) {
    const { r, g, b } = colorAt(pixels, index);
    // The upper four bits of each channel: (200, 30, 30) gives 12, 1, 1 and the key 0xC11.
    const key = ((r >> 4) << 8) | ((g >> 4) << 4) | (b >> 4);
    const bucket = buckets.get(key);
    if (bucket) bucket.push(index);
    else buckets.set(key, [index]);
  }
  return [...buckets.values()]
    .map((bucket) => ({ ...roundColor(meanColor(pixels, bucket)), count: bucket.length }))
    .sort((one, other) => other.count - one.count);
}

function merge(one: BgPaletteEntry, other: BgPaletteEntry): BgPaletteEntry {
  const count = one.count + other.count;
  // Weighted by count: 10 pixels of 120 and 30 of 130 give 127.5, rounded to 128.
  const mean = (channel: keyof Rgb) => Math.round((one[channel] * one.count + other[channel] * other.count) / count);
  return { r: mean('r'), g: mean('g'), b: mean('b'), count };
}
