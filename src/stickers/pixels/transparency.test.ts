import { expect, test } from 'vitest';
import { CLEAR, grey, paint, RED } from './testing/pictures';
import { findTrimBounds, hasTransparentPixel, isAlreadyCutOut } from './transparency';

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
  const { pixels } = paint(100, (_, y) => (y < rows ? grey(0, 244) : RED));
  expect([hasTransparentPixel(pixels), isAlreadyCutOut(pixels)]).toEqual([transparent, cutOut]);
});
