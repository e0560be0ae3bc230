import type { Clock } from '../../core/platform';

const TAPS = 5;
const LONGEST_PAUSE_MS = 1800;

export function createTapCounter(clock: Clock) {
  let count = 0;
  let cancelTimer = () => {};

  const reset = () => {
    cancelTimer();
    count = 0;
  };
  return {
    reset,
    /** Whether this was the fifth of five taps without a long pause between them. */
    countVersionBadgeTap(): boolean {
      cancelTimer();
      count += 1;
      if (count === TAPS) {
        reset();
        return true;
      }
      cancelTimer = clock.after(LONGEST_PAUSE_MS, reset);
      return false;
    },
  };
}
