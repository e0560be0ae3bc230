import { type ReactNode, useRef } from 'react';
import type { Room } from '../../protocol/records';
import { useRowWindow } from './rowWindow';
import { useSteadyOrder } from './steadyOrder';
import { useRevealedRow } from './useRevealedRow';
import { useSlidingRows } from './useSlidingRows';

interface WindowedRoomsProps {
  rooms: readonly Room[];
  /** Every row must have exactly this height, in px. */
  rowHeight: number;
  /** The scroll position at the first render. */
  scrolledPx?: number;
  /** The chat beside the list, which is scrolled to it. */
  openRoomId?: string | null;
  /** One row, keyed by the room's id. */
  renderRow: (room: Room) => ReactNode;
}

/** Renders only the rows near the viewport. An ancestor does the scrolling. */
export function WindowedRooms({ rooms, rowHeight, scrolledPx, openRoomId = null, renderRow }: WindowedRoomsProps) {
  const list = useRef<HTMLDivElement>(null);
  const { from, to } = useRowWindow(list, rowHeight, scrolledPx);
  const shown = useSteadyOrder(list, rooms, openRoomId);
  useSlidingRows(list, shown, from, rowHeight);
  useRevealedRow(list, shown, openRoomId, rowHeight);

  return (
    <div ref={list} style={{ height: rooms.length * rowHeight, paddingTop: from * rowHeight }}>
      {shown.slice(from, to).map(renderRow)}
    </div>
  );
}
