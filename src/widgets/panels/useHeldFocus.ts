import { type RefObject, useEffect, useRef, useState } from 'react';

const REACHABLE = 'a[href], button, input, select, textarea, video[controls], audio[controls], [tabindex]';

/** The newest last. */
const openPanels: HTMLElement[] = [];
let topmostPanel: HTMLElement | null = null;

/**
 * Keeps the focus inside an open panel and gives it back afterwards.
 * The panel itself needs `tabIndex={-1}`. Without `first` the panel takes the focus, unless a field in it already has it.
 */
export function useHeldFocus(
  panelRef: RefObject<HTMLElement | null>,
  first?: RefObject<HTMLElement | null>,
  isTopmost = false,
): void {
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
    // On the document: a pressed button that is gone or disabled since has left the focus nowhere.
    const holdTab = (event: KeyboardEvent) => {
      if (event.key === 'Tab' && (topmostPanel ?? openPanels.at(-1)) === panel) keepInside(panel, event);
    };
    document.addEventListener('keydown', holdTab, true);
    openPanels.push(panel);

    return () => {
      clearTimeout(timer);
      document.removeEventListener('keydown', holdTab, true);
      openPanels.splice(openPanels.indexOf(panel), 1);
      // Whoever closed the panel may have sent the focus somewhere on purpose: then it stays there.
      const lost = !document.activeElement || document.activeElement === document.body;
      if (!panel.isConnected && lost && returnTo.current instanceof HTMLElement) {
        returnTo.current.focus({ preventScroll: true });
      }
    };
  }, [panelRef, first]);

  useEffect(() => {
    const panel = panelRef.current;
    if (!panel || !isTopmost) return;
    const takeFocusBack = () => {
      if (!panel.contains(document.activeElement)) panel.focus({ preventScroll: true });
    };
    topmostPanel = panel;
    document.addEventListener('focusin', takeFocusBack);
    return () => {
      topmostPanel = null;
      document.removeEventListener('focusin', takeFocusBack);
    };
  }, [panelRef, isTopmost]);
}

function keepInside(panel: HTMLElement, event: KeyboardEvent): void {
  const stops = [...panel.querySelectorAll<HTMLElement>(REACHABLE)].filter(
    (element) => element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility(),
  );
  const edge = event.shiftKey ? stops[0] : stops.at(-1);
  const focused = document.activeElement;
  if (edge && panel.contains(focused) && focused !== edge && focused !== panel) return;
  const onward = event.shiftKey ? stops.at(-1) : stops[0];
  event.preventDefault();
  onward?.focus();
}
