/*
 * Checks `windowAt` for an 844 px window: wherever the list is scrolled, at least ten rows beyond
 * each edge are rendered, but fewer than 70 altogether.
 */
import { expect, it } from 'vitest';
import { windowAt } from './rowWindow';

const ROW_HEIGHT = 76;

it.each([
  ['at the top', 0],
  ['pulled past the top', -120],
  ['between two rows', 100.5 * ROW_HEIGHT],
  ['far down', 290 * ROW_HEIGHT],
])('%s every row in sight is drawn, and few others', (_, scrolledPx) => {
  const { from, to } = windowAt(scrolledPx, 844, ROW_HEIGHT);
  expect(from).toBeLessThanOrEqual(Math.max(0, scrolledPx / ROW_HEIGHT - 10));
  expect(to).toBeGreaterThanOrEqual((scrolledPx + 844) / ROW_HEIGHT + 10);
  expect(to - from).toBeLessThan(70);
});
