/*
 * Checks the size and place rules of the floating window as tables of plain numbers, with no page
 * involved. Expected values sit on the limits where one rule takes over from another.
 */
import { expect, test } from 'vitest';
import {
  clampPipCorner,
  getPipSafeBounds,
  nextPipWidth,
  pipSizeLabel,
  readInitialPipWidth,
  resizedPipWidth,
  startInChat,
} from './floatingGeometry';

test.each([
  ['900', 1280, 640],
  ['900', 360, 344],
  ['20', 1280, 156],
  ['wide', 1280, 304],
  [null, 390, 220],
])('a stored width of %s in a window of %i px gives %i', (stored, viewport, width) => {
  expect(readInitialPipWidth(stored, viewport)).toBe(width);
});

// At 375 px the steps are 180, 260 and 351. A step must exceed the width by more than 8, so 255
// skips 260 and goes to 351.
test.each([
  [375, 180, 260, 'M'],
  [375, 255, 351, 'L'],
  [375, 351, 180, 'S'],
  [1280, 304, 340, 'M'],
  [1280, 640, 240, 'S'],
])('in a window of %i px the size button goes from %i to %i', (viewport, from, to, label) => {
  expect([nextPipWidth(from, viewport), pipSizeLabel(to, viewport)]).toEqual([to, label]);
});

test.each([
  ['above the tab bar', { x: 900, y: 900 }, 0, { x: 162, y: 612 }],
  ['below the status bar', { x: -50, y: -50 }, 0, { x: 8, y: 36 }],
  ['below a notch', { x: 20, y: 0 }, 47, { x: 20, y: 55 }],
])('a dragged window stops %s', (_, corner, notch, stopped) => {
  expect(clampPipCorner(corner, { width: 220, height: 160 }, getPipSafeBounds(390, 844, notch))).toEqual(stopped);
});

// Downwards, 45 px count as 80 in width, more than the 10 across, so 300 shrinks to 220.
test.each([
  ['to the left', { x: -40, y: 9 }, 800, 340],
  ['downwards', { x: -10, y: 45 }, 800, 220],
  ['beyond a low window', { x: -300, y: 0 }, 270, 384],
])('the grip is pulled %s', (_, moved, height, width) => {
  expect(resizedPipWidth(300, moved, getPipSafeBounds(1280, height, 0))).toBe(width);
});

// At 568 px the limit is 568 - 72 - 88 - 160 = 248, above the 308 below the header.
test.each([
  ['below the header', 844, 130, 138],
  ['clear of the newest message', 568, 300, 248],
  ['above the keyboard', 312, 150, 36],
])('in a chat a window starts %s', (_, height, header, top) => {
  expect(startInChat(header, 160, getPipSafeBounds(320, height, 0))).toBe(top);
});
