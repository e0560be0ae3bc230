/*
 * Checks the history as a chain of values: `undo`, `redo` and `pushStep` return a history and
 * don't change the one given.
 */
import { expect, test } from 'vitest';
import { canRedo, canUndo, pushStep, redo, startHistory, undo } from './undoHistory';

test('undo and redo walk the steps and stop at both ends', () => {
  const history = pushStep(pushStep(startHistory(0), 1), 2);
  const first = undo(undo(undo(history)));
  expect([first.current, canUndo(first), canRedo(first)]).toEqual([0, false, true]);
  expect(redo(first).current).toBe(1);
  expect(redo(redo(redo(first)))).toEqual(history);
});

test('a change after an undo drops what could have been redone', () => {
  const history = pushStep(undo(pushStep(startHistory(0), 1)), 2);
  expect([canRedo(history), undo(history).current]).toEqual([false, 0]);
});

test('keeps the last 25 steps', () => {
  let history = startHistory(0);
  for (let value = 1; value <= 30; value++) history = pushStep(history, value);
  while (canUndo(history)) history = undo(history);
  // The 25 include the current step: after 30 pushes, 24 past ones remain before it, 6 to 29, so
  // undoing stops at 6.
  expect(history.current).toBe(6);
});
