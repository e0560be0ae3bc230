/*
 * Holds the Russian texts for friend actions in two sets. The second spreads the first and
 * replaces three texts, so a change to one of the others reaches both.
 */
import type { FriendWording } from '../../people/useFriendActions';

export const friendWording = {
  requestFailed: 'Ошибка отправки запроса',
  accepted: 'Заявка принята!',
  rejected: 'Заявка отклонена',
  responseFailed: 'Ошибка',
  removed: ({ username }) => `@${username} удалён из друзей`,
  removalFailed: 'Не удалось удалить из друзей',
  invited: ({ username }, { displayName }) => `@${username} приглашён в «${displayName}»`,
  invitationFailed: 'Не удалось пригласить друга в беседу',
} satisfies FriendWording;

/** For the friend button of a user's card. */
export const cardFriendWording = {
  ...friendWording,
  requestFailed: 'Ошибка запроса',
  accepted: 'Заявка в друзья принята',
  responseFailed: 'Ошибка запроса',
} satisfies FriendWording;
