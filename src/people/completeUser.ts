import { useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { User } from '../../protocol/records';
import type { SessionState } from '../core/session/sessionState';
import { useSessionState } from '../widgets/session/SessionProvider';
import { type FriendLists, findFriendship } from './friendStatus';

/** As much of a user as the caller has: a friend, a member, or only the sender of a message. */
export type KnownUser = Pick<User, 'id' | 'username' | 'displayName'> & Partial<User>;

type People = FriendLists & Pick<SessionState, 'rooms'>;

/**
 * Fills the gaps of a record with what the session knows of the same user; the given fields win.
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
  const friendship = findFriendship([...friends, ...incoming, ...outgoing], id);
  return friendship?.user ?? rooms.find(({ dmPeer }) => dmPeer?.id === id)?.dmPeer;
}

function withoutGaps(user: KnownUser): Partial<User> {
  return Object.fromEntries(Object.entries(user).filter(([, value]) => value !== undefined));
}
