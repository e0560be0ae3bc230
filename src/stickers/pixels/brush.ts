/*
 * Erases or restores along a line by stamping circles onto the pixels in place. Each stamp works
 * at full strength in its core and fades out towards the radius. Overlapping stamps add up, so a
 * soft edge gets stronger where a stroke passes repeatedly.
 */
import { clamp } from '../../core/tools/clamp';
import { alphaAt, colorAt, lowerAlpha, type Pixels, setAlpha, setColor } from './grid';

export interface BrushOptions {
  mode: 'erase' | 'restore';
  /** In pixels of the picture. */
  radius: number;
  /** A soft edge, unless false. */
  soft?: boolean;
}

/** The eraser leaves nothing fainter than this behind. */
const FAINTEST_ALPHA = 6;

/** One piece of a stroke, as a row of overlapping round stamps. "restore" brings back the `source`. */
export function applyBrushSegment(
  pixels: Pixels,
  source: Pixels,
  width: number,
  height: number,
  x0: number,
  y0: number,
  x1: number,
  y1: number,
  options: BrushOptions,
): void {
  const radius = Math.max(1.5, options.radius);
  // A soft brush of radius 10 has a core of 5.5 and a falloff of 4.5, so at distance 8 the
  // strength is 1 - 2.5 / 4.5, about 0.44.
  const core = radius * (options.soft === false ? 0.92 : 0.55);
  // The lower limit keeps the division in `stamp` away from tiny numbers.
  const falloff = Math.max(0.5, radius - core);

  function erase(index: number, strength: number): void {
    const changed = lowerAlpha(pixels, index, alphaAt(pixels, index) * (1 - strength));
    if (changed && alphaAt(pixels, index) < FAINTEST_ALPHA) setAlpha(pixels, index, 0);
  }

  function restore(index: number, strength: number): void {
    const alpha = alphaAt(pixels, index);
    setColor(pixels, index, colorAt(source, index));
    // The strength scales only the alpha, while the colour is replaced outright. Where the source
    // is fainter, the alpha stays.
    setAlpha(pixels, index, alpha + Math.max(0, alphaAt(source, index) - alpha) * strength);
  }

  const paint = options.mode === 'erase' ? erase : restore;

  function stamp(centreX: number, centreY: number): void {
    // Clipped to the picture, as an x beyond the edge would land in the next row.
    const right = Math.min(width - 1, centreX + radius);
    const bottom = Math.min(height - 1, centreY + radius);
    for (let y = Math.max(0, Math.floor(centreY - radius)); y <= bottom; y++) {
      for (let x = Math.max(0, Math.floor(centreX - radius)); x <= right; x++) {
        const distance = Math.sqrt((x - centreX) ** 2 + (y - centreY) ** 2);
        if (distance <= radius) paint(y * width + x, clamp(1 - (distance - core) / falloff, 0, 1));
      }
    }
  }

  // Stamps lie at most 0.28 of the radius apart, or 1 px for small brushes. For radius 10, a
  // stroke of 30 px takes 11 steps and so 12 stamps.
  const steps = Math.max(1, Math.ceil(Math.hypot(x1 - x0, y1 - y0) / Math.max(1, radius * 0.28)));
  for (let step = 0; step <= steps; step++) stamp(x0 + ((x1 - x0) * step) / steps, y0 + ((y1 - y0) * step) / steps);
}
