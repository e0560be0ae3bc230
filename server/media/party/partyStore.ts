/*
 * Keeps parties in the database. A party is spread over a JSON record, rows for its tracks, a JSON
 * summary for lists, and a row for each of its people. Reading puts record and tracks together
 * again, while lists and checks of membership get by with the summary and the people alone.
 * Storing takes a whole party and brings all these parts up to date in one transaction, so they
 * can't disagree. The functions named "require" throw a refusal instead of returning nothing.
 */
import { type ControlMode, canControl, NO_CONTROL } from '../../../protocol/media/party';
import type { Server } from '../../base/context';
import type { Database } from '../../base/database';
import { forbidden, notFound } from '../../base/refusal';
import { loadTracks, storeTracks } from './storedTracks';
import { currentTrack, type Timeline } from './timeline';

/** A copy of what is stored: changes count once it is saved. */
export interface Party {
  id: string;
  name: string;
  hostUserId: string;
  controlMode: ControlMode;
  /** In the order of joining. */
  memberIds: string[];
  invitedUserIds: string[];
  pauseRequesterIds: string[];
  timeline: Timeline;
}

/** As it is stored: in its queue stand the keys of the tracks. */
interface PartyRecord extends Omit<Party, 'timeline'> {
  timeline: Omit<Timeline, 'queue'> & { queue: string[] };
}

/** What lobbies show. They reload after every change, so it is kept apart from the whole queue. */
export interface PartySummary extends Pick<Party, 'id' | 'name' | 'hostUserId' | 'controlMode'> {
  memberCount: number;
  queueCount: number;
  /**
   * Empty when no track is current.
   */
  currentTitle: string;
}

export type Role = 'member' | 'invited';

const MAX_LISTED = 100;

/**
 * The second step moves the tracks out of the records into rows of their own. Its INSERT has to
 * come before its UPDATE, which leaves only the ids in the queue: `[{"id":"a",…}]` becomes
 * `["a"]`, and the row with key "a" holds the object.
 */
export function partyTables({ database }: Server): void {
  database.migrate('parties', [
    `CREATE TABLE parties (
       id TEXT PRIMARY KEY,
       record TEXT NOT NULL,
       summary TEXT NOT NULL,
       -- When somebody last had it open.
       visitedAt INTEGER NOT NULL
     );
     -- Repeats the people of each record, to find a person's parties.
     CREATE TABLE partyPeople (
       partyId TEXT NOT NULL REFERENCES parties ON DELETE CASCADE,
       userId TEXT NOT NULL,
       role TEXT NOT NULL,
       PRIMARY KEY (partyId, userId)
     ) WITHOUT ROWID;
     CREATE INDEX partiesOfPerson ON partyPeople (userId, role);
     CREATE TABLE partyChat (
       partyId TEXT NOT NULL REFERENCES parties ON DELETE CASCADE,
       message TEXT NOT NULL
     );
     CREATE INDEX chatOfParty ON partyChat (partyId);
     CREATE TABLE partyFiles (
       name TEXT PRIMARY KEY,
       partyId TEXT NOT NULL REFERENCES parties ON DELETE CASCADE,
       mime TEXT NOT NULL,
       createdAt INTEGER NOT NULL
     );
     CREATE INDEX filesOfParty ON partyFiles (partyId);`,
    `CREATE TABLE partyTracks (
       key TEXT PRIMARY KEY,
       partyId TEXT NOT NULL REFERENCES parties ON DELETE CASCADE,
       track TEXT NOT NULL
     );
     CREATE INDEX tracksOfParty ON partyTracks (partyId);
     INSERT INTO partyTracks
       SELECT json_extract(value, '$.id'), parties.id, value FROM parties, json_each(record, '$.timeline.queue');
     UPDATE parties SET record = json_set(record, '$.timeline.queue', json((
       SELECT json_group_array(json_extract(value, '$.id')) FROM json_each(record, '$.timeline.queue')
     )));`,
  ]);
}

export function findParty({ database }: Server, id: string): Party | undefined {
  const record = findRecord(database, id);
  if (!record) return undefined;
  const queue = loadTracks(database, id, record.timeline.queue);
  return { ...record, timeline: { ...record.timeline, queue } };
}

/**
 * Without loading tracks. The keys are all that `storeParty` needs to compare the old queue with
 * the new one.
 */
