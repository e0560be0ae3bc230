/*
 * Renders the three kinds of friendship row: a request received, a request sent and an accepted
 * friend. The rows hold no state of their own. Answers and removals go through
 * `useWideFriendActions`, while the profile, the direct chat and the removal question go through
 * the frame. Inviting is handed up to the parent by `onInvite`, so the dialog outlives the row
 * that asked for it.
 */
import { UserMinus, X } from 'lucide-react';
import { memo } from 'react';
import type { Friendship, User } from '../../../protocol/records';
import { Button } from '../../widgets/kit/Button';
import { classes } from '../../widgets/kit/classes';
import { IconButton } from '../../widgets/kit/IconButton';
import { useFrame } from '../frame';
import css from './FriendRows.module.css';
import { UserRow } from './UserRow';
import { useWideFriendActions } from './useWideFriendActions';

interface RowProps {
  friendship: Friendship;
}

export function IncomingRequestRow({ friendship: { friendshipId, user } }: RowProps) {
  const { respondFriendRequest } = useWideFriendActions();
  return (
    <li className={classes(css.card, css.incoming)}>
      <UserRow user={user} size={44} />
      <div className={css.actions}>
        <Button
          size="small"
          look="primary"
          aria-label="Принять в друзья"
          title="Принять в друзья"
          onClick={() => respondFriendRequest(friendshipId, 'accept')}
        >
          Принять
        </Button>
        <IconButton
          size="small"
          icon={X}
          danger
          label="Отклонить заявку"
          title="Отклонить"
          onClick={() => respondFriendRequest(friendshipId, 'reject')}
        />
      </div>
    </li>
  );
}

/**
 * Withdrawing one's own request sends the same 'reject' as declining someone else's. The
 * friendship id alone tells which request is meant.
 */
export function OutgoingRequestRow({ friendship: { friendshipId, user } }: RowProps) {
  const { respondFriendRequest } = useWideFriendActions();
  return (
    <li className={css.card}>
      <UserRow user={user} size={40} status="Ожидание" />
      <div className={css.actions}>
        <Button size="small" onClick={() => respondFriendRequest(friendshipId, 'reject')}>
          Отменить
        </Button>
      </div>
    </li>
  );
}

/**
 * `memo` skips a row whose `friendship` and `onInvite` are the same references as before. A parent
 * that passes a new inline function on each render would undo that for the whole list.
 */
export const FriendRow = memo(function FriendRow({ friendship, onInvite }: RowProps & { onInvite(user: User): void }) {
  const { confirm, openDirectChat } = useFrame();
  const { removeFriend } = useWideFriendActions();
  const { user } = friendship;

  // Only asks; nothing is removed until the question is confirmed. It carries no `roomId`, so the
  // frame doesn't withdraw it when a room leaves the list.
  const confirmRemoval = () =>
    confirm({
      title: `Удалить @${user.username} из друзей?`,
      description: 'Вы всегда сможете отправить заявку в друзья повторно.',
      confirmLabel: 'Удалить',
      cancelLabel: 'Отмена',
      // The result of `removeFriend` is returned, not dropped, so that whoever runs `onConfirm`
      // can wait for the removal to end.
      onConfirm: () => removeFriend(friendship),
    });

  return (
    <li className={css.card}>
      <UserRow
        user={user}
        size={48}
        online={user.online}
        isDev={user.isDev}
        status={user.online ? <b>В сети</b> : 'Не в сети'}
        actions={
          <IconButton
            className={css.remove}
            size="small"
            icon={UserMinus}
            danger
            label="Удалить из друзей"
            onClick={confirmRemoval}
          />
        }
      />
      <div className={css.actions}>
        <Button size="small" look="plain" title="Пригласить друга в беседу" onClick={() => onInvite(user)}>
          В беседу
        </Button>
        <Button size="small" title="Написать личное сообщение" onClick={() => openDirectChat(user.id)}>
          Написать
        </Button>
      </div>
    </li>
  );
});
