import { type RefObject, useEffect } from 'react';

/**
 * Puts the focus into the composer's field when the focused control of the composer disappears, so that typing and
 * Enter work without a click. Returns the function that puts it there at once.
 */
export function useFieldFocus(areaRef: RefObject<HTMLElement | null>): () => void {
  useEffect(() => {
    const area = areaRef.current;
    const field = area?.querySelector('textarea');
    if (!area || !field) return undefined;
    // A restored draft is continued at its end.
    field.setSelectionRange(field.value.length, field.value.length);

    let lastFocused: Element | null = null;
    const rememberFocus = () => {
      lastFocused = document.activeElement;
    };
    area.addEventListener('focusin', rememberFocus);
    // Browsers fire no reliable event when the focused element is removed.
    const removals = new MutationObserver(() => {
      if (!lastFocused || lastFocused.isConnected) return;
      lastFocused = null;
      if (document.activeElement === document.body) field.focus();
    });
    removals.observe(area, { childList: true, subtree: true });

    return () => {
      area.removeEventListener('focusin', rememberFocus);
      removals.disconnect();
    };
  }, [areaRef]);

  return () => areaRef.current?.querySelector('textarea')?.focus();
}
