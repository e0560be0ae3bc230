/*
 * Checks the brush on pictures of 40 by 40 pixels, by reading the alpha at chosen distances from
 * the stroke.
 */
import { expect, test } from 'vitest';
import { applyBrushSegment } from './brush';
import { CLEAR, grey, paint, RED } from './testing/pictures';

const source = paint(40, () => RED).pixels;

test.each([
  ['soft', true, [0, 0, 79, 255]],
  ['hard', false, [0, 0, 0, 255]],
])('a click of the %s eraser', (_, soft, alphas) => {
  // A click puts two stamps on one spot. At 8 px from the centre the soft eraser keeps 5/9 of the
  // alpha each time: 255, 142, 79.
  const { pixels, alpha } = paint(40, () => RED);
  applyBrushSegment(pixels, source, 40, 40, 20, 20, 20, 20, { mode: 'erase', radius: 10, soft });
  expect([20, 25, 28, 31].map((x) => alpha(x, 20))).toEqual(alphas);
});

test('a fast stroke leaves no gaps, and does not wrap around the edge', () => {
  const { pixels, alpha } = paint(40, () => RED);
  applyBrushSegment(pixels, source, 40, 40, 10, 5, 70, 5, { mode: 'erase', radius: 3 });
  for (let x = 10; x < 40; x++) expect(alpha(x, 5)).toBe(0);
  // A stroke running over the right edge by index alone would hit pixel 0 of row 6.
  expect([alpha(0, 6), alpha(20, 9)]).toEqual([255, 255]);
});

test('restoring brings back colour and alpha, and never lowers the alpha', () => {
  const { pixels, alpha, color } = paint(40, (x) => (x < 20 ? CLEAR : RED));
  const faint = paint(40, () => grey(90, 200)).pixels;
  applyBrushSegment(pixels, faint, 40, 40, 20, 20, 20, 20, { mode: 'restore', radius: 10 });
  // These lie 2 px, 2 px and 11 px from the centre, the last outside the radius.
  expect([alpha(18, 20), alpha(22, 20), alpha(9, 20)]).toEqual([200, 255, 0]);
  expect(color(18, 20)).toEqual({ r: 90, g: 90, b: 90 });
});
