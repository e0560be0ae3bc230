import { useState } from 'react';
import type { Room, User } from '../../protocol/records';
import type { Layout } from '../core/layoutChoice';
import { haptic } from '../core/native/haptic';
import { PersonRow } from '../people/PersonRow';
import { type FriendWording, useFriendActions } from '../people/useFriendActions';
import { Sheet } from '../widgets/panels/Sheet';
import { useForLayout, useSessionState } from '../widgets/session/SessionProvider';
import { isGroupRoom } from './findRooms';
import css from './InviteToRoomDialog.module.css';
import { avatarOfRoom } from './RoomAvatar';
import { WindowedRooms } from './WindowedRooms';

interface InvitationPolicy {
  title(friend: User): string;
  nothing: string;
  about(room: Room): string;
  closesWhileInviting: boolean;
}

const POLICIES: Record<Layout, InvitationPolicy> = {
  compact: {
    title: ({ displayName }) => `Пригласить ${displayName}`,
    nothing: 'У вас пока нет групповых чатов или голосовых каналов. Создайте их во вкладке «Чаты».',
    about: ({ type, memberCount }) =>
      (type === 'voice' ? 'Голосовой канал' : 'Групповой чат') + (memberCount ? ` • ${memberCount} уч.` : ''),
    closesWhileInviting: false,
  },
  wide: {
    title: ({ username }) => `Пригласить @${username} в беседу`,
    nothing: 'У вас пока нет бесед или голосовых каналов, куда можно пригласить друга.',
    about: ({ type }) => (type === 'voice' ? 'Голосовой канал' : 'Беседа'),
    closesWhileInviting: true,
  },
};

/** The height of a `PersonRow`. */
const ROW_HEIGHT = 60;

interface InviteToRoomDialogProps {
  user: User;
  /** How the outcome is told. */
  wording: FriendWording;
  onClose: () => void;
}

/** Invites a friend into one of the groups. After a refusal it stays open. */
export function InviteToRoomDialog({ user, wording, onClose }: InviteToRoomDialogProps) {
  const policy = useForLayout(POLICIES);
  const { busy, inviteFriend } = useFriendActions(wording);
  const groups = useSessionState((state) => state.rooms).filter(isGroupRoom);
  const [chosenId, setChosenId] = useState<string | null>(null);

  const invite = async (room: Room) => {
    if (busy) return;
    haptic();
    setChosenId(room.id);
    if (await inviteFriend(user, room)) onClose();
  };
  const renderRow = (room: Room) => (
    <PersonRow
      key={room.id}
      avatar={{ ...avatarOfRoom(room), size: 40 }}
      name={room.displayName}
      about={policy.about(room)}
      mark={<span className={css.invite}>{busy && room.id === chosenId ? '…' : 'Пригласить'}</span>}
      // A disabled row would lose the focus.
      aria-disabled={busy}
      onClick={() => invite(room)}
    />
  );

  return (
    <Sheet
      open
      onClose={onClose}
      title={policy.title(user)}
      locked={busy && !policy.closesWhileInviting}
      className={css.sheet}
    >
      {groups.length === 0 ? (
        <p className={css.nothing}>{policy.nothing}</p>
      ) : (
        <div className={css.list}>
          <WindowedRooms rooms={groups} rowHeight={ROW_HEIGHT} renderRow={renderRow} />
        </div>
      )}
    </Sheet>
  );
}
