/*
 * Checks the limits for trimming, transparency and visible figures on pictures of 100 × 100, where
 * a row is one percent.
 */
import { expect, test } from 'vitest';
import { CLEAR, grey, paint, RED, within } from './testing/pictures';
import { findTrimBounds, hasTransparentPixel, isAlreadyCutOut, showsFigure } from './transparency';

test.each([
  [50, 10, { left: 42, top: 42, width: 17, height: 17 }],
  [2, 255, { left: 0, top: 0, width: 11, height: 11 }],
  [99, 255, { left: 91, top: 91, width: 9, height: 9 }],
  [50, 9, null],
])('trimming around one pixel at %d with alpha %d', (at, alpha, bounds) => {
  const { pixels } = paint(100, (x, y) => (x === at && y === at ? grey(0, alpha) : CLEAR));
  expect(findTrimBounds(pixels, 100, 100)).toEqual(bounds);
});

test.each([
  [0, false, false],
  [4, true, false],
  [5, true, true],
])('%d see-through rows in a hundred: transparent %s, cut out %s', (rows, transparent, cutOut) => {
  // 244 is the highest alpha that still counts as see-through.
  const { pixels } = paint(100, (_, y) => (y < rows ? grey(0, 244) : RED));
  expect([hasTransparentPixel(pixels), isAlreadyCutOut(pixels)]).toEqual([transparent, cutOut]);
});

test.each<[string, boolean, (x: number, y: number) => boolean]>([
  ['a thin cross', true, (x, y) => x === y || x + y === 99],
  ['a thin mouth and two eyes', true, (x, y) => (y === 80 ? x > 19 && x < 80 : y < 20 && x % 40 === 30)],
  ['a line of small letters', true, (x, y) => x % 10 < 2 && y > 39 && y < 50],
  ['specks here and there', false, (x, y) => x % 10 === 0 && y % 10 === 0],
  ['a spot with a speck far from it', false, (x, y) => within(x, y, 10, 19) || x + y === 198],
])('%s: a figure is %s', (_, isFigure, isKept) => {
  const { pixels } = paint(100, (x, y) => (isKept(x, y) ? RED : CLEAR));
  expect(showsFigure({ data: pixels, width: 100, height: 100 } as ImageData)).toBe(isFigure);
});
