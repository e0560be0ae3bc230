import { useEffect, useState } from 'react';
import { createStore } from 'zustand/vanilla';

/** How many components keep the layout from changing. */
export const layoutLocks = createStore<number>(() => 0);

/** For a dialog whose contents would be lost with its screen: a resized window changes its layout only afterwards. */
export function useLayoutLock(isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return undefined;
    layoutLocks.setState((count) => count + 1);
    return () => layoutLocks.setState((count) => count - 1);
  }, [isActive]);
}

/** Returns the `onChange` for a form's container: from the first input on, the layout waits until it is closed. */
export function useLayoutLockAfterInput(): () => void {
  const [hasInput, setHasInput] = useState(false);
  useLayoutLock(hasInput);
  return () => setHasInput(true);
}
