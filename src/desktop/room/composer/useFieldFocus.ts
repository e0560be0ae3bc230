import { type RefObject, useEffect } from 'react';
import type { Transfers } from '../../../chat/writing/transfers';

/**
 * Puts the focus into the composer's field, so that typing and Enter work without a click: when files are staged, and
 * when the focused control of the composer disappears.
 */
export function useFieldFocus(areaRef: RefObject<HTMLElement | null>, transfers: Transfers): void {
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

    const unsubscribe = transfers.store.subscribe(({ staged }, before) => {
      // A failed upload stages its files again at any moment: it must not interrupt typing elsewhere.
      const isBusy = document.activeElement?.closest('input, textarea, [aria-modal=true]');
      if (staged.length > before.staged.length && !isBusy) field.focus();
    });

    return () => {
      area.removeEventListener('focusin', rememberFocus);
      removals.disconnect();
      unsubscribe();
    };
  }, [areaRef, transfers]);
}
