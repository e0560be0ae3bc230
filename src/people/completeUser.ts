import type { User } from '../../protocol/records';
import type { SessionState } from '../core/session/state';
import type { KnownUser } from '../mobile/navigation';

type People = Pick<SessionState, 'friends' | 'incoming' | 'outgoing' | 'rooms'>;

/**
 * Fills a record that came from some list with what the session knows of the same person. What the caller said goes
 * first; only an empty picture counts as not said, while an empty banner means that there is none.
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

function findUser(id: string, { friends, incoming, outgoing, rooms }: People): User | undefined {
  const friendship = [...friends, ...incoming, ...outgoing].find(({ user }) => user.id === id);
  return friendship?.user ?? rooms.find(({ dmPeer }) => dmPeer?.id === id)?.dmPeer;
}

function withoutGaps(user: KnownUser): Partial<User> {
  return Object.fromEntries(Object.entries(user).filter(([, value]) => value !== undefined));
}
