/*
 * Keeps each party's chat as JSON rows in one table. A line, whether a member sent it or the
 * server wrote it, takes one path: it is stored, the party's history is cut to its limit, and the
 * line goes to the viewers. The history is read back in the order of insertion.
 */
import { randomUUID } from 'node:crypto';
import { MAX_PARTY_CHAT_LINES, MAX_PARTY_CHAT_TEXT, type WatchPartyChatMessage } from '../../../protocol/media/party';
import type { Server } from '../../base/context';
import { badRequest } from '../../base/refusal';
import type { UserRow } from '../../people/users';
import { onMemberEvent } from './partyState';
import { viewersOf } from './viewers';

/** A party's chat. Unlike a room's, it is plain text, and ends with the party. */
export function partyChat(server: Server): void {
  onMemberEvent(server, 'wp:chat:send', ({ party, sender, payload }) => {
    const tooLong = `Сообщение длиннее ${MAX_PARTY_CHAT_TEXT} символов`;
    // Trimmed before both checks, so spaces around the text don't count towards its length, and a
    // text of nothing but spaces is refused as empty.
    const text = payload.text('text', Number.POSITIVE_INFINITY).trim();
    if (!text) throw badRequest('Пустое сообщение');
    if (text.length > MAX_PARTY_CHAT_TEXT) throw badRequest(tooLong);
    addChatLine(server, party.id, text, sender);
  });
}

export function chatOf({ database }: Server, partyId: string): WatchPartyChatMessage[] {
  return database
    .all<{ message: string }>('SELECT message FROM partyChat WHERE partyId = ? ORDER BY rowid', partyId)
    .map(({ message }) => JSON.parse(message));
}

/** Without a sender it is a system line. */
export function addChatLine(server: Server, partyId: string, text: string, sender?: UserRow): void {
  const { database, events } = server;
  const message: WatchPartyChatMessage = {
    id: randomUUID(),
    kind: sender ? 'user' : 'system',
    text,
    senderId: sender?.id ?? '',
    senderUsername: sender?.username ?? '',
    senderDisplayName: sender?.displayName ?? '',
    createdAt: server.now(),
  };
  database.run('INSERT INTO partyChat VALUES (?, ?)', partyId, JSON.stringify(message));
  // Comes after the insert, so the new line counts too. It skips the newest MAX_PARTY_CHAT_LINES
  // rows and deletes those behind them. SQLite takes OFFSET only with a LIMIT, and -1 means no
  // limit. If the maximum were 3, a fourth line would push out the first.
  database.run(
    `DELETE FROM partyChat WHERE rowid IN
       (SELECT rowid FROM partyChat WHERE partyId = ? ORDER BY rowid DESC LIMIT -1 OFFSET ?)`,
    partyId,
    MAX_PARTY_CHAT_LINES,
  );
  events.sendTo(viewersOf(server, partyId), 'wp:chat:message', { partyId, message });
}
