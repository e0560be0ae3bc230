import type { TextStorage } from '../../core/platform';
import { json, storedValue } from '../../core/tools/storedValue';

const STORAGE_NAME = 'qel_recent_emojis';
const MAX_RECENT = 24;

/** Every person on a device has a list of their own. */
function storedEmojis(storage: TextStorage, userId: string | undefined) {
  return storedValue<string[]>({
    storage,
    key: userId ? `${STORAGE_NAME}_${userId}` : STORAGE_NAME,
    form: json((stored) =>
      Array.isArray(stored) ? stored.filter((emoji) => typeof emoji === 'string').slice(0, MAX_RECENT) : undefined,
    ),
    otherwise: [],
  });
}

/** The most recent first. */
export function loadRecentEmojis(storage: TextStorage, userId: string | undefined): string[] {
  return storedEmojis(storage, userId).load();
}

/** The new list, also when it cannot be stored. */
export function saveRecentEmoji(storage: TextStorage, userId: string | undefined, emoji: string): string[] {
  const others = loadRecentEmojis(storage, userId).filter((known) => known !== emoji);
  const recent = [emoji, ...others].slice(0, MAX_RECENT);
  storedEmojis(storage, userId).save(recent);
  return recent;
}
