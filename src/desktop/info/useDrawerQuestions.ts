/*
 * Builds the functions that ask before a member is removed, a group is left or a room is deleted.
 * Calling one only opens the frame's `confirm`; the request runs in `onConfirm` through `attempt`,
 * which clears the drawer's banner first and is given the texts for a failure. Leaving and
 * deleting hand the result of `attempt` back to the dialog, while a kick discards it.
 */
import type { Room, RoomMember } from '../../../protocol/records';
import { describeKick, isLastPerson, type RoomActions } from '../../chat/actions/roomActions';
import { excerpt } from '../../core/tools/excerpt';
import { showNotice } from '../../widgets/notices/notices';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { describeOwnerLeaving } from '../roomConfirmations';
import { type DrawerError, useDrawerAction } from './useDrawerError';

const KICK_FAILED = {
  refused: 'Не удалось исключить участника',
  unreachable: 'Ошибка соединения при исключении участника',
};
const LEAVE_FAILED = { refused: 'Не удалось покинуть группу', unreachable: 'Ошибка соединения при выходе из группы' };
const DELETE_FAILED = { refused: 'Не удалось удалить чат', unreachable: 'Ошибка соединения при удалении чата' };

/** What the drawer asks about first. A room that is left or deleted takes its drawer along. */
export function useDrawerQuestions(room: Room, roomActions: RoomActions, error: DrawerError) {
  const { confirm } = useFrame();
  const isCreator = useSessionState(({ user }) => user?.id === room.createdBy);
  const { attempt } = useDrawerAction(error);
  const name = excerpt(room.displayName);

  // A kick that resolves can still carry bad news: `describeKick` gives a text and a tone, and the
  // 'error' tone goes to the banner. `report` shows a notice too, so there is no second
  // `showNotice` in that case. A rejection isn't caught here and passes on to `attempt`.
  const kickRoomMember = async ({ id }: RoomMember) => {
    const { text, tone } = describeKick(await roomActions.kickRoomMember(id), 'Участник исключён из группы');
    if (tone === 'error') error.report(text);
    else showNotice(text, tone);
  };
  const describeLeaving = () => {
    if (!isCreator) return 'Вы перестанете получать сообщения и доступ к этой группе.';
    // `getState()` reads the store when the question is asked and doesn't subscribe to it, so the
    // text describes that moment and won't change in an open dialog.
    return describeOwnerLeaving(isLastPerson(room, roomActions.store.getState()));
  };

  return {
    // If the excerpt of the name comes out empty, the title falls back to a general word for a
    // member.
    confirmKick: (member: RoomMember) =>
      confirm({
        roomId: room.id,
        title: `Исключить ${excerpt(member.displayName) || 'участника'}?`,
        description: `Пользователь @${member.username} потеряет доступ к группе «${name}».`,
        confirmLabel: 'Исключить',
        // Nobody waits for the change of the room's key: the next member can be removed meanwhile.
        onConfirm: () => void attempt(() => kickRoomMember(member), KICK_FAILED, member.id),
      }),
    confirmLeave: () =>
      confirm({
        roomId: room.id,
        title: `Покинуть группу «${name}»?`,
        description: describeLeaving(),
        confirmLabel: 'Покинуть группу',
        onConfirm: () => attempt(roomActions.leaveGroupRoom, LEAVE_FAILED),
      }),
    // Serves dialogs and groups alike; only the title depends on the type.
    confirmDelete: () =>
      confirm({
        roomId: room.id,
        title: room.type === 'dm' ? `Удалить диалог с «${name}»?` : `Удалить группу «${name}»?`,
        description: 'Вся переписка и вложения в этом чате будут безвозвратно удалены.',
        confirmLabel: 'Удалить',
        onConfirm: () => attempt(roomActions.deleteRoomPermanently, DELETE_FAILED),
      }),
  };
}
