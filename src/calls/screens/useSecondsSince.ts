import { useEffect, useState } from 'react';

const TICK_MS = 500;

/** Whole seconds since `startedAt`, or 0 without one. It reads the clock, so a background tab does not lag. */
export function useSecondsSince(startedAt: number | null): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!startedAt) return undefined;
    setNow(Date.now());
    const timer = setInterval(() => setNow(Date.now()), TICK_MS);
    return () => clearInterval(timer);
  }, [startedAt]);
  return startedAt ? Math.max(0, Math.floor((now - startedAt) / 1000)) : 0;
}
