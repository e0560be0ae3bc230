/** The nearest ancestor that scrolls, or at least cuts off what reaches beyond it. */
export function findScroller(element: HTMLElement | null): HTMLElement | null {
  let ancestor = element?.parentElement ?? null;
  while (ancestor && getComputedStyle(ancestor).overflowY === 'visible') ancestor = ancestor.parentElement;
  return ancestor;
}
