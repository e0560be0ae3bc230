/*
 * Uses up allowances on a clock moved by hand, where one use costs 500 ms.
 */
import { expect, test } from 'vitest';
import { Allowance } from './allowance';

test('many times in a row, then at the average rate, for each person', () => {
  let now = 5000;
  const allowance = new Allowance(2, 10, () => now);
  const countUses = (userId: string) => {
    let uses = 0;
    try {
      for (; uses < 100; uses += 1) allowance.use(userId);
    } catch {}
    return uses;
  };
  expect([countUses('anna'), countUses('boris'), countUses('anna')]).toEqual([10, 10, 0]);
  now += 1000;
  expect(countUses('anna')).toBe(2);
  // A minute would earn 120 uses, but no more than 10 are saved up.
  now += 60_000;
  expect(countUses('anna')).toBe(10);
});
