import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import type { Room } from '../../protocol/records';
import { arrangeAs } from '../core/tools/arrangeAs';

/** Whoever has just moved the pointer or scrolled is about to choose a row. */
const CHOOSING_MS = 3000;
/** After the pointer or the keyboard has left: no longer than it takes to come back from a slip. */
const LEAVING_MS = 300;

/**
 * The order in which to show the rooms. It stands still while somebody is choosing one, by pointer, finger or keyboard,
 * so that no row moves away from under a click. A room that was opened from elsewhere takes its place at once.
 */
export function useSteadyOrder(list: RefObject<HTMLElement | null>, rooms: readonly Room[], openRoomId: string | null) {
  const [held, setHeld] = useState<readonly string[] | null>(null);
  const isHeld = held !== null && (openRoomId === null || held.includes(openRoomId));
  const shown = isHeld ? arrangeAs(held, rooms) : rooms;
  const hold = useEffectEvent(() => isHeld || setHeld(shown.map(({ id }) => id)));

  useEffect(() => {
    const element = list.current;
    if (!element) return;
    let timer = 0;
    const releaseAfter = (ms: number) => {
      clearTimeout(timer);
      timer = window.setTimeout(release, ms);
    };
    const release = () => {
      if (element.querySelector(':focus-visible')) releaseAfter(CHOOSING_MS);
      else setHeld(null);
    };
    const onUse = () => {
      hold();
      releaseAfter(CHOOSING_MS);
    };
    const onLeave = (event: Event) => {
      // A finger leaves the screen between any two touches.
      if (!(event instanceof PointerEvent && event.pointerType === 'touch')) releaseAfter(LEAVING_MS);
    };
    const onScroll = ({ target }: Event) => {
      if (target instanceof Node && target.contains(element)) onUse();
    };
    const listeners = new AbortController();
    const { signal } = listeners;
    for (const use of ['pointermove', 'pointerdown', 'focusin']) element.addEventListener(use, onUse, { signal });
    for (const end of ['pointerleave', 'focusout']) element.addEventListener(end, onLeave, { signal });
    document.addEventListener('scroll', onScroll, { capture: true, passive: true, signal });
    return () => {
      listeners.abort();
      clearTimeout(timer);
    };
  }, [list]);

  return shown;
}
