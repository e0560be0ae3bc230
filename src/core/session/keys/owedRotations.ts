import type { TextStorage } from '../../platform';
import { listOf, storedValue } from '../../tools/storedValue';

/** Rooms whose key must still change. Kept for each user beyond the page, and beyond signing out. */
export function createOwedRotations(storage: TextStorage, getUserId: () => string | undefined) {
  const roomIds = () => {
    const key = `qel_owed_rotations_${getUserId()}`;
    return storedValue({ storage, key, form: listOf((roomId) => typeof roomId === 'string'), otherwise: [] });
  };
  const list = () => roomIds().load();

  /** Where nothing can be kept, the next removal changes the key as well. */
  function store(ids: string[]) {
    if (getUserId()) roomIds().save(ids);
  }

  return {
    list,
    add: (roomId: string) => store([...new Set([...list(), roomId])]),
    remove: (roomId: string) => store(list().filter((id) => id !== roomId)),
  };
}
