import type { Clock } from '../../core/session/surroundings';

const TAPS = 5;
const LONGEST_PAUSE_MS = 1800;

export function createTapCounter(clock: Clock) {
  let count = 0;
  let callOff = () => {};

  const forget = () => {
    callOff();
    count = 0;
  };
  return {
    forget,
    /** Whether this was the fifth of five taps without a long pause between them. */
    countVersionBadgeTap(): boolean {
      callOff();
      count += 1;
      if (count === TAPS) {
        forget();
        return true;
      }
      callOff = clock.after(LONGEST_PAUSE_MS, forget);
      return false;
    },
  };
}
