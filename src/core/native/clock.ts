import type { Clock } from '../platform';

/** Goes on evenly when the device's clock is set anew. Only differences mean anything, and only within one page. */
export const steadyNow = (): number => performance.timeOrigin + performance.now();

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
};
