import type { Room } from '../../../protocol/records';
import { WindowedRooms } from '../../rooms/WindowedRooms';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { RoomRow } from './RoomRow';

/** As in RoomRow.module.css. */
const ROW_HEIGHT = 76;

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
  const renderRow = (room: Room) => (
    <RoomRow
      key={room.id}
      room={room}
      meId={meId}
      onClick={onOpen}
      // Saved messages can be neither left nor deleted.
      onContextMenu={room.type === 'saved' ? undefined : onMenu}
    />
  );
  return <WindowedRooms rooms={rooms} rowHeight={ROW_HEIGHT} scrolledPx={scrolledPx} renderRow={renderRow} />;
}
