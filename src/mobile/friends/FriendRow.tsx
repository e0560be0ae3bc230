/*
 * Renders one friend as a person row with buttons for chatting, inviting and removing below or
 * beside it. Opening the profile or the chat goes straight to the frame, while removal and
 * invitation are handed to the parent, which has to ask further questions. The component is
 * memoized, so the parent should pass callbacks that keep their identity; FriendsScreen passes its
 * state setters, which do.
 */
import { UserMinus } from 'lucide-react';
import { memo } from 'react';
import type { Friendship } from '../../../protocol/records';
import { haptic } from '../../core/native/haptic';
import { avatarOfUser, PersonRow } from '../../people/PersonRow';
import { Button } from '../../widgets/kit/Button';
import { IconButton } from '../../widgets/kit/IconButton';
import { useFrame } from '../frame';
import css from './FriendRow.module.css';

interface FriendRowProps {
  friendship: Friendship;
  /**
   * Only announces the wish: nothing is removed until the parent has had it confirmed.
   */
  onRemove: (friendship: Friendship) => void;
  onInvite: (friendship: Friendship) => void;
}

/** A friend, with the actions in a second line. */
export const FriendRow = memo(function FriendRow({ friendship, onRemove, onInvite }: FriendRowProps) {
  const { openDirectChat, openUserProfile } = useFrame();
  const { user } = friendship;

  // Turns an action into a click handler that gives the haptic signal first. The result is
  // dropped, so an action that returns a promise is not awaited here.
  const withHaptic = (action: () => unknown) => () => {
    haptic();
    void action();
  };

  return (
    <div className={css.friend}>
      <PersonRow
        avatar={{ ...avatarOfUser(user), online: user.online, size: 52 }}
        name={user.displayName}
        isDev={user.isDev}
        about={`@${user.username}`}
        status={user.online ? <b>В сети</b> : 'Не в сети'}
        onClick={() => openUserProfile(user)}
        actions={
          <IconButton
            icon={UserMinus}
            label={`Удалить ${user.displayName} из друзей`}
            title="Удалить из друзей"
            className={css.remove}
            onClick={withHaptic(() => onRemove(friendship))}
          />
        }
      />
      <div className={css.actions}>
        <Button size="small" onClick={withHaptic(() => openDirectChat(user.id))}>
          Чат
        </Button>
        <Button
          size="small"
          look="plain"
          data-qel-invite-friend-btn="true"
          onClick={withHaptic(() => onInvite(friendship))}
        >
          В беседу
        </Button>
      </div>
    </div>
  );
});
