import { useEffect, useState } from 'react';
import { createStore } from 'zustand/vanilla';

/** How many components keep the layout from changing. */
export const layoutHolds = createStore<number>(() => 0);

/** For a dialog whose contents would be lost with its screen: a resized window changes its layout only afterwards. */
export function useLayoutHold(isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return undefined;
    layoutHolds.setState((count) => count + 1);
    return () => layoutHolds.setState((count) => count - 1);
  }, [isActive]);
}

/** Returns the `onChange` for a form's container: from the first input on, the layout waits until it is closed. */
export function useLayoutHoldAfterInput(): () => void {
  const [hasInput, setHasInput] = useState(false);
  useLayoutHold(hasInput);
  return () => setHasInput(true);
}
