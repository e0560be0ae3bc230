import type { User } from '../../protocol/records';

/** A user name as somebody types it, "@" and blanks included. */
export function readUsername(text: string): string {
  return text.trim().replace(/^@/, '');
}

/** By name or user name; without a query everybody. */
export function findPeople<Entry extends { user: User }>(people: readonly Entry[], query: string): Entry[] {
  const wanted = readUsername(query).toLowerCase();
  return people.filter(({ user }) =>
    [user.displayName, user.username].some((name) => name.toLowerCase().includes(wanted)),
  );
}
