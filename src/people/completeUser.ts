import { useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { ProfileStyle, User } from '../../protocol/records';
import type { SessionState } from '../core/session/sessionState';
import { useSessionState } from '../widgets/session/SessionProvider';
import { type FriendLists, findFriendship } from './friendStatus';

/** As much of a user as the caller has: a friend, a member, or only the sender of a message. */
export type KnownUser = Pick<User, 'id' | 'username' | 'displayName'> & Partial<User>;

type People = FriendLists & Pick<SessionState, 'rooms'>;

/**
 * Fills the gaps of a record with what the session knows of the same user; the given fields win, except for presence.
 * An empty avatar counts as a gap, while an empty banner means that there is none.
 */
export function completeUser(given: KnownUser, people: People): KnownUser {
  const known = findUser(given.id, people);
  if (!known) return given;
  return {
    ...known,
    ...withoutGaps(given),
    avatarUrl: given.avatarUrl || known.avatarUrl,
    avatarOriginalUrl: given.avatarOriginalUrl || known.avatarOriginalUrl,
    profileStyle: completeStyle(given.profileStyle, known.profileStyle),
    ...findPresence(given.id, people),
  };
}

/** `completeUser` that follows the session. */
export function useCompleteUser(given: KnownUser): KnownUser {
  const people = useSessionState(
    useShallow(({ friends, incoming, outgoing, rooms }: SessionState) => ({ friends, incoming, outgoing, rooms })),
  );
  return useMemo(() => completeUser(given, people), [given, people]);
}

function findUser(id: string, { friends, incoming, outgoing, rooms }: People): User | undefined {
  return findFriendship([...friends, ...incoming, ...outgoing], id)?.user ?? findPeer(id, rooms);
}

function findPeer(id: string, rooms: People['rooms']): User | undefined {
  return rooms.find(({ dmPeer }) => dmPeer?.id === id)?.dmPeer;
}

/** Members of groups, senders and callers come with their frame alone. */
function completeStyle(given: ProfileStyle = {}, known: ProfileStyle): ProfileStyle {
  const isOnlyFrame = Object.keys(given).every((field) => field === 'frameId');
  return isOnlyFrame ? { ...known, ...given } : given;
}

/** The session sees friends and partners of direct chats come and go. For others, the given record has to do. */
function findPresence(id: string, { friends, rooms }: People): Pick<User, 'online' | 'lastSeen'> | undefined {
  const followed = findFriendship(friends, id)?.user ?? findPeer(id, rooms);
  return followed && { online: followed.online, lastSeen: followed.lastSeen };
}

function withoutGaps(user: KnownUser): Partial<User> {
  return Object.fromEntries(Object.entries(user).filter(([, value]) => value !== undefined));
}
