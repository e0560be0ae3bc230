import { LogOut, Trash2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { Room } from '../../../protocol/records';
import { roomRights } from '../../chat/actions/roomActions';
import { useChat } from '../../chat/ui/useChat';
import { haptic } from '../../core/native/haptic';
import { useRoom } from '../../rooms/useRoom';
import { Icon } from '../../widgets/kit/Icon';
import { Sheet } from '../../widgets/kit/Sheet';
import { SheetItem } from '../../widgets/kit/SheetItem';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { Question } from '../Question';

type Farewell = 'leave' | 'delete';

const HANDOVER = 'Права владельца перейдут другому участнику';

/** Leaving or deleting a chat from the list, with a question before. It goes when the room does. */
export function RoomActionSheet({ roomId, onClose }: { roomId: string; onClose: () => void }) {
  const room = useRoom(roomId);
  const user = useSessionState((state) => state.user);
  const { roomActions } = useChat().conversation(roomId);
  const [farewell, setFarewell] = useState<Farewell | null>(null);
  const [isBusy, setBusy] = useState(false);
  const isOver = !room;
  // Or it would be back as soon as somebody invites the person again.
  useEffect(() => {
    if (isOver) onClose();
  }, [isOver, onClose]);
  if (!room || !user) return null;

  const { isGroup, canDelete } = roomRights(room, user);
  const isDirect = room.type === 'dm';
  const isOwner = room.createdBy === user.id;

  const confirm = async () => {
    haptic(30);
    setBusy(true);
    const isGone = await (farewell === 'leave'
      ? roomActions.leave('Ошибка выхода')
      : roomActions.deleteRoom('Ошибка удаления'));
    setBusy(false);
    if (isGone) onClose();
  };

  return (
    <Sheet open onClose={() => isBusy || onClose()} title={room.displayName || 'Действия'}>
      {farewell ? (
        <Question
          confirmLabel={farewell === 'leave' ? 'Выйти' : 'Удалить'}
          busy={isBusy}
          onCancel={() => setFarewell(null)}
          onConfirm={confirm}
        >
          {askBefore(farewell, room, isOwner)}
        </Question>
      ) : (
        <>
          {isGroup && (
            <SheetItem
              icon={<Icon of={LogOut} size={20} />}
              label="Покинуть группу"
              hint={isOwner ? HANDOVER : 'Выйти из этого канала'}
              onClick={() => setFarewell('leave')}
            />
          )}
          {canDelete && (
            <SheetItem
              danger
              icon={<Icon of={Trash2} size={20} />}
              label={isDirect ? 'Удалить диалог' : 'Удалить группу'}
              hint={isDirect ? 'Удалить переписку для обоих участников' : 'Удалить группу и историю'}
              onClick={() => setFarewell('delete')}
            />
          )}
        </>
      )}
    </Sheet>
  );
}

function askBefore(farewell: Farewell, { type, displayName }: Room, isOwner: boolean): string {
  if (farewell === 'leave') return `Точно покинуть группу «${displayName}»?${isOwner ? ` ${HANDOVER}.` : ''}`;
  return `Точно удалить ${type === 'dm' ? 'диалог с' : 'группу'} «${displayName}» и всю переписку?`;
}
