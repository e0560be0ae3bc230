/*
 * Checks on a fake clock when work runs and when requests merge.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PacedWork } from './pacedWork';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('runs at once, and what is asked for during the pause once after it', () => {
  const runs: string[] = [];
  const work = new PacedWork((key) => {
    runs.push(key);
    return key === 'free' ? 0 : 100;
  });
  for (const key of ['a', 'a', 'b', 'a', 'free', 'free']) work.run(key);
  expect(runs.splice(0)).toEqual(['a', 'b', 'free', 'free']);
  vi.advanceTimersByTime(100);
  expect(runs.splice(0)).toEqual(['a']);
  work.run('a');
  expect(runs).toEqual([]);
  // At 200 ms the request above runs and starts another pause. That one ends unasked at 300, so
  // the next call runs at once.
  vi.advanceTimersByTime(1000);
  work.run('a');
  expect(runs).toEqual(['a', 'a']);
});
