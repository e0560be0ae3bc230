import type { Clock } from '../../platform';

/** A clock that moves only when a test says so. When somebody sets it back, its timers go on. */
export function createManualClock(): Clock & { pass(ms: number): void } {
  let now = 0;
  let elapsed = 0;
  let timers: { at: number; run: () => void }[] = [];
  return {
    now: () => now,
    after: (ms, run) => {
      const timer = { at: elapsed + ms, run };
      timers.push(timer);
      return () => {
        timers = timers.filter((other) => other !== timer);
      };
    },
    pass: (ms) => {
      now += ms;
      elapsed += Math.max(0, ms);
      const due = timers.filter(({ at }) => at <= elapsed).sort((a, b) => a.at - b.at);
      timers = timers.filter(({ at }) => at > elapsed);
      for (const { run } of due) run();
    },
  };
}
