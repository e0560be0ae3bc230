import { type RefObject, useEffect } from 'react';

/**
 * Puts the focus into the composer's field when the focused control of the composer disappears or is disabled, so that
 * typing and Enter work without a click. Returns the function that puts it there at once.
 */
export function useFieldFocus(areaRef: RefObject<HTMLElement | null>): () => void {
  useEffect(() => {
    const area = areaRef.current;
    const field = area?.querySelector('textarea');
    if (!area || !field) return undefined;

    let lastFocused: Element | null = null;
    const rememberFocus = () => {
      const { activeElement } = document;
      // After a mere tap, a phone would bring up its keyboard. The ring shows for those who have one of their own.
      const isWanted = activeElement?.matches(':focus-visible') || !matchMedia('(pointer: coarse)').matches;
      lastFocused = isWanted ? activeElement : null;
    };
    area.addEventListener('focusin', rememberFocus);
    // Browsers fire no reliable event when the focused element is removed or disabled.
    const changes = new MutationObserver(() => {
      if (!lastFocused || (lastFocused.isConnected && !lastFocused.matches(':disabled'))) return;
      const { activeElement } = document;
      if (activeElement === document.body || activeElement === lastFocused) field.focus();
      else lastFocused = null;
    });
    changes.observe(area, { childList: true, subtree: true, attributeFilter: ['disabled'] });

    return () => {
      area.removeEventListener('focusin', rememberFocus);
      changes.disconnect();
    };
  }, [areaRef]);

  return () => areaRef.current?.querySelector('textarea')?.focus();
}
