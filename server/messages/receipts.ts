import type { Server } from '../base/context';
import { memberIds, NEVER_OPENED, requireMember } from '../people/members';
import { requireMessage } from './messages';

/** Who has read and heard what. */
export function receipts(server: Server): void {
  const { database, events, now } = server;
  database.migrate('receipts', ['CREATE INDEX unreadMessages ON messages (roomId, senderId) WHERE readAt IS NULL']);

  events.on('messages:read', (caller, payload) => {
    const room = requireMember(server, payload.id('roomId'), caller);
    // Messages of a busy moment may be dated a little ahead.
    const readAt = Math.max(now(), room.activeAt);
    const unread = database.get(
      'SELECT 1 FROM messages WHERE roomId = ? AND createdAt > ? AND senderId <> ? LIMIT 1',
      room.id,
      room.readAt,
      caller.id,
    );
    if (!unread && room.readAt !== NEVER_OPENED) return undefined;
    database.transaction(() => {
      database.run('UPDATE members SET readAt = ? WHERE roomId = ? AND userId = ?', readAt, room.id, caller.id);
      if (!unread) return;
      // Older ones too: they count as read for whoever joins later, but perhaps nobody has seen them before.
      database.run(
        'UPDATE messages SET readAt = ? WHERE roomId = ? AND senderId <> ? AND readAt IS NULL',
        readAt,
        room.id,
        caller.id,
      );
      events.send(memberIds(server, room.id), 'messages:read', { roomId: room.id, readerId: caller.id, readAt });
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
