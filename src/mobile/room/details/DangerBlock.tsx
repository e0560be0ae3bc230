/*
 * Offers the ways out of a room as rows, and swaps them for a question once one is tapped. `exit`
 * from `useRoomExit` decides what is on screen: null shows the rows, 'leave' or 'delete' shows the
 * matching question. Confirming runs that action through `confirmExit`, and `onGone` is called
 * only if it reports success. After a failure `exit` keeps its value, so the question stays open
 * for another try or a cancel.
 */
import { LogOut, Trash2 } from 'lucide-react';
import { useStore } from 'zustand';
import type { Room } from '../../../../protocol/records';
import type { RoomActions, RoomRights } from '../../../chat/actions/roomActions';
import { haptic } from '../../../core/native/haptic';
import { Icon } from '../../../widgets/kit/Icon';
import { SheetItem } from '../../../widgets/panels/SheetItem';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { Question } from '../../Question';
import css from './DangerBlock.module.css';
import { leaveQuestion, useRoomExit } from './useRoomExit';

interface DangerBlockProps {
  room: Room;
  rights: RoomRights;
  roomActions: RoomActions;
  onGone: () => void;
}

/** Leaving and deleting the room, each after a confirmation. */
export function DangerBlock({ room, rights: { isGroup, canDeleteRoom }, roomActions, onGone }: DangerBlockProps) {
  const userId = useSessionState(({ user }) => user?.id);
  const { exit, setExit, busy, confirmExit } = useRoomExit(roomActions);
  // The whole state is taken, not just the list in it, because `leaveQuestion` hands it on to
  // `isLastPerson`.
  const members = useStore(roomActions.store);
  const isDirect = room.type === 'dm';
  // This return has to stay below the hooks: React needs them called in the same order on each
  // render, also when nothing is shown.
  if (!isGroup && !canDeleteRoom) return null;

  const confirm = async () => {
    haptic(exit === 'leave' ? 25 : 30);
    const isGone = await confirmExit(room, {
      leave: 'Ошибка выхода из группы',
      delete: isDirect ? 'Ошибка удаления диалога' : 'Ошибка удаления группы',
    });
    if (isGone) onGone();
  };
  // Called only while `exit` is set. Whatever isn't 'leave' is worded as a deletion, with separate
  // texts for a direct chat and a group.
  const question = () => {
    if (exit === 'leave') return leaveQuestion(room, room.createdBy === userId, members);
    const name = `«${room.displayName}»`;
    if (isDirect) return `Точно удалить диалог с ${name} и всю переписку для обоих участников?`;
    return `Вы уверены, что хотите удалить группу ${name} для всех участников?`;
  };

  return (
    <div className={css.block}>
      {exit ? (
        <Question
          confirmLabel={exit === 'leave' ? 'Да, выйти' : 'Да, удалить'}
          busy={busy}
          onCancel={() => setExit(null)}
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
              onClick={() => setExit('leave')}
            />
          )}
          {canDeleteRoom && (
            <SheetItem
              danger
              icon={<Icon of={Trash2} size={20} />}
              label={isDirect ? 'Удалить диалог навсегда' : 'Удалить группу навсегда'}
              onClick={() => setExit('delete')}
            />
          )}
        </>
      )}
    </div>
  );
}
