/*
 * Offers to leave or delete one chat and carries it out after a question. The state named exit
 * drives the sheet: null shows the choices, 'leave' or 'delete' shows the matching question, and
 * cancelling returns to the choices. Rights decide which choices appear, and the list of members
 * decides how leaving is worded for the owner. The sheet closes after success or when its room
 * disappears from the session.
 */
import { LogOut, Trash2 } from 'lucide-react';
import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { Room } from '../../../protocol/records';
import { isLastPerson, roomRights } from '../../chat/actions/roomActions';
import { useChat } from '../../chat/ui/useChat';
import { haptic } from '../../core/native/haptic';
import { useRoom } from '../../rooms/useRoom';
import { Icon } from '../../widgets/kit/Icon';
import { Sheet } from '../../widgets/panels/Sheet';
import { SheetItem } from '../../widgets/panels/SheetItem';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { Question } from '../Question';
import { HANDOVER, leaveQuestion, useRoomExit } from '../room/details/useRoomExit';

/** Leaving or deleting a chat from the list, after a confirmation. */
export function RoomActionSheet({ roomId, onClose }: { roomId: string; onClose: () => void }) {
  // Looked up by id on each render, so a change to the room reaches the open sheet, and its
  // removal shows up as a missing value.
  const room = useRoom(roomId);
  const user = useSessionState((state) => state.user);
  const { roomActions } = useChat().conversation(roomId);
  const { exit, setExit, busy, confirmExit } = useRoomExit(roomActions);
  const members = useStore(roomActions.store);
  // The room's member count includes bots: only the list tells whether somebody would inherit the group.
  useEffect(() => roomActions.open(), [roomActions]);
  const isGone = !room;
  // Otherwise the sheet would reappear when the user is invited to the room again.
  useEffect(() => {
    // Runs for a removal from elsewhere as well as for one's own. The parent holds the id, so
    // returning null would hide the sheet but leave it set.
    if (isGone) onClose();
  }, [isGone, onClose]);
  // Stands below all hooks, because React needs the same hooks in the same order on each render,
  // also on the one where the room has vanished.
  if (!room || !user) return null;

  const { isGroup, canDeleteRoom } = roomRights(room, user);
  const isDirect = room.type === 'dm';
  const isOwner = room.createdBy === user.id;
  // Used for the owner alone; other members get a plain hint. An owner who is the last person is
  // told that the group and its messages will be deleted, any other owner gets the handover text.
  const ownerHint = isLastPerson(room, members) ? 'Группа и вся переписка будут удалены' : HANDOVER;

  // A falsy result keeps the sheet and its question open, so the person can try again or cancel.
  // The two strings are the error texts for the two kinds of exit.
  const confirm = async () => {
    haptic(30);
    if (await confirmExit(room, { leave: 'Ошибка выхода', delete: 'Ошибка удаления' })) onClose();
  };

  // Dismissing is ignored while the request runs. A room without a display name falls back to a
  // general title.
  return (
    <Sheet open onClose={() => busy || onClose()} title={room.displayName || 'Действия'}>
      {exit ? (
        <Question
          confirmLabel={exit === 'leave' ? 'Выйти' : 'Удалить'}
          busy={busy}
          onCancel={() => setExit(null)}
          onConfirm={confirm}
        >
          {exit === 'leave' ? leaveQuestion(room, isOwner, members) : deleteQuestion(room)}
        </Question>
      ) : (
        <>
          {isGroup && (
            <SheetItem
              icon={<Icon of={LogOut} size={20} />}
              label="Покинуть группу"
              hint={isOwner ? ownerHint : 'Выйти из этого канала'}
              onClick={() => setExit('leave')}
            />
          )}
          {canDeleteRoom && (
            <SheetItem
              danger
              icon={<Icon of={Trash2} size={20} />}
              label={isDirect ? 'Удалить диалог' : 'Удалить группу'}
              hint={isDirect ? 'Удалить переписку для обоих участников' : 'Удалить группу и историю'}
              onClick={() => setExit('delete')}
            />
          )}
        </>
      )}
    </Sheet>
  );
}

/**
 * The wording follows the type: a 'dm' named Анна gives «диалог с «Анна»», any other type is
 * called a group.
 */
function deleteQuestion({ type, displayName }: Room): string {
  return `Точно удалить ${type === 'dm' ? 'диалог с' : 'группу'} «${displayName}» и всю переписку?`;
}
