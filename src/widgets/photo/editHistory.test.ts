/*
 * Runs the edit history through commits, live changes, undo and redo, and reads the result mostly
 * as the brightness that would be shown. Live changes are written straight into the object, as a
 * gesture would leave them, and become a step only when settled.
 */
import { describe, expect, it } from 'vitest';
import {
  canRedo,
  canUndo,
  commit,
  type EditHistory,
  NEW_HISTORY,
  redo,
  settle,
  shownSnapshot,
  undo,
} from './editHistory';
import { DEFAULT_SNAPSHOT } from './snapshot';

const brightness = (value: number) => ({ ...DEFAULT_SNAPSHOT, brightness: value });
const shown = (history: EditHistory) => shownSnapshot(history).brightness;
const edited = (...values: number[]) =>
  values.reduce((history, value) => commit(history, brightness(value)), NEW_HISTORY);

describe('the history of a photo', () => {
  it('makes one step of a whole gesture', () => {
    let history = edited(60);
    for (const live of [70, 80, 90]) history = { ...history, live: brightness(live) };
    expect(shown(history)).toBe(90);
    history = settle(history);
    expect(shown(undo(history))).toBe(60);
    expect(shown(redo(undo(history)))).toBe(90);
  });

  it('makes no step of what changes nothing', () => {
    const history = edited(60);
    // The crop is a new object with equal values, so the comparison has to go by content, not by
    // reference.
    const back = settle({ ...history, live: { ...brightness(60), crop: { x: 0, y: 0, w: 1, h: 1 } } });
    expect(back.past).toHaveLength(1);
    expect(back.live).toBeNull();
  });

  it('takes back first what still goes on', () => {
    const history = { ...edited(60), live: brightness(70) };
    expect(shown(undo(history))).toBe(60);
  });

  it('forgets the steps after the current one with a new edit', () => {
    // Two undos lead from 80 back to 60; the commit then drops 70 and 80, so the undo after it
    // finds 60.
    const history = commit(undo(undo(edited(60, 70, 80))), brightness(90));
    expect(canRedo(history)).toBe(false);
    expect(shown(undo(history))).toBe(60);
  });

  it('goes back 25 steps at most', () => {
    // With the starting state these are 26 states. The oldest is dropped, so 101 is the furthest
    // one back, with 24 after it.
    let history = edited(...Array.from({ length: 25 }, (_, index) => 101 + index));
    while (canUndo(history)) history = undo(history);
    expect(history.future).toHaveLength(24);
    expect(shown(history)).toBe(101);
  });
});
