/*
 * Paints small squares, refines them and reads single pixels back. The refinement works in place
 * and `alpha` and `color` read the same buffer, so they show its result.
 */
import { expect, test } from 'vitest';
import { refineAndDecontaminateAlpha } from './edgeRefinement';
import { WHITE } from './palette';
import { CLEAR, PAPER, paint, RED, type Rgba, within } from './testing/pictures';

/** A red square from 12 to 27 with a fringe around it. */
const fringed = (fringe: Rgba, width: number) =>
  paint(40, (x, y) => {
    if (within(x, y, 12, 27)) return RED;
    return within(x, y, 12 - width, 27 + width) ? fringe : CLEAR;
  });

test.each([
  ['white, with a palette', PAPER, [WHITE]],
  ['white, without one', PAPER, null],
  ['blue, without one', [60, 120, 255, 255], null],
  ['half transparent', [255, 255, 255, 120], null],
] as const)('a halo goes and the figure stays: %s', (_, fringe, palette) => {
  const { pixels, alpha } = fringed(fringe, 2);
  refineAndDecontaminateAlpha(pixels, 40, 40, palette, 1);
  expect([alpha(10, 20), alpha(11, 20), alpha(10, 10), alpha(13, 20)]).toEqual([0, 0, 0, 255]);
  // Column 12 now borders on an empty pixel, so the smoothing takes 18 % off: 255 × 0.82 = 209.
  expect(alpha(12, 20)).toBeGreaterThan(200);
});

test('a pixel that is half background becomes half transparent, in the colour of the figure', () => {
  const { pixels, alpha, color } = fringed([228, 143, 143, 255], 1);
  refineAndDecontaminateAlpha(pixels, 40, 40, [WHITE], 1);
  // The fringe lies at 0.498 on the way from white to red, which gives an alpha of 127. Its green
  // becomes 143 − 0.502 × 225 = 30.
  expect(Math.abs(alpha(11, 20) - 128)).toBeLessThan(4);
  expect(Math.abs(color(11, 20).g - 30)).toBeLessThan(4);
});

test.each([4, 5, 8])('a drawn white outline of %d pixels stays whole', (width) => {
  const { pixels, alpha } = fringed(PAPER, width);
  refineAndDecontaminateAlpha(pixels, 40, 40, null, 1);
  // Starts one pixel inside the outline, because smoothing lowers the outermost to 209. At width 4
  // that one is in column 8 and looks only as far as column 11, so it finds no red.
  for (let x = 13 - width; x < 20; x++) expect(alpha(x, 20)).toBe(255);
});

test('a line that crosses a white outline does not unravel it', () => {
  const { pixels, alpha } = paint(60, (x, y) => (within(x, y, 5, 54) ? (x === 10 ? RED : PAPER) : CLEAR));
  refineAndDecontaminateAlpha(pixels, 60, 60, null, 1);
  // Had cleaned pixels served as samples, the red of column 10 would have crept along the row to
  // here.
  expect(alpha(30, 5)).toBeGreaterThan(200);
});

test('a dark contour is no halo', () => {
  const { pixels, alpha } = fringed([20, 20, 20, 255], 2);
  // The contour's luma of 20 is under 90, so it isn't guessed as a halo colour.
  refineAndDecontaminateAlpha(pixels, 40, 40, null, 1);
  expect(alpha(10, 20)).toBeGreaterThan(200);
  expect(alpha(11, 20)).toBe(255);
});

test('a weaker refinement changes less', () => {
  const { pixels, alpha } = fringed(PAPER, 1);
  refineAndDecontaminateAlpha(pixels, 40, 40, null, 0.4);
  // 255 − 0.4 × 255; smoothing skips pixels that aren't opaque.
  expect(alpha(11, 20)).toBe(153);
});

test('repeating it does not wear a clean figure down', () => {
  const { pixels } = fringed(RED, 0);
  refineAndDecontaminateAlpha(pixels, 40, 40, null, 1);
  const once = pixels.slice();
  refineAndDecontaminateAlpha(pixels, 40, 40, null, 1);
  expect(pixels).toEqual(once);
});
