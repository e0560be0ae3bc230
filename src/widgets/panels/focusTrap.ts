import type { RefObject } from 'react';

/** Something that lies over the page. While it is in front, nothing else can be focused, pressed or read aloud. */
export interface FocusTrap {
  element: HTMLElement;
  /** Its z-index. */
  layer: number;
  /** Gets the focus once the trap is gone. */
  returnTo: RefObject<Element | null>;
}

/** The one in front last. */
const traps: FocusTrap[] = [];

/** Parts of the page may be inert for reasons of their own: only these are released again. */
const blocked = new Set<HTMLElement>();

/** Notices lie above every panel, so they stay readable, and their button can be pressed. */
const BLOCKABLE = ':scope > :not([inert], [role=status])';

const additions = new MutationObserver(blockTheRest);

/** Returns the release. */
export function setFocusTrap(trap: FocusTrap): () => void {
  traps.push(trap);
  traps.sort((one, other) => one.layer - other.layer);
  blockTheRest();
  // Opened beneath another one, from which a field with `autoFocus` has just taken the focus.
  if (trap !== traps.at(-1)) focusWhenReachable(trap.returnTo.current);

  return () => {
    traps.splice(traps.indexOf(trap), 1);
    blockTheRest();
  };
}

/** Makes everything inert that neither contains the trap in front nor belongs to it. */
function blockTheRest(): void {
  additions.disconnect();
  for (const element of blocked) element.inert = false;
  blocked.clear();

  let inside = traps.at(-1)?.element;
  while (inside?.parentElement && inside !== document.body) {
    const { parentElement } = inside;
    for (const element of parentElement.querySelectorAll<HTMLElement>(BLOCKABLE)) {
      if (element !== inside) blocked.add(element);
    }
    additions.observe(parentElement, { childList: true });
    inside = parentElement;
  }
  for (const element of blocked) element.inert = true;
}

/** The next trap above an element keeps the focus from it. */
function findTrapAbove(target: Element | null): FocusTrap | undefined {
  return traps[traps.findLastIndex(({ element }) => element.contains(target)) + 1];
}

function focus(element: Element | null | undefined): void {
  if (element instanceof HTMLElement) element.focus({ preventScroll: true });
}

/** Focuses an element at once, or when the panels above it have closed. */
export function focusWhenReachable(element: Element | null | undefined): void {
  if (!element) return;
  const above = findTrapAbove(element);
  if (above) above.returnTo.current = element;
  else focus(element);
}

/** Gives the focus back after something has closed. Whoever closed it may have sent the focus elsewhere: there it stays. */
export function returnFocus(element: Element | null): void {
  const isLost = () => !document.activeElement || document.activeElement === document.body;
  const above = findTrapAbove(element);
  if (!above && isLost()) focus(element);
  // Opened by what has just closed, it has no place of its own to return to.
  if (above && !above.returnTo.current?.isConnected) above.returnTo.current = element;
  if (isLost()) focus(traps.at(-1)?.element.querySelector('[role=dialog]'));
}
