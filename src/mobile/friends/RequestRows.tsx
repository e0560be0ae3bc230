import { Check, X } from 'lucide-react';
import type { Friendship } from '../../../protocol/records';
import { haptic } from '../../core/native/haptic';
import { Button } from '../../widgets/kit/Button';
import { IconButton } from '../../widgets/kit/IconButton';
import { showNotice } from '../../widgets/notices/notices';
import { PersonRow } from '../../widgets/people/PersonRow';
import { useSession } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import css from './RequestRows.module.css';

interface RequestRowProps {
  request: Friendship;
}

function useResponse({ friendshipId }: Friendship) {
  const session = useSession();
  const { attempt } = useFrame();
  return (action: 'accept' | 'reject') => {
    haptic();
    void attempt(async () => {
      await session.friendRespond(friendshipId, action);
      showNotice(action === 'accept' ? 'Заявка принята!' : 'Заявка отклонена');
    }, 'Ошибка');
  };
}

/** Someone waits for an answer: the only cards in the list. */
export function IncomingRequestRow({ request }: RequestRowProps) {
  const { openUser } = useFrame();
  const respond = useResponse(request);
  const { user } = request;

  return (
    <PersonRow
      className={css.incoming}
      avatar={{ url: user.avatarUrl, name: user.displayName, frameId: user.profileStyle?.frameId, size: 48 }}
      name={user.displayName}
      about={`@${user.username}`}
      onClick={() => openUser(user)}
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

export function OutgoingRequestRow({ request }: RequestRowProps) {
  const { openUser } = useFrame();
  const respond = useResponse(request);
  const { user } = request;

  return (
    <PersonRow
      className={css.outgoing}
      avatar={{ url: user.avatarUrl, name: user.displayName, size: 40 }}
      name={user.displayName}
      about={`@${user.username} • Ожидание`}
      onClick={() => openUser(user)}
      actions={
        <Button size="small" onClick={() => respond('reject')}>
          Отмена
        </Button>
      }
    />
  );
}
