import type { Server } from '../base/context';
import { type MembershipRow, memberIds } from '../people/members';
import { messageFor } from './messageRecords';

/** In a busy moment messages are dated a little ahead, since each needs a time of its own. */
const AHEAD_MS = 60_000;

/** Grows even when the clock stands or goes back: the order of a room is the order of arrival. */
export function nextDate(server: Server, { id, activeAt }: MembershipRow): number {
  const now = server.now();
  if (activeAt <= now + AHEAD_MS) return Math.max(now, activeAt + 1);
  mendFalseDates(server);
  const mended = server.database.get<{ activeAt: number }>('SELECT activeAt FROM rooms WHERE id = ?', id);
  return Math.max(now, (mended?.activeAt ?? activeAt) + 1);
}

/**
 * While the clock ran ahead, messages got dates of the future, and later ones had to follow them there. All of them
 * return to the time between the last true date of their room and now, in their order.
 */
export function mendFalseDates(server: Server): void {
  const { database } = server;
  const now = server.now();
  const rooms = database.all<{ id: string }>('SELECT id FROM rooms WHERE activeAt > ?', now + AHEAD_MS);
  if (rooms.length === 0 || !wasClockAhead(server, now)) return;
  database.transaction(() => {
    for (const { id } of rooms) spreadUntil(server, id, now);
  });
}

/**
 * Dates of the future may also mean that the clock is behind now. Then they reach back to the present, or nothing is
 * older than it; whereas a moment's false dates lie closer together than they lie ahead.
 */
function wasClockAhead({ database }: Server, now: number): boolean {
  const future = now + AHEAD_MS;
  const dates = database.get<{ oldest: number | null; first: number | null; last: number }>(
    `SELECT min((SELECT min(createdAt) FROM messages WHERE roomId = rooms.id)) AS oldest,
       min((SELECT min(createdAt) FROM messages WHERE roomId = rooms.id AND createdAt > ?1)) AS first,
       max(activeAt) AS last
     FROM rooms WHERE activeAt > ?1`,
    future,
  );
  // Rooms that were made then, or whose messages of that time are deleted.
  if (!dates?.oldest || !dates.first) return true;
  return dates.oldest <= future && dates.last - dates.first < dates.first - now;
}

function spreadUntil(server: Server, roomId: string, now: number): void {
  const { database, events } = server;
  const future = now + AHEAD_MS;
  const misdated = database.all<{ id: string }>(
    'SELECT id FROM messages WHERE roomId = ? AND createdAt > ? ORDER BY createdAt, id',
    roomId,
    future,
  );
  const lastTrueDate =
    database.get<{ time: number | null }>(
      'SELECT max(createdAt) AS time FROM messages WHERE roomId = ? AND createdAt <= ?',
      roomId,
      future,
    )?.time ?? now - misdated.length;
  const step = Math.max(1, Math.floor((now - lastTrueDate) / (misdated.length + 1)));

  // What somebody has read stays read, and nothing else.
  database.run(
    `UPDATE members SET readAt = ?1 + ?2 * (
         SELECT count(*) FROM messages WHERE roomId = members.roomId AND createdAt > ?3 AND createdAt <= members.readAt
       ) WHERE roomId = ?4 AND readAt > ?3`,
    lastTrueDate,
    step,
    future,
    roomId,
  );
  for (const [index, { id }] of misdated.entries()) {
    database.run('UPDATE messages SET createdAt = ? WHERE id = ?', lastTrueDate + step * (index + 1), id);
  }
  database.run('UPDATE rooms SET activeAt = ? WHERE id = ?', lastTrueDate + step * misdated.length, roomId);
  const members = memberIds(server, roomId);
  for (const { id } of misdated) {
    events.sendEach(members, 'message:updated', (userId) => [messageFor(server, id, userId)]);
  }
}
