/*
 * Moves a manual clock by hand, so pauses of 1799 and 1800 ms are exact and the test waits for
 * nothing.
 */
import { expect, it } from 'vitest';
import { createManualClock } from '../../core/session/testing/manualClock';
import { createTapCounter } from './tapCounter';

it('five taps count when none of them comes late', () => {
  const clock = createManualClock();
  const { countVersionBadgeTap } = createTapCounter(clock);
  const tap = (times: number, pauseMs = 0) =>
    Array.from({ length: times }, () => {
      clock.pass(pauseMs);
      return countVersionBadgeTap();
    });

  expect(tap(4)).not.toContain(true);
  // Ends the run of four; otherwise the first tap below would be the fifth.
  clock.pass(1800);
  expect(tap(5, 1799)).toEqual([false, false, false, false, true]);
  // The success above set the count back to zero, so four more taps aren't enough.
  expect(tap(4)).not.toContain(true);
});
