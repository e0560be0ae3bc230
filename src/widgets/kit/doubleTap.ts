import { useEffect, useState } from 'react';

/** A tap that follows another one within this time may be its second half. Phones don't count taps in `detail`. */
export const DOUBLE_TAP_MS = 500;

/**
 * For buttons that take the place of others: true for a moment after `place` has changed. A press is then still meant for
 * what stood there before.
 */
export function useJustReplaced(place: unknown): boolean {
  const [shown, setShown] = useState(place);
  const [isFresh, setFresh] = useState(false);
  if (shown !== place) {
    setShown(place);
    setFresh(true);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change begins a moment of its own
  useEffect(() => {
    if (!isFresh) return undefined;
    const timer = setTimeout(() => setFresh(false), DOUBLE_TAP_MS);
    return () => clearTimeout(timer);
  }, [isFresh, place]);
  return isFresh;
}
