import { useEffect, useState } from 'react';
import type { Room } from '../../../../protocol/records';
import { TypingLine } from '../../../rooms/TypingLine';
import { useTypingLabel } from '../../../rooms/typing';
import { formatLastSeen } from '../../../widgets/format/times';
import { useChat } from '../useChat';
import css from './RoomStatus.module.css';

const MINUTE_MS = 60_000;

interface RoomStatusProps {
  room: Room;
  /** The layout's text for a group or a voice room in which nobody types. */
  description: string;
}

/** The line under the room's name: who is typing, else when the peer was last seen, else what kind of room it is. */
export function RoomStatus({ room, description }: RoomStatusProps) {
  const typing = useTypingLabel(room, useChat().getPolicy().typingNames);
  if (typing) {
    return (
      <span className={css.live}>
        <TypingLine label={typing} />
      </span>
    );
  }
  if (room.type === 'dm') return <LastSeen room={room} />;
  return <span className={css.status}>{room.type === 'saved' ? 'Личные заметки и файлы' : description}</span>;
}

/** Renders again every minute, because "5 минут назад" gets out of date. */
function LastSeen({ room: { lastSeen, online = false } }: { room: Room }) {
  const [, tick] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => tick((count) => count + 1), MINUTE_MS);
    return () => clearInterval(timer);
  }, []);
  return <span className={online ? css.live : css.status}>{formatLastSeen(lastSeen, online)}</span>;
}
