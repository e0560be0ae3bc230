import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { Room } from '../../protocol/records';
import { clamp } from '../core/tools/clamp';
import { findScroller } from '../widgets/kit/findScroller';

const SLIDE = { duration: 180, easing: 'cubic-bezier(0.22, 1, 0.36, 1)' };

/**
 * Lets rows slide to their places when the order changes. In a scrolled list, the rows in sight stay where they are
 * when others pass to the top. `from` is the index of the first rendered row.
 */
export function useSlidingRows(
  list: RefObject<HTMLElement | null>,
  rooms: readonly Room[],
  from: number,
  rowHeight: number,
) {
  const shown = useRef(rooms);

  useLayoutEffect(() => {
    const before = shown.current;
    shown.current = rooms;
    const places = new Map(before.map(({ id }, index) => [id, index]));
    const rowsUp = rooms.map(({ id }, index) => (places.get(id) ?? Number.NaN) - index);
    const isReordered = before.length === rooms.length && !rowsUp.some(Number.isNaN) && rowsUp.some(Boolean);
    const scroller = isReordered && findScroller(list.current);
    if (!list.current || !scroller) return;

    const windowPx = scroller.clientHeight;
    const hiddenPx = scroller.getBoundingClientRect().top - list.current.getBoundingClientRect().top;
    const firstSeen = Math.floor(hiddenPx / rowHeight);
    const wasSeen = (index: number) => index >= firstSeen && index < (hiddenPx + windowPx) / rowHeight;
    // A row that stayed has gone down by the number of rows that passed it.
    const passed = Math.max(0, ...rowsUp.map((up, index) => (wasSeen(index + up) ? -up : 0)));
    const scrolledPx = firstSeen > 0 ? passed * rowHeight : 0;
    if (scrolledPx) scroller.scrollTop += scrolledPx;

    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    [...list.current.children].forEach((row, index) => {
      const slidPx = (rowsUp[from + index] ?? 0) * rowHeight + scrolledPx;
      // From out of sight, it comes from the edge.
      const startPx = clamp(slidPx, -windowPx, windowPx);
      // Whoever passes the others fades in, or its words would run through theirs.
      const opacity = [startPx > 0 ? 0 : 1, 1];
      if (startPx) row.animate({ transform: [`translateY(${startPx}px)`, 'none'], opacity }, SLIDE);
    });
  }, [list, rooms, from, rowHeight]);
}
