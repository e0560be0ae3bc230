import type { Friendship, RoomMember, User } from '../../protocol/records';

/** A typed username without its "@" and the blanks around it. */
export function readUsername(text: string): string {
  return text.trim().replace(/^@/, '');
}

/** As `filterPeople`, but a leading "@" is ignored. */
export function findPeople<Entry extends { user: User }>(people: readonly Entry[], query: string): Entry[] {
  return filterPeople(people, readUsername(query));
}

/** Matches the display name or the username; an empty text matches everybody. */
export function filterPeople<Entry extends { user: User }>(people: readonly Entry[], text: string): Entry[] {
  const wanted = text.trim().toLowerCase();
  return people.filter(({ user }) =>
    [user.displayName, user.username].some((name) => name.toLowerCase().includes(wanted)),
  );
}

/** Only friends can be invited: whoever has none learns here how to find them. */
export const NO_FRIENDS_YET = 'У вас пока нет друзей. Добавьте их во вкладке «Друзья».';

/** The friends who are not members of a room yet. */
export function findInvitable(friends: readonly Friendship[], members: readonly RoomMember[]): Friendship[] {
  const memberIds = new Set(members.map(({ id }) => id));
  return friends.filter(({ user }) => !memberIds.has(user.id));
}
