/*
 * Keeps track of which way out of a room was chosen and carries it out once confirmed. Choosing
 * only sets `exit`; nothing is sent until `confirmExit` runs the matching action through
 * `attempt`, which resolves to whether it succeeded.
 */
import { useState } from 'react';
import type { Room } from '../../../../protocol/records';
import {
  isLastPerson,
  LAST_PERSON_TEXT,
  type RoomActions,
  type RoomMembersState,
} from '../../../chat/actions/roomActions';
import { showNotice } from '../../../widgets/notices/notices';
import { useAction } from '../../../widgets/notices/useAction';

export type RoomExit = 'leave' | 'delete';

/**
 * Has no full stop of its own; `leaveQuestion` adds it.
 */
export const HANDOVER = 'Права владельца перейдут другому участнику';

/**
 * Only an owner gets a second sentence: either that nobody else is left, or that ownership passes
 * on.
 */
export function leaveQuestion(room: Room, isOwner: boolean, members: RoomMembersState): string {
  const question = `Точно покинуть группу «${room.displayName}»?`;
  if (!isOwner) return question;
  return `${question} ${isLastPerson(room, members) ? LAST_PERSON_TEXT : `${HANDOVER}.`}`;
}

/** Leaving or deleting a room: `exit` is the one that waits for confirmation. */
export function useRoomExit(roomActions: RoomActions) {
  const [exit, setExit] = useState<RoomExit | null>(null);
  const { busy, attempt } = useAction();

  // The notice comes after the wait, so a failed request throws past it and success isn't
  // announced.
  const leave = async () => {
    await roomActions.leaveGroupRoom();
    showNotice('Вы покинули группу', 'success');
  };
  const remove = async ({ type }: Room) => {
    await roomActions.deleteRoomPermanently();
    showNotice(type === 'dm' ? 'Диалог удалён' : 'Группа удалена', 'success');
  };
  // Call this only while `exit` is set, since any value but 'leave' takes the deleting branch. It
  // leaves `exit` as it is.
  const confirmExit = (room: Room, failures: Record<RoomExit, string>) =>
    exit === 'leave' ? attempt(leave, failures.leave) : attempt(() => remove(room), failures.delete);

  return { exit, setExit, busy, confirmExit };
}
