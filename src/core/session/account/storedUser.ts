import type { OwnUser } from '../../../../protocol/records';
import { normalizeOwnUser } from '../../../../protocol/user';
import type { TextStorage } from '../../platform';

const USER_KEY = 'qel_user';

/** The person who was signed in on this device, as the last page left the record. */
export function readStoredUser(storage: TextStorage): OwnUser | null {
  try {
    const user = normalizeOwnUser(storage.getItem(USER_KEY));
    return user.id ? user : null;
  } catch {
    return null;
  }
}

export function writeStoredUser(storage: TextStorage, user: OwnUser | null): void {
  try {
    if (user) storage.setItem(USER_KEY, JSON.stringify(user));
    else storage.removeItem(USER_KEY);
  } catch {
    // The next start asks for the password.
  }
}
