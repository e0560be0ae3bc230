import { randomUUID } from 'node:crypto';
import type { WatchPartyTrack } from '../../../protocol/media/party';
import type { Database } from '../../base/database';
import { RecentValues } from '../../base/recentValues';

/** With the longest links some 25 MB. */
const MAX_REMEMBERED = 5000;

/**
 * The tracks behind the keys of their rows. A changed track is another object and gets another row, so none of these can
 * be out of date.
 */
const tracks = new RecentValues<WatchPartyTrack>(MAX_REMEMBERED);
const keys = new WeakMap<WatchPartyTrack, string>();

/** With long links a queue is almost a megabyte, and few events change any of it. So a party's record holds only keys. */
export function loadTracks(database: Database, partyId: string, queueKeys: string[]): WatchPartyTrack[] {
  const known = queueKeys.flatMap((key) => tracks.get(key) ?? []);
  if (known.length === queueKeys.length) return known;
  const rows = database.all<{ key: string; track: string }>(
    'SELECT key, track FROM partyTracks WHERE partyId = ?',
    partyId,
  );
  const stored = new Map(rows.map(({ key, track }) => [key, tracks.get(key) ?? remember(key, JSON.parse(track))]));
  return queueKeys.flatMap((key) => stored.get(key) ?? []);
}

/** Gives the keys of the queue. `keysBefore` are those of the queue that it replaces. */
export function storeTracks(
  database: Database,
  partyId: string,
  queue: WatchPartyTrack[],
  keysBefore: string[],
): string[] {
  const unused = new Set(keysBefore);
  const queueKeys = queue.map((track) => {
    const known = keys.get(track);
    if (known && unused.delete(known)) return known;
    const key = randomUUID();
    database.run('INSERT INTO partyTracks VALUES (?, ?, ?)', key, partyId, JSON.stringify(track));
    remember(key, track);
    return key;
  });
  for (const key of unused) database.run('DELETE FROM partyTracks WHERE key = ?', key);
  return queueKeys;
}

function remember(key: string, track: WatchPartyTrack): WatchPartyTrack {
  tracks.set(key, track);
  keys.set(track, key);
  return track;
}
