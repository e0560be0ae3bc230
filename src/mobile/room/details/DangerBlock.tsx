import { LogOut, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { Room } from '../../../../protocol/records';
import type { RoomActions, RoomRights } from '../../../chat/actions/roomActions';
import { haptic } from '../../../core/native/haptic';
import { Icon } from '../../../widgets/kit/Icon';
import { SheetItem } from '../../../widgets/kit/SheetItem';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { Question } from '../../Question';
import css from './DangerBlock.module.css';

interface DangerBlockProps {
  room: Room;
  rights: RoomRights;
  roomActions: RoomActions;
  onGone: () => void;
}

/** The ways out of a room, each with a question before. */
export function DangerBlock({ room, rights: { isGroup, canDelete }, roomActions, onGone }: DangerBlockProps) {
  const userId = useSessionState(({ user }) => user?.id);
  const [farewell, setFarewell] = useState<'leave' | 'delete' | null>(null);
  const [isBusy, setBusy] = useState(false);
  const isDirect = room.type === 'dm';
  if (!isGroup && !canDelete) return null;

  const confirm = async () => {
    haptic(farewell === 'leave' ? 25 : 30);
    setBusy(true);
    const isGone = await (farewell === 'leave' ? roomActions.leave() : roomActions.deleteRoom());
    setBusy(false);
    if (isGone) onGone();
  };
  const question = () => {
    const name = `«${room.displayName}»`;
    if (farewell === 'leave') {
      const handover = room.createdBy === userId ? ' Права владельца перейдут другому участнику.' : '';
      return `Точно покинуть группу ${name}?${handover}`;
    }
    if (isDirect) return `Точно удалить диалог с ${name} и всю переписку для обоих участников?`;
    return `Вы уверены, что хотите удалить группу ${name} для всех участников?`;
  };

  return (
    <div className={css.block}>
      {farewell ? (
        <Question
          confirmLabel={farewell === 'leave' ? 'Да, выйти' : 'Да, удалить'}
          busy={isBusy}
          onCancel={() => setFarewell(null)}
          onConfirm={confirm}
        >
          {question()}
        </Question>
      ) : (
        <>
          {isGroup && (
            <SheetItem
              danger
              icon={<Icon of={LogOut} size={20} />}
              label="Покинуть группу"
              onClick={() => setFarewell('leave')}
            />
          )}
          {canDelete && (
            <SheetItem
              danger
              icon={<Icon of={Trash2} size={20} />}
              label={isDirect ? 'Удалить диалог навсегда' : 'Удалить группу навсегда'}
              onClick={() => setFarewell('delete')}
            />
          )}
        </>
      )}
    </div>
  );
}
