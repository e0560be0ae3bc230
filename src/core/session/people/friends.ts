/*
 * Keeps the friend lists in the store current, and handles friend requests, search and the lookup
 * of a person. Lists are loaded through the session's retries, and an accepted answer replaces all
 * three at once. Sending or answering a friend request loads them again. Two shared variables, the
 * last count of incoming requests and a flag for a reported change, help decide whether the newest
 * request is announced.
 */
import type { Room, WireRoom } from '../../../../protocol/records';
import { normalizeRooms } from '../../../../protocol/room';
import { readText } from '../../../../protocol/untrusted';
import { normalizeFriendships, normalizeUser, normalizeUsers } from '../../../../protocol/user';
import { createLatest } from '../../tools/latest';
import { announceFriendRequest } from '../events/announcements';
import type { Session } from '../session';
import type { SessionCore } from '../sessionContext';

export interface FriendActions extends Pick<Session, 'friendRequest' | 'friendRespond' | 'search' | 'fetchUser'> {
  /**
   * Repeated until it succeeds, and settles with the first try. `hasChanged`: a request that wasn't there before gets a
   * notification.
   */
  loadFriends(hasChanged?: boolean): Promise<void>;
  /** Logout: the next person's first list announces nothing. */
  forgetRequests(): void;
}

export function createFriendActions(core: SessionCore, readRoom: (wire: WireRoom) => Promise<Room>): FriendActions {
  const { environment, store } = core;
  const { apiFetch } = environment.server;
  /** Unknown until the first list is there. */
  let knownRequests: number | null = null;
  /** The lists have changed since the ones that are here. */
  let isOutdated = false;
  const requests = createLatest();

  const ownId = () => store.getState().user?.id ?? '';

  const loadFriends: FriendActions['loadFriends'] = (hasChanged = false) => {
    // Once set, the flag stays: a later call without a change must not cancel the notification
    // that an earlier one asked for.
    isOutdated ||= hasChanged;
    return core.retries.run('friends', fetchFriends);
  };

  const fetchFriends = async () => {
    const userId = ownId();
    if (!userId) return;
    const request = requests.begin();
    // Noted before the request. If the first change is reported while it is under way, the answer
    // may not have it yet, so the flag stays up for the next load.
    const knowsChange = isOutdated;
    try {
      const lists = await apiFetch(`/api/friends?userId=${encodeURIComponent(userId)}`);
      // An answer for somebody who is no longer signed in, or one that isn't accepted, touches
      // neither the store nor the two variables.
      if (ownId() !== userId || !request.accept()) return;

      const state = store.getState();
      const known = [...state.friends, ...state.incoming, ...state.outgoing];
      const friends = normalizeFriendships(lists.friends, known);
      const incoming = normalizeFriendships(lists.incomingRequests, known);
      const outgoing = normalizeFriendships(lists.outgoingRequests, known);
      const newest = incoming[0];
      // The server cuts a long list: then it has no more entries than before.
      const isKnown = state.incoming.some(({ friendshipId }) => friendshipId === newest?.friendshipId);
      // With 2 known requests, a list of 3 is news by its count. If one went and another came, the
      // count is still 2, but the newest one's id is missing from the old list, so that is news
      // too.
      const hasNew = knownRequests !== null && (incoming.length > knownRequests || !isKnown);
      const isShellAsleep = environment.shell.isNative && !environment.visibility.isForeground();
      // The check for a newest entry matters: an empty list matches no old entry and so counts as
      // new above.
      if (isOutdated && newest && hasNew && !isShellAsleep) environment.notify(announceFriendRequest(newest));
      if (knowsChange) isOutdated = false;
      knownRequests = incoming.length;
      store.setState({ friends, incoming, outgoing, friendsPhase: 'ready' });
    } catch (error) {
      // Lists that are already there stay in view when a reload fails. The error is thrown on, so
      // that the retries learn of it.
      if (store.getState().friendsPhase !== 'ready') store.setState({ friendsPhase: 'failed' });
      throw error;
    }
  };

  return {
    loadFriends,
    forgetRequests: () => {
      // Null and not 0: measured against 0, a first list with any request in it would count as
      // news.
      knownRequests = null;
      isOutdated = false;
    },

    friendRequest: async (target) => {
      const { message } = await apiFetch('/api/friends/request', { userId: ownId(), ...target });
      void loadFriends();
      return readText(message) || core.getPolicy().texts.friendRequestSent;
    },
    friendRespond: async (friendshipId, action) => {
      await apiFetch('/api/friends/respond', { userId: ownId(), friendshipId, action });
      // Waits for the new lists, but the server has already taken the answer, so a failed reload
      // doesn't make it look refused.
      await loadFriends().catch(() => undefined);
    },

    search: async (query, signal) => {
      const parameters = new URLSearchParams({ q: query, userId: ownId() });
      const found = await apiFetch(`/api/search?${parameters}`, undefined, 'GET', signal);
      const { rooms } = store.getState();
      const foundRooms = normalizeRooms(found.rooms, rooms);
      const isFound = (room: Room) => foundRooms.some(({ id }) => id === room.id) || matches(room, query);
      // The listed record is readable and current, the server's is neither.
      const unlisted = foundRooms.filter((wire) => !rooms.some(({ id }) => id === wire.id));
      // Listed rooms come first in the store's order, then the others in the server's. If reading
      // one of those fails, the whole search does.
      const results = [...rooms.filter(isFound), ...(await Promise.all(unlisted.map(readRoom)))];
      return {
        rooms: core.getPolicy().searchOrder === 'server' ? putFirst(foundRooms, results) : results,
        users: normalizeUsers(found.users),
      };
    },

    fetchUser: async (userId) => {
      try {
        const { user } = await apiFetch(`/api/users/${encodeURIComponent(userId)}`);
        const known = store.getState().friends.find((friend) => friend.user.id === userId);
        return user ? normalizeUser(user, known?.user) : null;
      } catch {
        // The caller can't tell a failed request from an unknown person: both give null.
        return null;
      }
    },
  };
}

/** The rooms named in `leading` come first, in its order; the others keep theirs. */
function putFirst(leading: readonly { id: string }[], rooms: readonly Room[]): Room[] {
  // If the leading ids are b, a and the rooms are a, c, b, their places are 1, 2 and 0, which
  // gives b, a, c. Rooms without a place share the last one, and the sort keeps equals in their
  // order.
  const places = new Map(leading.map(({ id }, place) => [id, place]));
  const placeOf = ({ id }: Room) => places.get(id) ?? leading.length;
  return [...rooms].sort((one, other) => placeOf(one) - placeOf(other));
}

function matches({ type, displayName, name }: Room, query: string): boolean {
  const text = query.trim().replace(/^@/, '').toLowerCase();
  return (
    type !== 'dm' && text !== '' && [displayName, name].some((candidate) => candidate.toLowerCase().includes(text))
  );
}
