/*
 * Walks short histories of one-byte pictures, where the byte tells which step is current.
 */
import { expect, test } from 'vitest';
import { canRedo, canUndo, pushHistory, redo, startHistory, undo } from './history';

const step = (value: number) => Uint8ClampedArray.of(value);

test('undo and redo walk the steps and stop at both ends', () => {
  const history = pushHistory(pushHistory(startHistory(step(0)), step(1)), step(2));
  // One undo more than there are steps: the third returns the history as it is.
  const first = undo(undo(undo(history)));
  expect([first.current[0], canUndo(first), canRedo(first)]).toEqual([0, false, true]);
  expect(redo(first).current[0]).toBe(1);
  expect(redo(redo(redo(first)))).toEqual(history);
});

test('a change after an undo drops what could have been redone', () => {
  const history = pushHistory(undo(pushHistory(startHistory(step(0)), step(1))), step(2));
  expect([canRedo(history), undo(history).current[0]]).toEqual([false, 0]);
});

test('keeps the last 25 steps, as copies', () => {
  const working = step(0);
  let history = startHistory(working);
  // `fill` overwrites the one shared array, so without the copy in `pushHistory` every entry would
  // end up as 30.
  for (let value = 1; value <= 30; value++) history = pushHistory(history, working.fill(value));
  while (canUndo(history)) history = undo(history);
  // 24 past steps and the current one remain of 0 to 30, which are 6 to 30.
  expect(history.current[0]).toBe(6);
});
