/*
 * Checks the arithmetic of `pinchView` on a stage of 400 by 600: the fixed point between the
 * fingers, then the limits.
 */
import { expect, it } from 'vitest';
import { pinchView, type TwoFingers, WHOLE_VIEW } from './view';

const stage = { width: 400, height: 600 };
const fingers = (x: number, y: number, apart: number): TwoFingers => [
  { x: x - apart / 2, y },
  { x: x + apart / 2, y },
];

it('keeps between the fingers what was between them', () => {
  // The distance doubles, so x is 50 - 50 * 2 = -50.
  const near = pinchView(WHOLE_VIEW, fingers(50, -100, 60), fingers(50, -100, 120), stage);
  expect(near).toEqual({ scale: 2, x: -50, y: 100 });
  const moved = pinchView(near, fingers(0, 0, 90), fingers(30, -40, 90), stage);
  expect(moved).toEqual({ scale: 2, x: -20, y: 60 });
});

it('never loses the picture', () => {
  expect(pinchView(WHOLE_VIEW, fingers(0, 0, 100), fingers(150, 90, 10), stage)).toEqual(WHOLE_VIEW);
  // Ninefold and more is cut to 4, and the shift to 3 * 400 / 2 = 600.
  const far = pinchView(WHOLE_VIEW, fingers(0, 0, 10), fingers(900, 0, 900), stage);
  expect(far).toEqual({ scale: 4, x: 600, y: 0 });
});
