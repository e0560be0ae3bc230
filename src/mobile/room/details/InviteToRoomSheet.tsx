/*
 * Lists the friends who can still be added to the room and sends an invitation for each one
 * tapped. Every request carries the user's id as its key, so several can run side by side and only
 * their own rows look busy. Success shows a notice, and the sheet closes if nobody else was tapped
 * in the meantime.
 */
import { useRef } from 'react';
import { useStore } from 'zustand';
import type { User } from '../../../../protocol/records';
import type { RoomActions } from '../../../chat/actions/roomActions';
import { haptic } from '../../../core/native/haptic';
import { findInvitable, NO_FRIENDS_YET } from '../../../people/findPeople';
import { avatarOfUser, PersonRow } from '../../../people/PersonRow';
import inviteCss from '../../../rooms/InviteToRoomDialog.module.css';
import { showNotice } from '../../../widgets/notices/notices';
import { useAction } from '../../../widgets/notices/useAction';
import { Sheet } from '../../../widgets/panels/Sheet';
import { useSessionState } from '../../../widgets/session/SessionProvider';

interface InviteToRoomSheetProps {
  roomActions: RoomActions;
  onClose: () => void;
}

/** Invites friends into this room. It closes once the one who was chosen last is in. */
export function InviteToRoomSheet({ roomActions, onClose }: InviteToRoomSheetProps) {
  const friends = useSessionState((state) => state.friends);
  // The selector picks the list alone, so a change of `phase` by itself doesn't render the sheet
  // again.
  const members = useStore(roomActions.store, (state) => state.members);
  const { isBusyWith, attempt } = useAction();
  // A ref, because `invite` reads it after waiting. State would still hold the value from the
  // render in which the row was tapped.
  const chosenLast = useRef('');
  const candidates = findInvitable(friends, members);

  const invite = async (user: User) => {
    haptic();
    chosenLast.current = user.id;
    const isInvited = await attempt(
      async () => {
        await roomActions.inviteFriendToRoom(user);
        showNotice(`Друг @${user.username} добавлен в беседу`, 'success');
      },
      'Ошибка приглашения',
      user.id,
    );
    // Tap Boris, then Vera: Boris's answer finds Vera's id here and leaves the sheet open, and
    // Vera's own answer closes it. If hers fails, the sheet stays, even though Boris is in.
    if (isInvited && chosenLast.current === user.id) onClose();
  };

  return (
    <Sheet open onClose={onClose} title="Пригласить друга">
      {candidates.length === 0 && (
        <p className={inviteCss.nothing}>
          {friends.length === 0 ? NO_FRIENDS_YET : 'Все ваши друзья уже состоят в этой беседе.'}
        </p>
      )}
      {candidates.map(({ friendshipId, user }) => (
        <PersonRow
          key={friendshipId}
          avatar={{ ...avatarOfUser(user), online: user.online }}
          name={user.displayName}
          about={`@${user.username}`}
          mark={<span className={inviteCss.invite}>{isBusyWith(user.id) ? '…' : 'Пригласить'}</span>}
          // A disabled row would lose the focus.
          aria-disabled={isBusyWith(user.id)}
          onClick={() => invite(user)}
        />
      ))}
    </Sheet>
  );
}
