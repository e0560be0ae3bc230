/*
 * Asks for confirmation before a friend is removed, and shows the progress on the confirming
 * button. The request runs through the shared friend actions, whose busy state also blocks the
 * sheet's own closing.
 */
import type { Friendship } from '../../../protocol/records';
import { haptic } from '../../core/native/haptic';
import { useFriendActions } from '../../people/useFriendActions';
import { Sheet } from '../../widgets/panels/Sheet';
import { Question } from '../Question';
import { friendWording } from './friendWording';

export function RemoveFriendSheet({ friendship, onClose }: { friendship: Friendship; onClose: () => void }) {
  const { busy, removeFriend } = useFriendActions(friendWording);
  const { user } = friendship;

  const remove = async () => {
    haptic(25);
    // The sheet closes only on a truthy result; otherwise the question stays and can be confirmed
    // again.
    if (await removeFriend(friendship)) onClose();
  };

  return (
    <Sheet open onClose={() => busy || onClose()} title="Удалить из друзей">
      <Question
        confirmLabel={busy ? 'Удаление...' : 'Удалить из друзей'}
        busy={busy}
        onCancel={onClose}
        onConfirm={remove}
      >
        Вы уверены, что хотите удалить <b>{user.displayName}</b> (@{user.username}) из списка друзей?
      </Question>
    </Sheet>
  );
}
