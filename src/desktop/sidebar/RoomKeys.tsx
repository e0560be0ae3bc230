import { type FocusEvent, type KeyboardEvent, type ReactNode, type RefObject, useRef } from 'react';

const ROOM = '[data-qel-room-row]';

/**
 * The room list by keyboard. Up and down go from room to room. Tab enters at the open room, passes that row's buttons
 * and leaves the list, however long it is: it does both through the two empty elements around the rows.
 */
export function RoomKeys({ list, children }: { list: RefObject<HTMLDivElement | null>; children: ReactNode }) {
  const before = useRef<HTMLDivElement>(null);
  const after = useRef<HTMLDivElement>(null);
  const findRooms = () => [...(list.current?.querySelectorAll<HTMLElement>(ROOM) ?? [])];

  const enter = ({ relatedTarget }: FocusEvent) => {
    if (list.current?.contains(relatedTarget)) return;
    const top = list.current?.parentElement?.getBoundingClientRect().top ?? 0;
    const rooms = findRooms();
    const open = rooms.find((room) => room.hasAttribute('aria-current'));
    (open ?? rooms.find((room) => room.getBoundingClientRect().bottom > top))?.focus();
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    const rooms = findRooms();
    const index = rooms.findIndex((room) => room.parentElement?.contains(event.target as Node));
    const room = rooms[index];
    if (!room) return;

    if (event.key === 'Tab') {
      const buttons = [...(room.parentElement?.querySelectorAll('button') ?? [])];
      if (event.target !== buttons.at(event.shiftKey ? 0 : -1)) return;
      // The browser goes on from the element that has the focus after this handler.
      (event.shiftKey ? before : after).current?.focus({ preventScroll: true });
    } else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      event.preventDefault();
      const next = rooms[index + (event.key === 'ArrowUp' ? -1 : 1)];
      next?.focus({ preventScroll: true });
      next?.scrollIntoView({ block: 'nearest' });
    }
  };

  // Fixed, because the browser scrolls to an element that Tab reaches.
  const edge = { tabIndex: 0, onFocus: enter, style: { position: 'fixed', top: 0 } } as const;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys bubble up from the rows' buttons
    <div ref={list} onKeyDown={onKeyDown}>
      <div ref={before} {...edge} />
      {children}
      <div ref={after} {...edge} />
    </div>
  );
}
