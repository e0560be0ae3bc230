/*
 * Cuts small drawn pictures and checks the alpha of single pixels. The shapes are chosen to lie
 * just on either side of a limit, so changing a constant of the removal is likely to show up here.
 */
import { expect, test } from 'vitest';
import { computeEdgeMagnitudeMap, removeBackgroundSmart } from './classicRemoval';
import { removeSmallForegroundIslands } from './islands';
import { CLEAR, grey, PAPER, paint, RED, type Rgba, within } from './testing/pictures';

function cut(colorOf: (x: number, y: number) => Rgba, tolerance?: number) {
  const picture = paint(60, colorOf);
  removeBackgroundSmart(picture.pixels, 60, 60, tolerance);
  return picture;
}

test('a figure on white stays, while the ground and a speck on it go', () => {
  // The speck is 3 by 3 pixels and no background by colour: it goes as a small island.
  const { alpha, color } = cut((x, y) => (within(x, y, 15, 44) || within(x, y, 5, 7) ? RED : PAPER));
  expect([alpha(0, 0), alpha(6, 6), alpha(14, 30), alpha(16, 30), alpha(30, 30)]).toEqual([0, 0, 0, 255, 255]);
  // The outermost column of the figure keeps its pure colour.
  expect(color(15, 30)).toEqual({ r: 200, g: 30, b: 30 });
});

test('the tolerance decides whether a pale figure is background', () => {
  const pale = (x: number, y: number) => (within(x, y, 10, 49) ? grey(220) : PAPER);
  expect([cut(pale, 10).alpha(30, 30), cut(pale, 34).alpha(30, 30)]).toEqual([255, 0]);
});

test('a grey is removed where it fades in like a shadow, and kept behind a step', () => {
  // The grey deepens by 4 per pixel from 255 to 200. Both pictures have the same grey of 200 in
  // the middle, and only the way there differs.
  const shadow = cut((x, y) => grey(Math.max(200, 255 - 4 * Math.max(0, Math.min(x, y, 59 - x, 59 - y) - 4))));
  const step = cut((x, y) => (within(x, y, 10, 49) ? grey(200) : PAPER));
  expect([shadow.alpha(30, 30), step.alpha(30, 30)]).toEqual([0, 255]);
});

test.each([
  ['a glint of 4 pixels stays', 2, 255],
  ['a gap goes', 6, 0],
  ['a large white part stays', 20, 255],
])('enclosed background: %s', (_, side, expected) => {
  // The holes have 4, 36 and 400 pixels. Pockets are removed from 6 pixels up to 8% of the
  // picture, which is 288 of 3600.
  const { alpha } = cut((x, y) => (within(x, y, 8, 51) && !within(x, y, 20, 19 + side) ? RED : PAPER));
  expect(alpha(21, 21)).toBe(expected);
});

// So small a picture has no inner pixels, and the edge map stays at 0.
test.each([1, 2])('a picture of %d pixels a side is cut too', (side) => {
  const { pixels, alpha } = paint(side, () => PAPER);
  removeBackgroundSmart(pixels, side, side);
  expect(alpha(side - 1, side - 1)).toBe(0);
});

test('the edge map marks a step, except on the outermost pixels', () => {
  const edges = computeEdgeMagnitudeMap(paint(5, (x) => grey(x < 3 ? 0 : 100)).pixels, 5, 5);
  // The first two rows: the outermost one is 0, and in the next the step of 100 gives 4 * 100 *
  // 0.32 = 128 on both sides of it.
  expect([...edges.subarray(0, 10)]).toEqual([0, 0, 0, 0, 0, 0, 0, 128, 128, 0]);
});

test.each([
  [17, 0],
  [18, 255],
])('beside a figure of 10,000 pixels, an island %d pixels a side gets alpha %d', (side, expected) => {
  // The islands have 289 and 324 pixels, so the limit for this picture lies between.
  const { pixels, alpha } = paint(512, (x, y) => (within(x, y, 200, 299) || within(x, y, 0, side - 1) ? RED : CLEAR));
  removeSmallForegroundIslands(pixels, 512, 512);
  expect([alpha(0, 0), alpha(250, 250)]).toEqual([expected, 255]);
});
