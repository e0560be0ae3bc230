import type { Server } from '../base/context';
import { runGuarded } from '../base/guarded';
import { type MembershipRow, memberIds, requireMember } from '../people/members';
import { requireMessage } from './messages';

/** Hundreds of thousands at once, which nobody has read before, would hold up everybody for seconds. */
const MARKED_AT_ONCE = 500;

/** Who has read and heard what. */
export function receipts(server: Server): void {
  const { database, events, http, now } = server;
  let isClosed = false;
  http.addHook('onClose', async () => {
    isClosed = true;
  });
  database.migrate('receipts', ['CREATE INDEX unreadMessages ON messages (roomId, senderId) WHERE readAt IS NULL']);

  function markNewest({ id, userId, readAt: readBefore }: MembershipRow, readAt: number): number {
    return database.run(
      `UPDATE messages SET readAt = ?1 WHERE rowid IN (
         SELECT rowid FROM messages WHERE roomId = ?2 AND createdAt > ?3 ORDER BY createdAt DESC LIMIT ?4
       ) AND senderId <> ?5 AND readAt IS NULL`,
      readAt,
      id,
      readBefore,
      MARKED_AT_ONCE,
      userId,
    );
  }

  /**
   * Older ones too: they count as read for whoever joins later, but perhaps nobody has seen them before. What comes
   * while this goes on is newer than the room was when it was read.
   */
  function markRest(room: MembershipRow, readAt: number): number {
    // Two stretches of the index: the reader's own messages lie between them, and may be as many.
    const marked = database.run(
      `UPDATE messages SET readAt = ?1 WHERE rowid IN (
         SELECT rowid FROM messages WHERE roomId = ?2 AND senderId < ?3 AND readAt IS NULL AND createdAt <= ?4
         UNION ALL SELECT rowid FROM messages
           WHERE roomId = ?2 AND senderId > ?3 AND readAt IS NULL AND createdAt <= ?4
         LIMIT ?5
       )`,
      readAt,
      room.id,
      room.userId,
      room.activeAt,
      MARKED_AT_ONCE,
    );
    const goOn = () => isClosed || markRest(room, readAt);
    if (marked === MARKED_AT_ONCE) database.afterCommit(() => setImmediate(runGuarded, 'receipts', goOn));
    return marked;
  }

  events.on('messages:read', (caller, payload) => {
    const room = requireMember(server, payload.id('roomId'), caller);
    if (room.activeAt <= room.readAt && !room.isNew) return undefined;
    // Messages of a busy moment may be dated a little ahead.
    const readAt = Math.max(now(), room.activeAt);
    const unread = database.get(
      'SELECT 1 FROM messages WHERE roomId = ? AND createdAt > ? AND senderId <> ? LIMIT 1',
      room.id,
      room.readAt,
      caller.id,
    );
    database.transactionUnflushed(() => {
      database.run(
        'UPDATE members SET readAt = ?, isNew = 0 WHERE roomId = ? AND userId = ?',
        readAt,
        room.id,
        caller.id,
      );
      if (!unread) return;
      const marked = markNewest(room, readAt) + markRest(room, readAt);
      // A message counts as read once anybody has read it. Hundreds who look on would tell each other nothing new.
      const audience = marked > 0 ? memberIds(server, room.id) : [caller.id];
      events.send(audience, 'messages:read', { roomId: room.id, readerId: caller.id, readAt });
    });
    return undefined;
  });

  events.on('message:listened', (caller, payload) => {
    const { message } = requireMessage(server, payload.id('messageId'), caller);
    if (message.senderId === caller.id || message.listenedAt !== null) return undefined;
    const { id: messageId, roomId } = message;
    const listenedAt = now();
    database.run('UPDATE messages SET listenedAt = ? WHERE id = ?', listenedAt, messageId);
    events.send(memberIds(server, roomId), 'message:listened', { messageId, roomId, listenedAt });
    return undefined;
  });
}
