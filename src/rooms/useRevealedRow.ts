import { type RefObject, useEffect, useRef } from 'react';
import type { Room } from '../../protocol/records';
import { findScroller } from '../widgets/kit/findScroller';

/** Scrolls to a room once, when it is opened. By its index, because a row far from the viewport isn't rendered. */
export function useRevealedRow(
  list: RefObject<HTMLElement | null>,
  rooms: readonly Room[],
  roomId: string | null,
  rowHeight: number,
) {
  const revealedId = useRef(roomId);
  const index = rooms.findIndex(({ id }) => id === roomId);

  useEffect(() => {
    if (roomId === revealedId.current || index < 0) return;
    const scroller = findScroller(list.current);
    if (!list.current || !scroller) return;
    revealedId.current = roomId;
    const listTop = list.current.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
    const rowTop = listTop + index * rowHeight;
    // A partly visible row stays where it is: it may be under the pointer.
    const isVisible = rowTop + rowHeight > 0 && rowTop < scroller.clientHeight;
    if (!isVisible) scroller.scrollTop += rowTop - (scroller.clientHeight - rowHeight) / 2;
  }, [list, roomId, index, rowHeight]);
}
