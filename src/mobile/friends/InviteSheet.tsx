import { useState } from 'react';
import type { Room, User } from '../../../protocol/records';
import { haptic } from '../../core/native/haptic';
import { avatarOfRoom } from '../../rooms/RoomAvatar';
import { Sheet } from '../../widgets/kit/Sheet';
import { showNotice } from '../../widgets/notices/notices';
import { PersonRow } from '../../widgets/people/PersonRow';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import css from './InviteSheet.module.css';

/** Takes a friend into one of the groups. */
export function InviteSheet({ user, onClose }: { user: User; onClose: () => void }) {
  const session = useSession();
  const { attempt } = useFrame();
  const rooms = useSessionState((state) => state.rooms);
  const [busyRoomId, setBusyRoomId] = useState<string | null>(null);
  const groups = rooms.filter(({ type }) => type === 'text' || type === 'voice');

  const invite = async ({ id, displayName }: Room) => {
    setBusyRoomId(id);
    haptic();
    const isInvited = await attempt(async () => {
      await session.inviteToRoom(id, user);
      showNotice(`@${user.username} приглашён в «${displayName}»`);
    }, 'Не удалось пригласить друга в беседу');
    setBusyRoomId(null);
    if (isInvited) onClose();
  };

  return (
    <Sheet open onClose={() => busyRoomId || onClose()} title={`Пригласить ${user.displayName}`}>
      {groups.length === 0 && (
        <p className={css.nothing}>
          У вас пока нет групповых чатов или голосовых каналов. Создайте их во вкладке «Чаты».
        </p>
      )}
      {groups.map((room) => (
        <PersonRow
          key={room.id}
          avatar={{ ...avatarOfRoom(room), size: 40 }}
          name={room.displayName}
          about={describeGroup(room)}
          mark={<span className={css.invite}>{room.id === busyRoomId ? '…' : 'Пригласить'}</span>}
          disabled={busyRoomId !== null}
          onClick={() => invite(room)}
        />
      ))}
    </Sheet>
  );
}

function describeGroup({ type, memberCount }: Room): string {
  const kind = type === 'voice' ? 'Голосовой канал' : 'Групповой чат';
  return memberCount ? `${kind} • ${memberCount} уч.` : kind;
}
