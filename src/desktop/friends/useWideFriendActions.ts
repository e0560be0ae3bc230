/*
 * Supplies the shared friend operations with the texts of the wide layout and sends their status
 * messages to the sidebar's notice.
 */
import { excerpt } from '../../core/tools/excerpt';
import { type FriendActions, type FriendWording, useFriendActions } from '../../people/useFriendActions';
import { useFrame } from '../frame';

const unreachable = 'Ошибка соединения с сервером';
/**
 * Shared by answering a request and removing a friend, so both failures read the same.
 */
const listNotUpdated = { refused: 'Не удалось обновить список друзей', unreachable };

/**
 * `satisfies` checks the shape yet keeps the exact type, so `InviteFriends` can use `invited` and
 * `invitationFailed` directly, without the hook. `showStatus` is absent because it needs the
 * frame.
 */
export const friendWording = {
  requestFailed: { refused: 'Не удалось отправить запрос', unreachable },
  responseFailed: listNotUpdated,
  removed: ({ username }) => `@${username} удалён из друзей`,
  removalFailed: listNotUpdated,
  invited: ({ username }, { displayName }) => `Друг @${username} добавлен в беседу «${excerpt(displayName)}»!`,
  invitationFailed: { refused: 'Не удалось пригласить друга в беседу', unreachable },
} satisfies FriendWording;

/** Requests and invitations report in the sidebar's notice. */
export function useWideFriendWording(): FriendWording {
  const { showSidebarNotice } = useFrame();
  return { ...friendWording, showStatus: showSidebarNotice };
}

/** The friend operations in this layout's words. */
export function useWideFriendActions(): FriendActions {
  return useFriendActions(useWideFriendWording());
}
