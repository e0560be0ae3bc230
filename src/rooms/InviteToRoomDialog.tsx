/*
 * Lists the groups and voice channels of the session and invites one friend into whichever rows
 * are pressed. Each row runs its own invitation and reports twice to the dialog: when it is chosen
 * and when the friend is in. The dialog remembers only the latest choice and closes when that one
 * succeeds. Texts come from one table per layout, read by both the dialog and its rows.
 */
import { useRef } from 'react';
import type { Room, User } from '../../protocol/records';
import type { Layout } from '../core/layoutChoice';
import { haptic } from '../core/native/haptic';
import { PersonRow } from '../people/PersonRow';
import { type FriendWording, useFriendActions } from '../people/useFriendActions';
import { avatarOfRoom } from '../widgets/avatar/RoomAvatar';
import { Sheet } from '../widgets/panels/Sheet';
import { useForLayout, useSessionState } from '../widgets/session/SessionProvider';
import { isGroupRoom } from './findRooms';
import css from './InviteToRoomDialog.module.css';
import { WindowedRooms } from './WindowedRooms';

interface InvitationPolicy {
  title(friend: User): string;
  nothing: string;
  about(room: Room): string;
}

const POLICIES: Record<Layout, InvitationPolicy> = {
  compact: {
    title: ({ displayName }) => `Пригласить ${displayName}`,
    nothing: 'У вас пока нет групповых чатов или голосовых каналов. Создайте их во вкладке «Чаты».',
    // A voice channel with 5 members reads "Голосовой канал • 5 уч."; a count of 0 or none leaves
    // the second part out.
    about: ({ type, memberCount }) =>
      (type === 'voice' ? 'Голосовой канал' : 'Групповой чат') + (memberCount ? ` • ${memberCount} уч.` : ''),
  },
  wide: {
    title: ({ username }) => `Пригласить @${username} в беседу`,
    nothing: 'У вас пока нет бесед или голосовых каналов, куда можно пригласить друга.',
    about: ({ type }) => (type === 'voice' ? 'Голосовой канал' : 'Беседа'),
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

/** Invites a friend into groups. It closes once the friend is in the one that was chosen last. */
export function InviteToRoomDialog({ user, wording, onClose }: InviteToRoomDialogProps) {
  const policy = useForLayout(POLICIES);
  const groups = useSessionState((state) => state.rooms).filter(isGroupRoom);
  // A ref, because a new choice needs no redraw, and a callback from an earlier render must still
  // read the latest choice. If A is pressed and then B, A's success finds B here and leaves the
  // dialog open, and B's success closes it. If the last invitation fails, the dialog stays.
  const chosenLast = useRef('');
  const renderRow = (room: Room) => (
    <GroupRow
      key={room.id}
      room={room}
      user={user}
      wording={wording}
      onChoose={() => {
        chosenLast.current = room.id;
      }}
      onInvited={() => chosenLast.current === room.id && onClose()}
    />
  );

  return (
    <Sheet open onClose={onClose} title={policy.title(user)} className={css.sheet}>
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

interface GroupRowProps extends Pick<InviteToRoomDialogProps, 'user' | 'wording'> {
  room: Room;
  onChoose: () => void;
  onInvited: () => void;
}

/**
 * The hook is called in each row, so `busy` blocks only this group while the others can still be
 * pressed.
 */
function GroupRow({ room, user, wording, onChoose, onInvited }: GroupRowProps) {
  const policy = useForLayout(POLICIES);
  const { busy, inviteFriend } = useFriendActions(wording);

  // The row is only `aria-disabled` and still gets clicks, so a second press has to be turned away
  // here. `onChoose` comes before the wait: the order of the presses counts, not the order of the
  // answers.
  const invite = async () => {
    if (busy) return;
    haptic();
    onChoose();
    if (await inviteFriend(user, room)) onInvited();
  };
  return (
    <PersonRow
      avatar={{ ...avatarOfRoom(room), size: 40 }}
      name={room.displayName}
      about={policy.about(room)}
      mark={<span className={css.invite}>{busy ? '…' : 'Пригласить'}</span>}
      // A disabled row would lose the focus.
      aria-disabled={busy}
      onClick={invite}
    />
  );
}
