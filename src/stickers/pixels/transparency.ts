import { alphaAt, type Pixels, SOLID_ALPHA } from './grid';
import { findIslands } from './islands';

/** The transparent margin that trimming leaves around a figure, in pixels. */
export const TRIM_PADDING = 8;

const OPAQUE_ALPHA = 245;
const VISIBLE_ALPHA = 10;

export interface Bounds {
  left: number;
  top: number;
  width: number;
  height: number;
}

function countBelow(pixels: Pixels, alpha: number): number {
  let count = 0;
  for (let index = 0; index < pixels.length / 4; index++) if (alphaAt(pixels, index) < alpha) count++;
  return count;
}

/** The share of the picture that a cut has kept, 0 to 1. */
export function keptShare(pixels: Pixels): number {
  const area = pixels.length / 4;
  return (area - countBelow(pixels, SOLID_ALPHA)) / area;
}

/** More transparency than rounded corners would give: somebody has cut this picture out before. */
export const isAlreadyCutOut = (pixels: Pixels) => countBelow(pixels, OPAQUE_ALPHA) / (pixels.length / 4) > 0.04;

export const hasTransparentPixel = (pixels: Pixels) => countBelow(pixels, OPAQUE_ALPHA) > 0;

/** The visible content with its margin, as far as the picture goes; null if nothing is visible. */
export function findTrimBounds(pixels: Pixels, width: number, height: number): Bounds | null {
  let [minX, minY, maxX, maxY] = [width, height, -1, -1];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (alphaAt(pixels, y * width + x) < VISIBLE_ALPHA) continue;
      minX = Math.min(minX, x);
      maxX = Math.max(maxX, x);
      minY = Math.min(minY, y);
      maxY = y;
    }
  }
  if (maxX < 0) return null;

  const left = Math.max(0, minX - TRIM_PADDING);
  const top = Math.max(0, minY - TRIM_PADDING);
  const right = Math.min(width, maxX + 1 + TRIM_PADDING);
  const bottom = Math.min(height, maxY + 1 + TRIM_PADDING);
  return { left, top, width: right - left, height: bottom - top };
}

/**
 * Specks here and there, as a cut may leave of a busy picture, make a sticker that looks empty. A thin drawing fills no
 * more of it, but one of its lines runs through half of the sticker.
 */
export function showsFigure({ data, width, height }: ImageData): boolean {
  const bounds = findTrimBounds(data, width, height);
  if (!bounds) return false;
  if (keptShare(data) * width * height > 0.05 * bounds.width * bounds.height) return true;
  const half = Math.max(bounds.width, bounds.height) / 2;
  return findIslands(data, width, height).some((island) => lengthOf(island, width) >= half);
}

/** The longer side of the box around these pixels. */
function lengthOf(island: Int32Array, width: number): number {
  let [minX, minY, maxX, maxY] = [Infinity, Infinity, 0, 0];
  for (const index of island) {
    const x = index % width;
    const y = (index - x) / width;
    minX = Math.min(minX, x);
    maxX = Math.max(maxX, x);
    minY = Math.min(minY, y);
    maxY = Math.max(maxY, y);
  }
  return Math.max(maxX - minX, maxY - minY) + 1;
}
