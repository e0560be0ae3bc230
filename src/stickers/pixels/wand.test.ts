/*
 * Clicks the wand on painted pictures of 30 × 30 pixels. `open` keeps a copy from before the first
 * click, and successive clicks erase from one picture while measuring colours on that copy.
 */
import { expect, test } from 'vitest';
import { grey, PAPER, paint, RED, type Rgba, within } from './testing/pictures';
import { magicWandEraseAtPoint } from './wand';

function open(colorOf: (x: number, y: number) => Rgba) {
  const picture = paint(30, colorOf);
  const source = picture.pixels.slice();
  const click = (x: number, y: number, contiguous = true, tolerance = 30) =>
    magicWandEraseAtPoint(picture.pixels, source, 30, 30, x, y, { tolerance, contiguous });
  return { ...picture, click };
}

/**
 * The frame has 20 × 20 - 10 × 10 = 300 red pixels. Of the 600 paper ones, 500 lie outside it and
 * 100 are enclosed, hence the two counts below.
 */
const redFrame = (x: number, y: number) => (within(x, y, 5, 24) && !within(x, y, 10, 19) ? RED : PAPER);

test.each([
  ['the connected region', true, 500, 255],
  ['the colour everywhere', false, 600, 0],
])('erases %s', (_, contiguous, count, enclosed) => {
  const { click, alpha } = open(redFrame);
  expect(click(1.4, 1.4, contiguous)).toBe(count);
  expect([alpha(29, 29), alpha(7, 15), alpha(15, 15)]).toEqual([0, 255, enclosed]);
});

test('a click outside acts on the nearest pixel, and a second one changes nothing', () => {
  const { click, pixels } = open(redFrame);
  expect(click(-40, 99)).toBe(500);
  const before = pixels.slice();
  expect(click(0, 29)).toBe(0);
  expect(pixels).toEqual(before);
});

// Erased paper still has its colour in the copy, so the second flood can cross it to reach the
// grey.
test('a stronger click passes through what is erased already', () => {
  const { click, alpha } = open((x) => (x < 15 ? PAPER : grey(200)));
  click(2, 2, true, 10);
  expect(alpha(25, 2)).toBe(255);
  click(2, 2, true, 60);
  expect(alpha(25, 2)).toBe(0);
});

test('a click on a lone pixel, far from the mean around it, changes nothing', () => {
  expect(open((x, y) => (x === 9 && y === 9 ? grey(0) : PAPER)).click(9, 9)).toBe(0);
});
