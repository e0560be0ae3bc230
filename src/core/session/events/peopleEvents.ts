/*
 * Applies news about people wherever the state holds a copy of them: direct rooms, message
 * previews, friends and requests in both directions. Presence and profile changes are merged into
 * those copies, while typing is kept as a list of typists per room. A profile change may also ask
 * for the open room to be loaded again or for the signed-in user to be merged.
 */
import type { Friendship, User } from '../../../../protocol/records';
import type { EventOf } from '../sessionEvent';
import type { SessionState } from '../sessionState';
import { type Change, type Effect, unchanged } from './change';
import { renameSender } from './openMessages';

export function updatePresence(state: SessionState, event: EventOf<'user:presence'>): Change {
  // Without lastSeen in the event the key is left out altogether; spreading an undefined value
  // would wipe the time already known.
  const presence = {
    online: event.online,
    ...(event.lastSeen === undefined ? {} : { lastSeen: event.lastSeen }),
  };
  return {
    state: {
      ...state,
      rooms: state.rooms.map((room) =>
        room.dmPeer?.id === event.userId ? { ...room, ...presence, dmPeer: { ...room.dmPeer, ...presence } } : room,
      ),
      friends: patchPeople(state.friends, event.userId, presence),
    },
    effects: [],
  };
}

/** A field that the event lacks stays as it was. */
export function updateUser(state: SessionState, event: EventOf<'user:updated'>): Change {
  // The event's kind is taken out because the rest is spread into user records.
  const { kind: _, ...patch } = event;
  const userId = patch.id;
  if (!userId) return unchanged(state);

  const effects: Effect[] = userId === state.user?.id ? [{ kind: 'mergeUser', patch }] : [];
  const rooms = state.rooms.map((listed) => {
    const last = listed.lastMessage;
    // This comes before the check for a direct room, so that previews in groups get the new name
    // too.
    const room = last?.senderId === userId ? { ...listed, lastMessage: renameSender(last, event) } : listed;
    if (room.dmPeer?.id !== userId) return room;
    // Only a key that is present and different counts. The messages on the screen are then loaded
    // again, since the key of the other side has changed.
    const hasNewKey = patch.publicKeyJwk !== undefined && patch.publicKeyJwk !== room.dmPeer.publicKeyJwk;
    if (hasNewKey && state.open?.roomId === room.id) effects.push({ kind: 'reloadOpenRoom' });
    return {
      ...room,
      displayName: patch.displayName ?? room.displayName,
      displayAvatar: patch.avatarUrl ?? room.displayAvatar,
      dmPeer: { ...room.dmPeer, ...patch },
    };
  });
  return {
    state: {
      ...state,
      rooms,
      friends: patchPeople(state.friends, userId, patch),
      incoming: patchPeople(state.incoming, userId, patch),
      outgoing: patchPeople(state.outgoing, userId, patch),
    },
    effects,
  };
}

/**
 * Returns the same list when the person isn't in it.
 */
function patchPeople(list: Friendship[], userId: string, patch: Partial<User>): Friendship[] {
  return list.some(({ user }) => user.id === userId)
    ? list.map((entry) => (entry.user.id === userId ? { ...entry, user: { ...entry.user, ...patch } } : entry))
    : list;
}

export function updateTyping(state: SessionState, event: EventOf<'typing:update'>): Change {
  const { roomId, user, isTyping } = event;
  const userId = user?.id || event.userId;
  if (!roomId || !userId) return unchanged(state);
  if (!isTyping || !user) return stopTyping(state, { roomId, userId });

  const typists = state.typing[roomId] ?? [];
  const name = user.displayName || user.username;
  // The name is compared too, so a typist who was renamed replaces the old entry. A known one
  // leaves the state alone, yet expireTyping is still issued for each such event.
  const isKnown = typists.some((typist) => typist.userId === userId && typist.name === name);
  const others = typists.filter((typist) => typist.userId !== userId);
  return {
    state: isKnown ? state : { ...state, typing: { ...state.typing, [roomId]: [...others, { userId, name }] } },
    effects: [{ kind: 'expireTyping', roomId, userId }],
  };
}

export function stopTyping(state: SessionState, { roomId, userId }: { roomId: string; userId: string }): Change {
  const { [roomId]: typists = [], ...elsewhere } = state.typing;
  const others = typists.filter((typist) => typist.userId !== userId);
  if (others.length === typists.length) return unchanged(state);
  // When the last typist stops, the room's key goes as well, so typing holds no empty lists: one
  // typist minus one leaves no entry.
  return {
    state: { ...state, typing: others.length > 0 ? { ...elsewhere, [roomId]: others } : elsewhere },
    effects: [],
  };
}
