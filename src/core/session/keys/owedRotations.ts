import type { TextStorage } from '../../platform';

const nameFor = (userId: string | undefined) => `qel_owed_rotations_${userId}`;

/** Rooms whose key must still change. Kept for each user beyond the page, and beyond signing out. */
export function createOwedRotations(storage: TextStorage, getUserId: () => string | undefined) {
  function list(): string[] {
    try {
      const stored: unknown = JSON.parse(storage.getItem(nameFor(getUserId())) ?? '[]');
      return Array.isArray(stored) ? stored.filter((roomId) => typeof roomId === 'string') : [];
    } catch {
      return [];
    }
  }

  function store(roomIds: string[]) {
    const userId = getUserId();
    if (!userId) return;
    try {
      if (roomIds.length > 0) storage.setItem(nameFor(userId), JSON.stringify(roomIds));
      else storage.removeItem(nameFor(userId));
    } catch {
      // Nothing can be kept here: the next removal changes the key as well.
    }
  }

  return {
    list,
    add: (roomId: string) => store([...new Set([...list(), roomId])]),
    remove: (roomId: string) => store(list().filter((id) => id !== roomId)),
  };
}
