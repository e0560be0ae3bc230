import { useMemo } from 'react';
import type { Room } from '../../protocol/records';
import { excerpt } from '../core/excerpt';
import type { FailureTexts } from '../core/failure';
import type { Session } from '../core/session/session';
import { showFailure, showNotice } from '../widgets/notices/notices';
import { useSession } from '../widgets/session/SessionProvider';
import { type Frame, useFrame } from './frame';

export interface RoomConfirmations {
  confirmLeaveGroup(room: Room): void;
  confirmDeleteDirectChat(room: Room): void;
}

/** The two ways out of a room. Each asks first and reports its result. The functions are stable. */
export function useRoomConfirmations(): RoomConfirmations {
  const session = useSession();
  const { confirm } = useFrame();
  return useMemo(() => createRoomConfirmations(session, confirm), [session, confirm]);
}

export function createRoomConfirmations(session: Session, confirm: Frame['confirm']): RoomConfirmations {
  return {
    confirmLeaveGroup: (room) =>
      confirm({
        roomId: room.id,
        title: `Покинуть группу «${excerpt(room.displayName)}»?`,
        description: describeLeaving(room, session.store.getState().user?.id),
        confirmLabel: 'Покинуть',
        onConfirm: () =>
          report(session.leaveRoom(room.id), `Вы вышли из группы «${excerpt(room.displayName)}»`, {
            refused: 'Не удалось покинуть группу',
            unreachable: 'Ошибка соединения при выходе из группы',
          }),
      }),
    confirmDeleteDirectChat: (room) =>
      confirm({
        roomId: room.id,
        title: `Удалить диалог с «${excerpt(room.displayName)}»?`,
        description: 'Вся история переписки будет безвозвратно удалена для обоих участников.',
        confirmLabel: 'Удалить',
        onConfirm: () =>
          report(session.deleteRoom(room.id), 'Диалог удалён', {
            refused: 'Не удалось удалить диалог',
            unreachable: 'Ошибка соединения при удалении диалога',
          }),
      }),
  };
}

function describeLeaving({ createdBy, memberCount }: Room, userId: string | undefined): string {
  if (createdBy !== userId) return 'Чтобы вернуться позже, потребуется повторное приглашение.';
  return (memberCount ?? 2) <= 1
    ? 'Вы единственный участник — при выходе группа и вся переписка будут удалены.'
    : 'Вы создатель этой группы. После выхода права владельца автоматически перейдут другому участнику.';
}

function report(request: Promise<void>, success: string, failure: FailureTexts): Promise<void> {
  return request.then(
    () => showNotice(success),
    (error) => showFailure(error, failure),
  );
}
