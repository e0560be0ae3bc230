import type { TextStorage } from '../../core/platform';

const STORAGE_NAME = 'qel_recent_emojis';
const MAX_RECENT = 24;

/** Every person on a device has a list of their own. */
export function getRecentEmojiStorageKey(userId: string | undefined): string {
  return userId ? `${STORAGE_NAME}_${userId}` : STORAGE_NAME;
}

/** The most recent first. A list that cannot be read counts as empty. */
export function loadRecentEmojis(storage: TextStorage, userId: string | undefined): string[] {
  try {
    const stored: unknown = JSON.parse(storage.getItem(getRecentEmojiStorageKey(userId)) ?? '[]');
    if (!Array.isArray(stored)) return [];
    return stored.filter((emoji) => typeof emoji === 'string').slice(0, MAX_RECENT);
  } catch {
    return [];
  }
}

/** The new list, also when it cannot be stored. */
export function saveRecentEmoji(storage: TextStorage, userId: string | undefined, emoji: string): string[] {
  const others = loadRecentEmojis(storage, userId).filter((known) => known !== emoji);
  const recent = [emoji, ...others].slice(0, MAX_RECENT);
  try {
    storage.setItem(getRecentEmojiStorageKey(userId), JSON.stringify(recent));
  } catch {
    // It serves at least as long as the panel is open.
  }
  return recent;
}
