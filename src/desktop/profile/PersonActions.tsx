/*
 * Offers two buttons for another person: one opens the direct chat, the other acts on the
 * friendship. The friend status chooses the wording and icon of the second and whether it can be
 * pressed.
 */
import { Clock, MessageCircle, UserCheck, UserPlus } from 'lucide-react';
import { type FriendStatus, useFriendStatus } from '../../people/friendStatus';
import { useFriendActions } from '../../people/useFriendActions';
import { Button, type ButtonProps } from '../../widgets/kit/Button';
import { useFrame } from '../frame';
import { friendWording } from '../friends/useWideFriendActions';
import css from './ProfileDialog.module.css';

/**
 * The satisfies check makes a status without an entry a compile error. Two states leave nothing to
 * do and are disabled; the other two share the addFriend handler, so accepting a request and
 * sending one take the same path.
 */
const FRIEND_BUTTONS = {
  friends: { children: 'У вас в друзьях', icon: UserCheck, look: 'invite', disabled: true },
  outgoing: { children: 'Запрос в друзья отправлен', icon: Clock, disabled: true },
  incoming: { children: 'Принять заявку в друзья', icon: UserPlus },
  none: { children: 'Добавить в друзья', icon: UserPlus },
} satisfies Record<FriendStatus, ButtonProps>;

export function PersonActions({ userId, onClose }: { userId: string; onClose: () => void }) {
  const { go, openDirectChat } = useFrame();
  // The dialog covers the sidebar, where requests report elsewhere.
  const { busy, isRequesting, addFriend } = useFriendActions(friendWording);
  const status = useFriendStatus(userId);

  const write = () => {
    onClose();
    // The drawer of this very chat may lie below, and would cover it.
    go({ kind: 'closeDrawer' });
    // Not awaited, since the dialog has already been told to close and nothing here uses the
    // result.
    void openDirectChat(userId);
  };

  return (
    <div className={css.buttons}>
      <Button look="primary" icon={MessageCircle} onClick={write}>
        Написать сообщение
      </Button>
      <Button
        {...FRIEND_BUTTONS[status]}
        busy={busy || isRequesting({ targetUserId: userId })}
        onClick={() => addFriend(userId)}
      />
    </div>
  );
}
