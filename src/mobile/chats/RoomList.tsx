import { useRef } from 'react';
import type { Room } from '../../../protocol/records';
import { ROW_HEIGHT, useRowWindow } from '../../rooms/rowWindow';
import { describeTyping } from '../../rooms/typing';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { RoomRow } from './RoomRow';

interface RoomListProps {
  rooms: readonly Room[];
  /** How far it is scrolled when it appears. */
  scrolledPx?: number;
  /** Both must stay the same functions, or every row is drawn anew. */
  onOpen: (room: Room) => void;
  onMenu: (room: Room) => void;
}

export function RoomList({ rooms, scrolledPx, onOpen, onMenu }: RoomListProps) {
  const meId = useSessionState(({ user }) => user?.id ?? '');
  const typing = useSessionState((state) => state.typing);
  const list = useRef<HTMLDivElement>(null);
  const { from, to } = useRowWindow(list, scrolledPx);

  return (
    <div ref={list} style={{ height: rooms.length * ROW_HEIGHT, paddingTop: from * ROW_HEIGHT }}>
      {rooms.slice(from, to).map((room) => {
        const names = (typing[room.id] ?? []).map(({ name }) => name);
        return (
          <RoomRow
            key={room.id}
            room={room}
            meId={meId}
            typingText={describeTyping(names, room.type === 'dm', 'count')}
            onClick={onOpen}
            // One's own notebook can be neither left nor deleted.
            onContextMenu={room.type === 'saved' ? undefined : onMenu}
          />
        );
      })}
    </div>
  );
}
