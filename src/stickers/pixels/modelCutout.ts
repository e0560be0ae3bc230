import { clamp } from '../../core/tools/clamp';
import { removeBackgroundSmart } from './classicRemoval';
import { refineAndDecontaminateAlpha } from './edgeRefinement';
import { alphaAt, colorAt, type Pixels, setAlpha, setColor } from './grid';
import { removeSmallForegroundIslands } from './islands';
import { estimateBorderBgPalette, paletteDistanceAt } from './palette';
import { keptShare } from './transparency';

/** A model that keeps next to nothing, or next to everything, has found no subject. */
export function isPlausibleCutout(cutout: Pixels): boolean {
  const kept = keptShare(cutout);
  return kept > 0.005 && kept < 0.98;
}

/** Turns the model's hazy mask into a clean edge, with the colours of the `source`. */
export function postProcessAiCutout(cutout: Pixels, source: Pixels, width: number, height: number): void {
  const palette = estimateBorderBgPalette(source, width, height);
  for (let index = 0; index < width * height; index++) {
    const t = clamp((alphaAt(cutout, index) - 28) / 200, 0, 1);
    setColor(cutout, index, colorAt(source, index));
    // What was transparent in the source has no colour to show, whatever the model sees there.
    setAlpha(cutout, index, Math.min(alphaAt(source, index), 255 * t * t * (3 - 2 * t)));
  }

  let backgroundInTopRow = 0;
  for (let x = 0; x < width; x++) {
    if (alphaAt(cutout, x) > 80 && paletteDistanceAt(source, x, palette) <= 22) backgroundInTopRow++;
  }
  if (backgroundInTopRow > width * 0.22 && removeLeftoverBackground(cutout, width, height)) return;

  removeSmallForegroundIslands(cutout, width, height);
  refineAndDecontaminateAlpha(cutout, width, height, palette, 0.85);
}

/**
 * In a close-up the subject itself fills the border, and the classic removal would leave only the eyes of a cat.
 * Then nothing is changed, and the answer is false.
 */
function removeLeftoverBackground(cutout: Pixels, width: number, height: number): boolean {
  const cleaned = cutout.slice();
  removeBackgroundSmart(cleaned, width, height, 24);
  if (keptShare(cleaned) < keptShare(cutout) * 0.25) return false;
  cutout.set(cleaned);
  return true;
}
