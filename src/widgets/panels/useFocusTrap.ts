import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { returnFocus, setFocusTrap } from './focusTrap';

/** Keeps the focus in what lies over the page, until that is gone. */
export function useFocusTrap(
  place: RefObject<HTMLElement | null>,
  layer: number,
  first?: RefObject<HTMLElement | null>,
): void {
  const returnTo = useFocusReturn(place, first);
  // Before other effects: what closes may be followed by something beneath it that wants the focus.
  useLayoutEffect(
    () => (place.current ? setFocusTrap({ element: place.current, layer, returnTo }) : undefined),
    [place, layer, returnTo],
  );
}

/**
 * Brings the focus into what has opened, and back to where it was when that is gone. `first` takes it, or else the
 * element with the role "dialog", which needs `tabIndex={-1}`, unless a field with `autoFocus` already has it.
 */
export function useFocusReturn(
  place: RefObject<HTMLElement | null>,
  first?: RefObject<HTMLElement | null>,
): RefObject<Element | null> {
  // Read while rendering: a field with `autoFocus` takes the focus before any effect runs.
  const [focusedBefore] = useState(() => document.activeElement);
  const returnTo = useRef(focusedBefore);

  useEffect(() => {
    const opened = place.current;
    if (!opened) return;
    const isInside = () => opened.contains(document.activeElement);
    const dialog = opened.matches('[role=dialog]') ? opened : opened.querySelector<HTMLElement>('[role=dialog]');
    // At once: the next Tab may follow in the same moment.
    if (!isInside()) dialog?.focus({ preventScroll: true });
    // The key that has opened it must not press a button in it as well.
    const timer = setTimeout(() => {
      if (!isInside() || document.activeElement === dialog) first?.current?.focus({ preventScroll: true });
    });
    return () => {
      clearTimeout(timer);
      if (!opened.isConnected) returnFocus(returnTo.current);
    };
  }, [place, first]);

  return returnTo;
}
