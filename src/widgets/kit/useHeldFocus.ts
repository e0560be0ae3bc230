import { type RefObject, useEffect, useRef, useState } from 'react';

const REACHABLE = 'a[href], button, input, select, textarea, video[controls], audio[controls], [tabindex]';

/**
 * Keeps the focus inside an open panel and gives it back afterwards.
 * The panel itself needs `tabIndex={-1}`. Without `first` the panel takes the focus, unless a field in it already has it.
 */
export function useHeldFocus(panelRef: RefObject<HTMLElement | null>, first?: RefObject<HTMLElement | null>): void {
  // Read while rendering: a field with `autoFocus` takes the focus before any effect runs.
  const [focusedBefore] = useState(() => document.activeElement);
  const returnTo = useRef(focusedBefore);

  useEffect(() => {
    const panel = panelRef.current;
    if (!panel) return;
    // What opened this may have closed in the same moment and passed its own focus on.
    if (!panel.contains(document.activeElement)) returnTo.current = document.activeElement;

    const timer = setTimeout(() => {
      if (first?.current) first.current.focus();
      else if (!panel.contains(document.activeElement)) panel.focus({ preventScroll: true });
    });
    const holdTab = (event: KeyboardEvent) => {
      if (event.key === 'Tab') keepInside(panel, event);
    };
    panel.addEventListener('keydown', holdTab);

    return () => {
      clearTimeout(timer);
      panel.removeEventListener('keydown', holdTab);
      // Whoever closed the panel may have sent the focus somewhere on purpose: then it stays there.
      const lost = !document.activeElement || document.activeElement === document.body;
      if (!panel.isConnected && lost && returnTo.current instanceof HTMLElement) {
        returnTo.current.focus({ preventScroll: true });
      }
    };
  }, [panelRef, first]);
}

function keepInside(panel: HTMLElement, event: KeyboardEvent): void {
  const stops = [...panel.querySelectorAll<HTMLElement>(REACHABLE)].filter(
    (element) => element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility(),
  );
  const edge = event.shiftKey ? stops[0] : stops.at(-1);
  if (edge && document.activeElement !== edge && document.activeElement !== panel) return;
  const onward = event.shiftKey ? stops.at(-1) : stops[0];
  event.preventDefault();
  onward?.focus();
}
