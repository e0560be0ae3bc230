import { type ChangeEvent, useEffect, useRef, useState } from 'react';
import { createStore } from 'zustand/vanilla';
import { registerRunningWork } from '../../core/runningWork';

/** How many components keep the layout from changing. What a reload would lose is another question: `runningWork`. */
export const layoutLocks = createStore<number>(() => 0);

/** For a dialog whose contents would be lost with its screen: a resized window changes its layout only afterwards. */
export function useLayoutLock(isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return undefined;
    layoutLocks.setState((count) => count + 1);
    return () => layoutLocks.setState((count) => count - 1);
  }, [isActive]);
}

/**
 * Returns the `onChange` for a form's container. From the first input on, the layout waits until the form is closed.
 * A reload asks only while there is typed text: sliders and switches have acted already. A field whose text is stored
 * elsewhere, or is only searched for, repeats it in `data-qel-stored`.
 */
export function useLayoutLockAfterInput(): (event: ChangeEvent<HTMLElement>) => void {
  const [hasInput, setHasInput] = useState(false);
  const typedFields = useRef(new Set<HTMLInputElement | HTMLTextAreaElement>());
  useLayoutLock(hasInput);
  useEffect(() => {
    const holdsText = () =>
      [...typedFields.current].some(
        ({ isConnected, value, dataset }) => isConnected && value !== (dataset.qelStored ?? ''),
      );
    return registerRunningWork(() => (holdsText() ? 'unsent' : null));
  }, []);

  return ({ target }) => {
    setHasInput(true);
    if (isTextField(target)) typedFields.current.add(target);
  };
}

function isTextField(target: Element): target is HTMLInputElement | HTMLTextAreaElement {
  return target.matches('textarea, input:not([type=range], [type=checkbox], [type=radio], [type=color], [type=file])');
}