function findRecord(database: Database, id: string): PartyRecord | undefined {
  const row = database.get<{ record: string }>('SELECT record FROM parties WHERE id = ?', id);
  return row && JSON.parse(row.record);
}

export function allPartyIds({ database }: Server): string[] {
  return database.all<{ id: string }>('SELECT id FROM parties').map(({ id }) => id);
}

/** The newest first. */
export function partiesOf({ database }: Server, userId: string, role: Role): PartySummary[] {
  // An update keeps a row's rowid, so the order is that of creation, and a change doesn't move a
  // party up.
  const sql = `SELECT summary FROM parties JOIN partyPeople ON partyId = id WHERE userId = ? AND role = ?
                 ORDER BY parties.rowid DESC LIMIT ?`;
  return database.all<{ summary: string }>(sql, userId, role, MAX_LISTED).map(({ summary }) => JSON.parse(summary));
}

/**
 * Replaces whatever is stored under this id. A party that was read before somebody else's change
 * was stored would wipe out that change, so read it anew after any wait.
 */
export function storeParty({ database, now }: Server, party: Party): void {
  const { id, name, hostUserId, controlMode, memberIds, invitedUserIds, timeline } = party;
  const counts = { memberCount: memberIds.length, queueCount: timeline.queue.length };
  const currentTitle = currentTrack(timeline)?.title ?? '';
  const summary: PartySummary = { id, name, hostUserId, controlMode, ...counts, currentTitle };
  database.transaction(() => {
    // The old keys show `storeTracks` which rows can stay and which must go. A new party has none.
    const before = findRecord(database, id);
    const queue = storeTracks(database, id, timeline.queue, before?.timeline.queue ?? []);
    // `visitedAt` is set only for a new party. A conflict on the id updates the record and the
    // summary and leaves it alone.
    database.run(
      'INSERT INTO parties VALUES (?1, ?2, ?3, ?4) ON CONFLICT (id) DO UPDATE SET record = ?2, summary = ?3',
      id,
      JSON.stringify({ ...party, timeline: { ...timeline, queue } }),
      JSON.stringify(summary),
      now(),
    );
    // Most changes are somebody's pause or seek.
    if (before && peopleOf(before) === peopleOf(party)) return;
    // The primary key allows one row for a person in a party. Nobody may stand in both lists, or
    // twice in one.
    database.run('DELETE FROM partyPeople WHERE partyId = ?', id);
    const add = (userId: string, role: Role) =>
      database.run('INSERT INTO partyPeople VALUES (?, ?, ?)', id, userId, role);
    for (const userId of memberIds) add(userId, 'member');
    for (const userId of invitedUserIds) add(userId, 'invited');
  });
}

/**
 * Members "a", "b" and the invited "c" give "a,b c". Another order gives another text, which
 * merely writes the same rows again.
 */
const peopleOf = ({ memberIds, invitedUserIds }: Pick<Party, 'memberIds' | 'invitedUserIds'>) =>
  `${memberIds} ${invitedUserIds}`;

export function requireParty(server: Server, id: string): Party {
  const party = findParty(server, id);
  if (!party) throw noParty();
  return party;
}

/**
 * Membership comes first, so a stranger is refused before any queue is loaded.
 */
export function partyOfMember(server: Server, id: string, userId: string): Party {
  requirePartyMember(server, id, userId);
  return requireParty(server, id);
}

/** Without the party itself, whose queue may be long. */
export function requirePartyMember({ database }: Server, id: string, userId: string): void {
  // The user's id is matched in the join and not in WHERE. So a stranger still gets a row, with a
  // null role, and only a missing party gives none. The invited are refused like strangers.
  const sql = 'SELECT role FROM parties LEFT JOIN partyPeople ON partyId = id AND userId = ? WHERE id = ?';
  const found = database.get<{ role: Role | null }>(sql, userId, id);
  if (!found) throw noParty();
  if (found.role !== 'member') throw forbidden('Вы не участник этой комнаты');
}

const noParty = () => notFound('Комната не найдена или уже закрыта');

export function requireControl(party: Party, userId: string): void {
  if (!canControl(party, userId)) throw forbidden(NO_CONTROL);
}

export function requireHost(party: Party, userId: string): void {
  if (party.hostUserId !== userId) throw forbidden('Это может только хост');
}

/**
 * Gives a new list and leaves the old one as it was.
 */
export const without = (userIds: string[], userId: string) => userIds.filter((id) => id !== userId);
