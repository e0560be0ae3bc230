import { type ReactNode, useRef } from 'react';
import type { Room } from '../../protocol/records';
import { useRowWindow } from './rowWindow';

interface WindowedRoomsProps {
  rooms: readonly Room[];
  /** Every row must have exactly this height, in px. */
  rowHeight: number;
  /** The scroll position at the first render. */
  scrolledPx?: number;
  /** One row, keyed by the room's id. */
  renderRow: (room: Room) => ReactNode;
}

/** Renders only the rows near the viewport. An ancestor does the scrolling. */
export function WindowedRooms({ rooms, rowHeight, scrolledPx, renderRow }: WindowedRoomsProps) {
  const list = useRef<HTMLDivElement>(null);
  const { from, to } = useRowWindow(list, rowHeight, scrolledPx);
  return (
    <div ref={list} style={{ height: rooms.length * rowHeight, paddingTop: from * rowHeight }}>
      {rooms.slice(from, to).map(renderRow)}
    </div>
  );
}
