/*
 * Counts the whole seconds for which a flag has been set, and goes back to zero once it is
 * cleared.
 */
import { useEffect, useState } from 'react';

const TICK_MS = 200;

/** Whole seconds since it runs. */
export function useElapsed(isRunning: boolean): number {
  const [elapsed, setElapsed] = useState(0);
  useEffect(() => {
    if (!isRunning) return;
    const startedAt = performance.now();
    // The clock gives the time, not the number of ticks, so late ticks add no drift: 2350 ms reads
    // as 2.
    const timer = setInterval(() => setElapsed(Math.floor((performance.now() - startedAt) / 1000)), TICK_MS);
    return () => {
      clearInterval(timer);
      setElapsed(0);
    };
  }, [isRunning]);
  return elapsed;
}
