/*
 * Draws one pending friend request as a person row, either with decline and accept buttons for a
 * request that came in or with a single cancel button for one that was sent. A tap on the row
 * itself opens the other person's profile through the frame. Both rows get their answer function
 * from one shared hook, so they give the same haptic feedback and use the same wording for the
 * outcome.
 */
import { Check, X } from 'lucide-react';
import type { Friendship } from '../../../protocol/records';
import { haptic } from '../../core/native/haptic';
import { avatarOfUser, PersonRow } from '../../people/PersonRow';
import { useFriendActions } from '../../people/useFriendActions';
import { Button } from '../../widgets/kit/Button';
import { IconButton } from '../../widgets/kit/IconButton';
import { useFrame } from '../frame';
import { friendWording } from './friendWording';
import css from './RequestRows.module.css';

interface RequestRowProps {
  request: Friendship;
}

/**
 * Binds the friendship id, so that a button only has to name its answer. This calls another hook,
 * so use it at the top level of a row and not inside a click handler.
 */
function useResponse({ friendshipId }: Friendship) {
  const { respondFriendRequest } = useFriendActions(friendWording);
  return (action: 'accept' | 'reject') => {
    haptic();
    // The promise is dropped on purpose: the row does not wait for the result, and the texts for
    // the outcome went to `useFriendActions` with `friendWording`.
    void respondFriendRequest(friendshipId, action);
  };
}

/** The only rows drawn as cards, since they need an answer. */
export function IncomingRequestRow({ request }: RequestRowProps) {
  const { openUserProfile } = useFrame();
  const respond = useResponse(request);
  const { user } = request;

  return (
    <PersonRow
      className={css.incoming}
      avatar={{ ...avatarOfUser(user), size: 48 }}
      name={user.displayName}
      about={`@${user.username}`}
      onClick={() => openUserProfile(user)}
      actions={
        <>
          <IconButton
            look="raised"
            icon={X}
            label={`Отклонить заявку от @${user.username}`}
            title="Отклонить"
            onClick={() => respond('reject')}
          />
          <IconButton
            look="main"
            icon={Check}
            label={`Принять заявку от @${user.username}`}
            title="Принять"
            onClick={() => respond('accept')}
          />
        </>
      }
    />
  );
}

/**
 * Withdrawing a request has no action of its own. The cancel button sends 'reject' with the
 * friendship id, just as the decline button of an incoming request does.
 */
export function OutgoingRequestRow({ request }: RequestRowProps) {
  const { openUserProfile } = useFrame();
  const respond = useResponse(request);
  const { user } = request;

  return (
    <PersonRow
      className={css.outgoing}
      avatar={{ url: user.avatarUrl, name: user.displayName, size: 40 }}
      name={user.displayName}
      about={`@${user.username}`}
      status="Ожидание"
      onClick={() => openUserProfile(user)}
      actions={
        <Button size="small" onClick={() => respond('reject')}>
          Отмена
        </Button>
      }
    />
  );
}
