/*
 * Builds the confirmation questions for leaving a group and for deleting a direct chat, and
 * reports how the request ended. A question is an object placed in the frame's confirmation store;
 * its onConfirm starts the session call and turns the outcome into a notice. For an owner the
 * question appears at once and may be reworded when the member list arrives, provided that it is
 * still the one in the store.
 */
import { useMemo } from 'react';
import type { Room } from '../../protocol/records';
import { isLastPerson, LAST_PERSON_TEXT } from '../chat/actions/roomActions';
import type { FailureTexts } from '../core/failure';
import type { Session } from '../core/session/session';
import { excerpt } from '../core/tools/excerpt';
import { showFailure, showNotice } from '../widgets/notices/notices';
import { useSession } from '../widgets/session/SessionProvider';
import { type ConfirmRequest, type Frame, useFrame } from './frame';

export interface RoomConfirmations {
  confirmLeaveGroup(room: Room): void;
  confirmDeleteDirectChat(room: Room): void;
}

/** The two ways out of a room. Each asks first and reports its result. The functions are stable. */
export function useRoomConfirmations(): RoomConfirmations {
  const session = useSession();
  const { confirmation } = useFrame();
  // The functions are rebuilt only if the session or the confirmation store is replaced.
  return useMemo(() => createRoomConfirmations(session, confirmation), [session, confirmation]);
}

export function createRoomConfirmations(session: Session, confirmation: Frame['confirmation']): RoomConfirmations {
  // `true` replaces the state instead of merging into it. Merging would store a copy, and the
  // identity check in warnIfLastPerson would then never match.
  const confirm = (request: ConfirmRequest) => confirmation.setState(request, true);

  /** The room's member count includes bots: only the list tells whether somebody would inherit the group. */
  const warnIfLastPerson = async (room: Room, request: ConfirmRequest) => {
    const members = await session.roomMembers(room.id);
    // While the members were loading, the question may have been answered, cancelled or followed
    // by another one. Comparing the object itself catches all of these, even a second question
    // about the same room.
    if (confirmation.getState() !== request || !isLastPerson(room, { phase: 'ready', members })) return;
    // Only the description changes. The copy keeps the onConfirm of the first request, so
    // confirming does the same before and after.
    confirm({ ...request, description: LAST_PERSON_TEXT });
  };

  return {
    confirmLeaveGroup: (room) => {
      const isOwner = room.createdBy === session.store.getState().user?.id;
      // A count of 1 is the owner alone, so the last-person text can be shown at once. An owner
      // with one bot has a count of 2 and starts with the text about handing over;
      // warnIfLastPerson corrects it. A count of 0 is treated like a larger one.
      const request: ConfirmRequest = {
        roomId: room.id,
        title: `Покинуть группу «${excerpt(room.displayName)}»?`,
        description: isOwner
          ? describeOwnerLeaving(room.memberCount === 1)
          : 'Чтобы вернуться позже, потребуется повторное приглашение.',
        confirmLabel: 'Покинуть',
        // The request to leave starts here, on confirmation. The returned promise lets the caller
        // wait until the notice is shown.
        onConfirm: () =>
          report(session.leaveRoom(room.id), `Вы вышли из группы «${excerpt(room.displayName)}»`, {
            refused: 'Не удалось покинуть группу',
            unreachable: 'Ошибка соединения при выходе из группы',
          }),
      };
      // Shown without waiting for the members, so a slow or failing list doesn't hold the question
      // back.
      confirm(request);
      // Without the list, the question stays as it is.
      if (isOwner) warnIfLastPerson(room, request).catch(() => undefined);
    },
    // Needs no second look at the members: the wording is the same for whoever asks.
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

/**
 * Takes the answer and not the room, so the caller decides how it knows that nobody else is left.
 */
export function describeOwnerLeaving(isLast: boolean): string {
  return isLast
    ? LAST_PERSON_TEXT
    : 'Вы создатель этой группы. После выхода права владельца автоматически перейдут другому участнику.';
}

/**
 * The promise it returns is fulfilled after a failed request too, because the failure has been
 * turned into a notice. A caller can't tell from it whether the request succeeded.
 */
function report(request: Promise<void>, success: string, failure: FailureTexts): Promise<void> {
  return request.then(
    () => showNotice(success),
    (error) => showFailure(error, failure),
  );
}
