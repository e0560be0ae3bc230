/*
 * Pins down the zoom steps, the swipe thresholds and the counting of wheel steps, all as plain
 * functions without a page. The wheel tests feed each result into the next call, because a turn is
 * judged by what came before it.
 */
import { describe, expect, it } from 'vitest';
import { MAX_ZOOM, swipeOffset, swipeStep, turnWheel, WHOLE_PICTURE, zoomIn, zoomOut } from './zoom';

it('zooms in half steps from 100% to 400%, and the whole picture is in the middle again', () => {
  const steps = [WHOLE_PICTURE];
  // Six steps lead from 1 to 4; the seventh shows that the zoom stays there.
  for (let step = 0; step < 7; step += 1) steps.push(zoomIn(steps.at(-1) ?? WHOLE_PICTURE));
  expect(steps.map(({ zoom }) => zoom)).toEqual([1, 1.5, 2, 2.5, 3, 3.5, MAX_ZOOM, MAX_ZOOM]);
  expect(zoomOut({ zoom: 2, pan: { x: 5, y: 6 } })).toEqual({ zoom: 1.5, pan: { x: 5, y: 6 } });
  expect(zoomOut({ zoom: 1.5, pan: { x: 5, y: 6 } })).toEqual(WHOLE_PICTURE);
});

// The slanted swipe is long enough, but 60 is less than 1.2 × 55 = 66.
it.each([
  ['left leads on', { x: -60, y: 0 }, 1],
  ['right leads back', { x: 60, y: 40 }, -1],
  ['too short', { x: -48, y: 0 }, 0],
  ['too slanted', { x: -60, y: 55 }, 0],
])('a swipe: %s', (_, offset, step) => {
  expect(swipeStep(offset)).toBe(step);
});

it('lets the picture follow only a finger that moves sideways', () => {
  expect(swipeOffset({ x: -100, y: 20 })).toBe(-45);
  expect(swipeOffset({ x: 8, y: 0 })).toBe(0);
  expect(swipeOffset({ x: 30, y: 40 })).toBe(0);
});

describe('the wheel', () => {
  const countSteps = (turns: [delta: number, time: number][]) => {
    // A time infinitely long ago makes the first turn begin anew, as after a pause.
    let turn = { time: Number.NEGATIVE_INFINITY, distance: 0 };
    let steps = 0;
    for (const [delta, time] of turns) {
      const { isStep, ...next } = turnWheel(turn, delta, time);
      turn = next;
      steps += Number(isStep);
    }
    return steps;
  };

  it('makes a step of each notch, however quickly they follow', () => {
    expect(
      countSteps([
        [-100, 0],
        [-100, 20],
        [-53, 40],
      ]),
    ).toBe(3);
  });
  it('makes few steps of the dozens of pieces a trackpad sends', () => {
    // The first piece is a step at once. Then 13 pieces of 4 make 52, past the 50 needed, so the
    // other 29 give two more steps.
    expect(countSteps(Array.from({ length: 30 }, (_, index) => [-4, index * 16]))).toBe(3);
  });
  // The second piece only adds up to -6. The third has the other sign, so it starts anew and is a
  // step at once.
  it('turns round at once', () => {
    expect(
      countSteps([
        [-6, 0],
        [-6, 16],
        [6, 32],
      ]),
    ).toBe(2);
  });
});
