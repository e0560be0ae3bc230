/*
 * Feeds painted masks and a matching source to the post-processing, which rewrites the mask in
 * place.
 */
import { expect, test } from 'vitest';
import { isPlausibleCutout, postProcessAiCutout } from './modelCutout';
import { CLEAR, grey, PAPER, paint, RED, within } from './testing/pictures';

const source = paint(60, (x, y) => (within(x, y, 15, 44) ? RED : PAPER)).pixels;

// Both limits, 0.5 % and 98 %, are themselves implausible.
test.each([
  [50, false],
  [51, true],
  [9799, true],
  [9800, false],
])('a cut that keeps %d of 10,000 pixels is plausible: %s', (kept, plausible) => {
  expect(isPlausibleCutout(paint(100, (x, y) => (y * 100 + x < kept ? RED : CLEAR)).pixels)).toBe(plausible);
});

test('haze goes, the subject becomes opaque in its own colours, and the margin of ground around it fades', () => {
  // An alpha of 27 falls below the ramp's start at 28 and becomes 0; 230 lies past its end at 228
  // and becomes 255.
  const { pixels, alpha, color } = paint(60, (x, y) => grey(0, within(x, y, 14, 45) ? 230 : 27));
  postProcessAiCutout(pixels, source, 60, 60);
  expect([alpha(2, 2), alpha(30, 30), color(30, 30).r]).toEqual([0, 255, 200]);
  // Column 14 is white in the source, so refining at 0.85 leaves 255 × 0.15 = 38.
  expect(alpha(14, 30)).toBeLessThan(45);
});

test('ground that the model kept up to the top edge is removed the classic way', () => {
  const { pixels, alpha } = paint(60, (_, y) => grey(0, y < 45 ? 255 : 0));
  postProcessAiCutout(pixels, source, 60, 60);
  expect([alpha(30, 5), alpha(30, 30)]).toEqual([0, 255]);
});

test('a close-up that fills the border is not mistaken for ground', () => {
  const face = paint(60, (x, y) => (within(x, y, 25, 34) ? RED : grey(140))).pixels;
  const { pixels, alpha } = paint(60, (x) => grey(0, x < 50 ? 255 : 0));
  // Without the grey only the 100 red pixels would remain, less than a quarter of the 3000 kept,
  // so the leftover removal is given up.
  postProcessAiCutout(pixels, face, 60, 60);
  expect([alpha(10, 10), alpha(30, 30), alpha(55, 30)]).toEqual([255, 255, 0]);
});
