import { Clock, MessageCircle, UserCheck, UserPlus } from 'lucide-react';
import { type FriendStatus, useFriendStatus } from '../../people/friendStatus';
import { Button, type ButtonProps } from '../../widgets/kit/Button';
import { useFrame } from '../frame';
import { useWideFriendActions } from '../friends/useWideFriendActions';
import css from './ProfileDialog.module.css';

const FRIEND_BUTTONS = {
  friends: { children: 'У вас в друзьях', icon: UserCheck, look: 'invite', disabled: true },
  outgoing: { children: 'Запрос в друзья отправлен', icon: Clock, disabled: true },
  incoming: { children: 'Принять заявку в друзья', icon: UserPlus },
  none: { children: 'Добавить в друзья', icon: UserPlus },
} satisfies Record<FriendStatus, ButtonProps>;

export function PersonActions({ userId, onClose }: { userId: string; onClose: () => void }) {
  const { go, openDirectChat } = useFrame();
  const { busy, isRequesting, addFriend } = useWideFriendActions();
  const status = useFriendStatus(userId);

  const write = () => {
    onClose();
    // The drawer of this very chat may lie below, and would cover it.
    go({ kind: 'closeDrawer' });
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
