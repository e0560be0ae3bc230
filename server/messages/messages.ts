/*
 * Creates the message tables and answers the calls that send, list, fetch, edit and delete
 * messages. A sent message passes a check for repeats, then sendMessage checks it, stores it and
 * tells the members of the room. Editing and deleting start from requireMessage, which finds the
 * room through the stored message and checks membership there, while the two reading routes check
 * the room named in their path. After sending or editing, the row is read back through messageFor,
 * so the answer, the event and the hook carry the same message.
 */
import { createHash, randomUUID } from 'node:crypto';
import { isSealed } from '../../protocol/crypto/texts';
import { MAX_MESSAGE_TEXT } from '../../protocol/limits';
import type { MessageType, WireMessage } from '../../protocol/records';
import { readText } from '../../protocol/untrusted';
import type { Caller, Server } from '../base/context';
import { Fields } from '../base/fields';
import { runGuarded } from '../base/guarded';
import { badRequest, forbidden, notFound, Refusal } from '../base/refusal';
import { dropAttachment, offerToColdStorage, requireAttachment } from '../files/files';
import { type MembershipRow, memberIds, requireMember } from '../people/members';
import { isDeveloper } from '../people/users';
import { pinMessage } from '../rooms/roomSettings';
import { mendFalseDates, nextDate } from './dates';
import { type MessageRow, measurePage, messageFor, messagesBefore, newestMessage } from './messageRecords';
import { readPoll } from './polls';

/**
 * What a sender may ask for: sendMessage refuses any other value, as the type arrives unchecked
 * from outside.
 */
const SENT_TYPES: MessageType[] = ['text', 'file', 'voice', 'video_note', 'poll'];
/**
 * Both keep their meaning with a new text. For a file the text may even become empty, for a text
 * message it may not.
 */
const EDITABLE_TYPES: MessageType[] = ['text', 'file'];
const TOO_LONG = 'Сообщение слишком длинное';
const MAX_PAGE = 200;
/** In JSON one character takes up to six bytes. */
const WITH_TEXT = { bodyLimit: 8 * MAX_MESSAGE_TEXT };

