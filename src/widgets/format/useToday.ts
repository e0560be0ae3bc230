import { useSyncExternalStore } from 'react';

const LOOK_MS = 60_000;

/** A timer until midnight would be late after a sleep. */
function watchClock(look: () => void): () => void {
  const timer = setInterval(look, LOOK_MS);
  return () => clearInterval(timer);
}

const startOfToday = () => new Date().setHours(0, 0, 0, 0);

/** When the current day began. What is drawn with it follows at midnight. */
export function useToday(): number {
  return useSyncExternalStore(watchClock, startOfToday);
}
