import { useState } from 'react';
import type { Room } from '../../../../protocol/records';
import type { RoomActions } from '../../../chat/actions/roomActions';
import { showNotice } from '../../../widgets/notices/notices';
import { useAction } from '../../../widgets/notices/useAction';

export type RoomExit = 'leave' | 'delete';

/** Leaving or deleting a room: `exit` is the one that waits for confirmation. */
export function useRoomExit(roomActions: RoomActions) {
  const [exit, setExit] = useState<RoomExit | null>(null);
  const { busy, attempt } = useAction();

  const leave = async () => {
    await roomActions.leaveGroupRoom();
    showNotice('Вы покинули группу', 'success');
  };
  const remove = async ({ type }: Room) => {
    await roomActions.deleteRoomPermanently();
    showNotice(type === 'dm' ? 'Диалог удалён' : 'Группа удалена', 'success');
  };
  const confirmExit = (room: Room, failures: Record<RoomExit, string>) =>
    exit === 'leave' ? attempt(leave, failures.leave) : attempt(() => remove(room), failures.delete);

  return { exit, setExit, busy, confirmExit };
}