export function messages(server: Server): void {
  const { database, http, events, now } = server;
  database.migrate('messages', [
    `CREATE TABLE messages (
       id TEXT PRIMARY KEY,
       roomId TEXT NOT NULL REFERENCES rooms ON DELETE CASCADE,
       senderId TEXT NOT NULL,
       type TEXT NOT NULL,
       text TEXT NOT NULL,
       fileUrl TEXT NOT NULL,
       fileName TEXT NOT NULL,
       fileSize INTEGER NOT NULL,
       fileMime TEXT NOT NULL,
       duration REAL NOT NULL,
       createdAt INTEGER NOT NULL,
       editedAt INTEGER,
       readAt INTEGER,
       listenedAt INTEGER,
       reactions TEXT NOT NULL DEFAULT '[]',
       replyTo TEXT,
       forwardedFrom TEXT,
       poll TEXT,
       keyEpoch INTEGER
     );
     CREATE INDEX messagesByTime ON messages (roomId, createdAt, id, senderId);
     CREATE INDEX messagesByFile ON messages (fileUrl) WHERE fileUrl <> '';`,
    `CREATE TABLE received (mark TEXT PRIMARY KEY, receivedAt INTEGER NOT NULL) WITHOUT ROWID;
     CREATE INDEX receivedByTime ON received (receivedAt);`,
    // With the room: who may read a file is found at once, in however many messages it stands.
    `DROP INDEX messagesByFile;
     CREATE INDEX messagesByFile ON messages (fileUrl, roomId) WHERE fileUrl <> '';`,
  ]);

  http.addHook('onReady', async () => runGuarded('dates', () => mendFalseDates(server)));

  events.on('message:send', (caller, payload) => {
    // Null when nothing in the message is sealed. Then no repeat is looked for, and the same plain
    // text sent twice is stored twice.
    const mark = markOf(caller, payload);
    // Who missed the answer sends again, and may have edited or deleted the message elsewhere since.
    if (mark && database.get('SELECT 1 FROM received WHERE mark = ?', mark)) return {};
    // Message and mark are stored together. If sendMessage throws, no mark remains, so the next
    // attempt is not mistaken for a repeat and answered without storing anything.
    database.transaction(() => {
      sendMessage(server, caller, payload);
      if (mark) database.run('INSERT INTO received VALUES (?, ?)', mark, now());
    });
    return {};
  });

  http.get<{ Params: { id: string }; Querystring: Record<string, string> }>(
    '/api/rooms/:id/messages',
    async ({ caller, params, query }) => {
      requireMember(server, params.id, caller);
      // Missing, unreadable and zero limits become 50, and the rest is cut to whole numbers from 1
      // to 200: "20.9" gives 20, "-5" gives 1, "900" gives 200.
      const limit = Math.min(Math.max(Math.trunc(Number(query.limit)) || 50, 1), MAX_PAGE);
      // Without a usable time the page starts from the largest safe integer, which is later than
      // any message, so the first request gets the newest ones.
      const before = {
        time: Number(query.before) || Number.MAX_SAFE_INTEGER,
        id: new Fields(query).text('beforeId', 100),
      };
      const { count, hasMore } = measurePage(server, params.id, before, limit);
      return { messages: messagesBefore(server, params.id, before, count, caller.id), hasMore };
    },
  );

  http.get<{ Params: { id: string; messageId: string } }>(
    '/api/rooms/:id/messages/:messageId',
    async ({ caller, params }) => {
      requireMember(server, params.id, caller);
      const message = messageFor(server, params.messageId, caller.id);
      // Membership was checked for the room in the path, but the message was found by its own id.
      // Without this comparison a member of one room could read messages of another by naming
      // their own room.
      if (message.roomId !== params.id) throw notFound('Сообщение не найдено');
      return { message };
    },
  );

  http.patch<{ Params: { id: string } }>('/api/messages/:id', WITH_TEXT, async ({ caller, params, body }) => {
    const { message } = requireMessage(server, params.id, caller);
    if (message.senderId !== caller.id) throw forbidden('Изменить сообщение может только его автор');
    if (!EDITABLE_TYPES.includes(message.type)) throw badRequest('Это сообщение нельзя изменить');
    const text = new Fields(body).text('text', MAX_MESSAGE_TEXT, TOO_LONG);
    // A file can do without its caption, so an empty text is refused for text messages alone.
    if (!text && message.type === 'text') throw badRequest('Сообщение пустое');
    database.run('UPDATE messages SET text = ?, editedAt = ? WHERE id = ?', text, now(), message.id);
    // Read again after the update, so that the new text and editedAt are in what the members, the
    // hook and the caller receive.
    const updated = messageFor(server, message.id, caller.id);
    events.send(memberIds(server, message.roomId), 'message:updated', updated);
    server.hooks.emit('messageEdited', updated);
    return { message: updated };
  });

  http.delete<{ Params: { id: string } }>('/api/messages/:id', async ({ caller, params }) => {
    const { message, room } = requireMessage(server, params.id, caller);
    // Being a developer replaces authorship, not the membership check: requireMessage has already
    // run for either.
    const allowed = message.senderId === caller.id || isDeveloper(server, caller);
    if (!allowed) throw forbidden('Удалить сообщение может только его автор');
    // The row, its attachment and the pin change together or not at all.
    database.transaction(() => deleteMessage(server, message, room));
    return {};
  });
}

/** The message, for members of its room only. */
export function requireMessage(
  server: Server,
  messageId: string,
  caller: Caller,
): { message: MessageRow; room: MembershipRow } {
  // The room comes from the stored row and not from the request, so a caller cannot choose where
  // membership is checked.
  const message = server.database.get<MessageRow>('SELECT * FROM messages WHERE id = ?', messageId);
  if (!message) throw notFound('Сообщение не найдено');
  return { message, room: requireMember(server, message.roomId, caller) };
}

/** What is sealed never repeats by itself. */
function markOf(caller: Caller, sent: Fields): string | null {
  const content = ['roomId', 'text', 'fileUrl', 'fileName'].map((name) => readText(sent.value(name)));
  // One sealed field is enough, for example a sealed file name beside an empty text.
  if (!content.some(isSealed)) return null;
  // The JSON array keeps the borders between fields: "ab", "c" and "a", "bc" give different marks.
  // The caller's id comes first, so equal content from two people does not collide. A new field in
  // this list, or another order, changes the marks, and those already stored no longer match.
  return createHash('sha256')
    .update(JSON.stringify([caller.id, ...content]))
    .digest('base64');
}

