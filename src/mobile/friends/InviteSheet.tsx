/*
 * Offers the person's group rooms and invites the given user into the one that is tapped. The
 * hook's busy state covers the whole list: it disables the rows and holds the sheet open until the
 * invitation is settled.
 */
import { useState } from 'react';
import type { Room, User } from '../../../protocol/records';
import { haptic } from '../../core/native/haptic';
import { PersonRow } from '../../people/PersonRow';
import { useFriendActions } from '../../people/useFriendActions';
import { isGroupRoom } from '../../rooms/findRooms';
import { avatarOfRoom } from '../../rooms/RoomAvatar';
import { Sheet } from '../../widgets/panels/Sheet';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { friendWording } from './friendWording';
import css from './InviteSheet.module.css';

/** Invites a friend into one of the groups. */
export function InviteSheet({ user, onClose }: { user: User; onClose: () => void }) {
  const { busy, inviteFriend } = useFriendActions(friendWording);
  // Filtered outside the selector, which thus returns the stored array itself; filtering inside
  // would produce a new array on every run.
  const groups = useSessionState((state) => state.rooms).filter(isGroupRoom);
  // Busy alone does not tell which row was tapped; this id puts the "…" on that one. It may stay
  // set afterwards, as it counts only together with busy.
  const [chosenId, setChosenId] = useState<string | null>(null);

  const invite = async (room: Room) => {
    haptic();
    setChosenId(room.id);
    // A failed invitation leaves the list open for another try.
    if (await inviteFriend(user, room)) onClose();
  };

  return (
    <Sheet open onClose={() => busy || onClose()} title={`Пригласить ${user.displayName}`}>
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
          mark={<span className={css.invite}>{busy && room.id === chosenId ? '…' : 'Пригласить'}</span>}
          disabled={busy}
          onClick={() => invite(room)}
        />
      ))}
    </Sheet>
  );
}

/**
 * A count that is missing or zero is left out: a voice room with 5 members gives "Голосовой канал
 * • 5 уч.", one without a count just "Голосовой канал".
 */
function describeGroup({ type, memberCount }: Room): string {
  const kind = type === 'voice' ? 'Голосовой канал' : 'Групповой чат';
  return memberCount ? `${kind} • ${memberCount} уч.` : kind;
}
