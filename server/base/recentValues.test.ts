/*
 * Fills a cache of two entries and moves its clock by hand, to see which values are still there.
 */
import { expect, test } from 'vitest';
import { RecentValues } from './recentValues';

test('a full cache drops the oldest value, and one that is set again is new', () => {
  const values = new RecentValues<number>(2);
  for (const [key, value] of [
    ['a', 1],
    ['b', 2],
    ['a', 3],
    ['c', 4],
  ] as const)
    values.set(key, value);
  // Setting a again moved it behind b, so c pushes out b.
  expect(['a', 'b', 'c'].map((key) => values.get(key))).toEqual([3, undefined, 4]);
});

test('a value is gone at the end of its lifetime', () => {
  let now = 0;
  const values = new RecentValues<number>(2, { lifetimeMs: 10, now: () => now });
  values.set('a', 1);
  now = 9;
  expect(values.get('a')).toBe(1);
  // Set at 0 for 10 ms, it expires at exactly 10.
  now = 10;
  expect(values.get('a')).toBeUndefined();
});