/** Stores a message and shows it to every member, the sender too: nothing else makes it appear. */
export function sendMessage(server: Server, caller: Caller, sent: Fields): WireMessage {
  // Opened here too, although the message:send handler already has a transaction: callers without
  // one also get all of the changes below or none.
  return server.database.transaction(() => {
    const room = requireMember(server, sent.id('roomId'), caller);
    // The cast checks nothing; the next line does.
    const type = sent.value('type') as MessageType;
    if (!SENT_TYPES.includes(type)) throw badRequest('Неизвестный вид сообщения');
    const text = (name: string) => sent.text(name, MAX_MESSAGE_TEXT, TOO_LONG);
    const fileUrl = text('fileUrl');
    // Checked for each type, since the address is stored even with a text message or a poll.
    if (fileUrl) requireAttachment(server, fileUrl, caller);
    const isAttachment = type === 'file' || type === 'voice' || type === 'video_note';
    // Attachments need a file and may lack text. Text messages and polls need text, so a poll with
    // valid pollData but an empty text is refused.
    if (isAttachment ? !fileUrl : !text('text')) throw badRequest('Сообщение пустое');
    if (type === 'poll' && room.type === 'dm') throw badRequest('Опросы бывают только в беседах');

    const id = randomUUID();
    const createdAt = nextDate(server, room);
    server.database.run(
      `INSERT INTO messages (id, roomId, senderId, type, text, fileUrl, fileName, fileSize, fileMime, duration,
         createdAt, replyTo, forwardedFrom, poll, keyEpoch) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      id,
      room.id,
      caller.id,
      type,
      text('text'),
      fileUrl,
      sent.sealed('fileName'),
      sent.wholeNumber('fileSize'),
      sent.sealed('fileMime'),
      sent.number('duration'),
      createdAt,
      text('replyTo') || null,
      sent.sealed('forwardedFrom') || null,
      type === 'poll' ? JSON.stringify(readPoll(text('pollData'))) : null,
      readEpoch(room, sent),
    );
    // The room gets exactly the date of the message. Receipts compare activeAt with a member's
    // readAt to see whether there is anything new, so the two dates must not drift apart.
    server.database.run('UPDATE rooms SET activeAt = ? WHERE id = ?', createdAt, room.id);
    if (type === 'file') offerToColdStorage(server, fileUrl);
    const message = messageFor(server, id, caller.id);
    server.events.send(memberIds(server, room.id), 'message:new', message);
    // The hook waits for the commit, so its listeners do not act on a message that a later failure
    // takes back.
    server.database.afterCommit(() => server.hooks.emit('messageSent', message));
    return message;
  });
}

/**
 * Direct messages have no epoch. Elsewhere a missing or zero epoch means the room's present one.
 * With the room at 5, a sent 0 becomes 5, 6 is refused, and 4 is stored as 4, unless the sender
 * set needsNewestKey: then the 409 carries isKeyOutdated, by which a client can tell this refusal
 * from others.
 */
function readEpoch(room: MembershipRow, sent: Fields): number | null {
  if (room.type === 'dm') return null;
  const keyEpoch = sent.wholeNumber('keyEpoch') || room.keyEpoch;
  if (keyEpoch > room.keyEpoch) throw badRequest('Неизвестный ключ беседы');
  if (keyEpoch < room.keyEpoch && sent.value('needsNewestKey') === true) {
    throw new Refusal(409, 'Ключ беседы сменился. Отправьте ещё раз.', { isKeyOutdated: true });
  }
  return keyEpoch;
}

function deleteMessage(server: Server, message: MessageRow, room: MembershipRow): void {
  const { database, events } = server;
  // Has to be asked before the row is deleted; afterwards the newest message is already another
  // one.
  const wasNewest = newestMessage(server, room.id, room.userId)?.id === message.id;
  database.run('DELETE FROM messages WHERE id = ?', message.id);
  dropAttachment(server, message.fileUrl);
  if (room.pinnedMessageId === message.id) pinMessage(server, room.id, null);
  // The newest remaining message is looked up for each member separately. The field is left out
  // when an older message was deleted, because the last one has not changed then.
  events.sendEach(memberIds(server, room.id), 'message:deleted', (userId) => [
    {
      messageId: message.id,
      roomId: room.id,
      ...(wasNewest ? { newLastMessage: newestMessage(server, room.id, userId) } : {}),
    },
  ]);
}
