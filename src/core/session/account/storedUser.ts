import type { OwnUser } from '../../../../protocol/records';
import { normalizeOwnUser } from '../../../../protocol/user';
import type { TextStorage } from '../../platform';
import { type StoredValue, storedValue, type TextForm } from '../../tools/storedValue';

const form: TextForm<OwnUser | null> = {
  read: (text) => {
    const user = normalizeOwnUser(text);
    return user.id ? user : null;
  },
  write: (user) => user && JSON.stringify(user),
};

/** The person who was signed in on this device, as the last page left the record. */
export function storedUser(storage: TextStorage): StoredValue<OwnUser | null> {
  return storedValue({ storage, key: 'qel_user', form, otherwise: null });
}
