/*
 * Pins the colour distance to known values and checks which colours of a painted border make it
 * into the palette, identified by their red channel alone.
 */
import { expect, test } from 'vitest';
import { estimateBorderBgPalette, perceptualColorDist } from './palette';
import { CLEAR, grey, PAPER, paint, RED, type Rgba } from './testing/pictures';

test.each([
  [[0, 0, 0], [255, 255, 255], 208.82],
  [[255, 0, 0], [0, 0, 255], 368.24],
  [[255, 255, 255], [250, 250, 250], 4.09],
  [[9, 80, 7], [9, 80, 7], 0],
] as const)('the distance from %j to %j is %d', ([r1, g1, b1], [r2, g2, b2], distance) => {
  expect(perceptualColorDist(r1, g1, b1, r2, g2, b2)).toBeCloseTo(distance, 1);
});

test.each<[string, (x: number, y: number) => Rgba, number[]]>([
  ['a transparent border counts as white', () => CLEAR, [255]],
  ['close shades merge', (x) => grey(x < 20 ? 120 : 130), [125]],
  ['distinct colours stay apart, the commonest first', (x) => (x < 10 ? RED : PAPER), [255, 200]],
  ['a subject on the bottom edge is left out', (x, y) => (y > 20 && x >= 10 && x < 30 ? RED : PAPER), [255]],
  ['a rare colour is left out', (x, y) => (x < 2 && y < 2 ? RED : PAPER), [255]],
])('border palette: %s', (_, colorOf, reds) => {
  expect(estimateBorderBgPalette(paint(40, colorOf).pixels, 40, 40).map(({ r }) => r)).toEqual(reds);
});
