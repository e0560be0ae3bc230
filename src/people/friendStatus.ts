/*
 * Works out how a user stands to the signed-in person by looking through the session's three
 * friend lists.
 */
import type { Friendship } from '../../protocol/records';
import type { SessionState } from '../core/session/sessionState';
import { useSessionState } from '../widgets/session/SessionProvider';

/** "outgoing" and "incoming" are requests that wait for an answer. */
export type FriendStatus = 'friends' | 'outgoing' | 'incoming' | 'none';

export type FriendLists = Pick<SessionState, 'friends' | 'incoming' | 'outgoing'>;

export function findFriendship(list: readonly Friendship[], userId: string): Friendship | undefined {
  return list.find(({ user }) => user.id === userId);
}

export function friendStatusOf(lists: FriendLists, userId: string): FriendStatus {
  // List names double as statuses and their order decides: somebody in both `friends` and
  // `incoming` counts as 'friends'.
  return (['friends', 'outgoing', 'incoming'] as const).find((list) => findFriendship(lists[list], userId)) ?? 'none';
}

export function useFriendStatus(userId: string): FriendStatus {
  // The selector yields a string, so list changes that leave the status alone do not redraw the
  // caller.
  return useSessionState((state) => friendStatusOf(state, userId));
}
