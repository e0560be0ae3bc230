import { useState } from 'react';
import type { Friendship } from '../../../protocol/records';
import { haptic } from '../../core/native/haptic';
import { Sheet } from '../../widgets/kit/Sheet';
import { showNotice } from '../../widgets/notices/notices';
import { useSession } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { Question } from '../Question';

export function RemoveFriendSheet({ friendship, onClose }: { friendship: Friendship; onClose: () => void }) {
  const session = useSession();
  const { attempt } = useFrame();
  const [isBusy, setBusy] = useState(false);
  const { user, friendshipId } = friendship;

  const remove = async () => {
    setBusy(true);
    haptic(25);
    const isRemoved = await attempt(async () => {
      await session.friendRespond(friendshipId, 'reject');
      showNotice(`@${user.username} удалён из друзей`);
    }, 'Не удалось удалить из друзей');
    setBusy(false);
    if (isRemoved) onClose();
  };

  return (
    <Sheet open onClose={() => isBusy || onClose()} title="Удалить из друзей">
      <Question
        confirmLabel={isBusy ? 'Удаление...' : 'Удалить из друзей'}
        busy={isBusy}
        onCancel={onClose}
        onConfirm={remove}
      >
        Вы уверены, что хотите удалить <b>{user.displayName}</b> (@{user.username}) из списка друзей?
      </Question>
    </Sheet>
  );
}
