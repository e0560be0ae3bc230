/*
 * Stores rooms and their members, lets people create and delete them over HTTP, and gives other
 * modules the functions for adding members and removing rooms. The three creating routes work
 * alike: inside one transaction they look for a room that already answers the request, otherwise
 * insert one, and tell the caller's other connections; the reply is then read afresh by room id. A
 * room's row has to exist before its members, because each member row takes its read mark from it.
 * Deleting runs the other way: members go at once, while messages go in portions and the room's
 * row goes last.
 */
import { randomUUID } from 'node:crypto';
import { isSealed } from '../../protocol/crypto/texts';
import type { RoomType } from '../../protocol/records';
import { Allowance } from '../base/allowance';
import type { Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest, clash } from '../base/refusal';
import { endCall } from '../calls/calls';
import { dropAttachment, dropPicture } from '../files/files';
import { areFriends } from '../people/friends';
import { botMemberIds, memberIds, requireManager, requireMember } from '../people/members';
import { deleteUser, requirePerson } from '../people/users';
import { roomFor, roomsFor, sendRoomTo } from './roomRecords';
import { readRoomName } from './roomSettings';

/**
 * What a caller may name as a type. The 'dm' and 'saved' rooms have routes of their own, since
 * these must set onlyOne.
 */
const GROUP_TYPES = ['text', 'voice'];
/** All of a person's rooms go into one answer, with the newest message of each. Those of others have limits of their own. */
const MAX_OWN_GROUPS = 1000;

/** Each comes up in somebody's list, and may be taken away and brought back. More in a row than any group has people. */
const approaches = new Allowance(0.2, 500);

export function rooms(server: Server): void {
  const { database, http, events } = server;
  database.migrate('rooms', [
    `CREATE TABLE rooms (
       id TEXT PRIMARY KEY,
       type TEXT NOT NULL,
       name TEXT NOT NULL,
       avatarUrl TEXT NOT NULL DEFAULT '',
       createdBy TEXT NOT NULL,
       -- Keeps the chat of two people, and the personal one, single.
       onlyOne TEXT UNIQUE,
       pinnedMessageId TEXT,
       pinnedBy TEXT,
       pinnedAt INTEGER NOT NULL DEFAULT 0,
       keyEpoch INTEGER NOT NULL DEFAULT 1,
       activeAt INTEGER NOT NULL
     );
     -- Its row ids are in the order of joining.
     CREATE TABLE members (
       roomId TEXT NOT NULL REFERENCES rooms ON DELETE CASCADE,
       userId TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
       readAt INTEGER NOT NULL,
       encryptedCode TEXT NOT NULL DEFAULT '',
       invitedEncryptedCode TEXT NOT NULL DEFAULT '',
       inviterPublicKeyJwk TEXT NOT NULL DEFAULT '',
       encryptedKeyHistory TEXT NOT NULL DEFAULT '',
       PRIMARY KEY (roomId, userId)
     );
     CREATE INDEX membersByUser ON members (userId);`,
  ]);

  http.get('/api/rooms', async ({ caller }) => ({ rooms: roomsFor(server, caller.id) }));

  http.post('/api/rooms/create', async ({ caller, body }) => {
    const wanted = new Fields(body);
    const type = wanted.text('type', 10) || 'text';
    if (!GROUP_TYPES.includes(type)) throw badRequest();
    const encryptedCode = wanted.neededSealed('encryptedCode');
    const id = database.transaction(() => {
      // A repeated request ends here with the id of the first one, before the limit is checked and
      // before a second event goes out.
      const existing = findByCopy(caller.id, encryptedCode);
      if (existing) return existing;
      requirePlaceForGroup(caller.id);
      const room = { type: type as RoomType, name: readRoomName(wanted), createdBy: caller.id };
      const created = createRoom(server, room, [caller.id]);
      // createRoom leaves encryptedCode at its default, so the copy has to be stored before
      // roomFor reads the record for the event.
      setCopy(created, caller.id, encryptedCode);
      events.sendExcept(caller, [caller.id], 'room:added', roomFor(server, created, caller.id));
      return created;
    });
    return { room: roomFor(server, id, caller.id) };
  });

  http.post('/api/rooms/dm', async ({ caller, body }) => {
    const target = requirePerson(server, new Fields(body).id('targetUserId'));
    // Otherwise the same id would be added to the room twice, which the primary key of members
    // refuses.
    if (target.id === caller.id) throw badRequest('Для заметок себе есть «Избранное»');
    // Sorting gives both people the same key: whether a writes to b or b to a, it is 'a b'. A
    // saved room has a single id there.
    const onlyOne = [caller.id, target.id].sort().join(' ');
    const id = database.transaction(() => {
      const existing = findOnlyOne(onlyOne);
      if (existing) return existing;
      // Comes after the lookup, so opening an existing chat again costs nothing. A refusal here
      // leaves no room behind.
      limitApproaches(server, caller.id, target.id);
      const room = { type: 'dm' as const, name: '', createdBy: caller.id, onlyOne };
      const created = createRoom(server, room, [caller.id, target.id]);
      // addMember marks as new only those with an inviter, and createRoom passes none. So the mark
      // is set here, for the other person alone and before the room is sent to them.
      database.run('UPDATE members SET isNew = 1 WHERE roomId = ? AND userId = ?', created, target.id);
      sendRoomTo(server, created, target.id);
      events.sendExcept(caller, [caller.id], 'room:added', roomFor(server, created, caller.id));
      return created;
    });
    return { room: roomFor(server, id, caller.id) };
  });

  http.post('/api/rooms/saved', async ({ caller, body }) => {
    const encryptedCode = new Fields(body).sealed('encryptedCode');
    const id = database.transaction(() => {
      const room = { type: 'saved' as const, name: 'Избранное', createdBy: caller.id, onlyOne: caller.id };
      const saved = findOnlyOne(caller.id) ?? createRoom(server, room, [caller.id]);
      // The first copy stays: a later request with another one gets the stored copy in its answer.
      // A room made without a copy takes the first that comes.
      if (!roomFor(server, saved, caller.id).encryptedCode && encryptedCode) {
        setCopy(saved, caller.id, encryptedCode);
        events.sendExcept(caller, [caller.id], 'room:added', roomFor(server, saved, caller.id));
      }
      return saved;
    });
    return { room: roomFor(server, id, caller.id) };
  });

  // Counts what the person has joined without an inviter, the saved room included. With 999 of
  // them another group passes and makes 1000; the next is refused.
  function requirePlaceForGroup(userId: string): void {
    const own = database.get<{ count: number }>(
      `SELECT count(*) AS count FROM members JOIN rooms ON rooms.id = roomId AND type <> 'dm'
         WHERE userId = ? AND invitedBy IS NULL`,
      userId,
    );
    if (own && own.count >= MAX_OWN_GROUPS) throw clash(`Можно создать не больше ${MAX_OWN_GROUPS} бесед`);
  }

  function findOnlyOne(key: string): string | undefined {
    return database.get<{ id: string }>('SELECT id FROM rooms WHERE onlyOne = ?', key)?.id;
  }

  /** Browsers repeat a request by themselves when its connection breaks. No two rooms have the same sealed secret. */
  function findByCopy(userId: string, encryptedCode: string): string | undefined {
    // A text that isn't sealed may be the same in two rooms, so it proves no repetition, and a new
    // room is made.
    if (!isSealed(encryptedCode)) return undefined;
    const sql = 'SELECT roomId AS id FROM members WHERE userId = ? AND encryptedCode = ?';
    return database.get<{ id: string }>(sql, userId, encryptedCode)?.id;
  }

  function setCopy(roomId: string, userId: string, encryptedCode: string): void {
    database.run('UPDATE members SET encryptedCode = ? WHERE roomId = ? AND userId = ?', encryptedCode, roomId, userId);
  }

  http.delete<{ Params: { id: string } }>('/api/rooms/:id', async ({ caller, params }) => {
    const room = requireMember(server, params.id, caller);
    // Either person may delete a chat of two, for both of them. Other rooms need a manager.
    if (room.type !== 'dm') requireManager(server, room.id, caller);
    deleteRoom(server, room.id);
    return {};
  });
}

/** For new rooms in the lists of others: nobody's page can be kept busy by a stranger. */
export function limitApproaches(server: Server, userId: string, targetId: string): void {
  // Friends use up nothing. For others, after 500 in a row, 0.2 a second means one more every five
  // seconds. The count belongs to the person who approaches, not to the target.
  if (!areFriends(server, userId, targetId)) approaches.use(userId);
}

interface NewRoom {
  type: RoomType;
  name: string;
  createdBy: string;
  /**
   * Two ids for a chat of two, one for the saved room. Groups leave it out, as a person may have
   * many.
   */
  onlyOne?: string;
}

/**
 * Opens no transaction itself, so callers wrap it: a failure at a later member would otherwise
 * leave a half-filled room. The order of people becomes the order of joining, and nobody may be in
 * it twice.
 */
export function createRoom(server: Server, room: NewRoom, people: string[]): string {
  const id = randomUUID();
  server.database.run(
    'INSERT INTO rooms (id, type, name, createdBy, onlyOne, activeAt) VALUES (?, ?, ?, ?, ?, ?)',
    id,
    room.type,
    room.name,
    room.createdBy,
    room.onlyOne,
    server.now(),
  );
  for (const userId of people) addMember(server, id, userId);
  return id;
}

/** What was written before counts as read. */
export function addMember({ database }: Server, roomId: string, userId: string, invitedBy?: string): void {
  // Selecting from rooms copies activeAt into readAt: in a room last active at 5000, the new
  // member has read up to 5000. If the room doesn't exist, nothing is inserted and no error is
  // raised.
  database.run(
    'INSERT INTO members (roomId, userId, readAt, invitedBy, isNew) SELECT id, ?, activeAt, ?, ? FROM rooms WHERE id = ?',
    userId,
    invitedBy,
    Boolean(invitedBy),
    roomId,
  );
}

/** With its bots, its messages and their files. Nobody can reach any of it from then on. */
export function deleteRoom(server: Server, roomId: string): void {
  const { database, events } = server;
  database.transaction(() => {
    const room = database.get<{ avatarUrl: string }>('SELECT avatarUrl FROM rooms WHERE id = ?', roomId);
    // The recipients are looked up while the member rows still exist; after the DELETE below there
    // would be nobody to tell.
    events.send(memberIds(server, roomId), 'room:deleted', { roomId });
    endCall(server, roomId);
    for (const botId of botMemberIds(server, roomId)) deleteUser(server, botId);
    database.run('DELETE FROM members WHERE roomId = ?', roomId);
    // The row may outlive this call if many messages are left. With its key still set, the same
    // two people would be led back to the dead room instead of getting a new one.
    database.run('UPDATE rooms SET onlyOne = NULL WHERE id = ?', roomId);
    dropPicture(server, room?.avatarUrl ?? '');
    removeDeletedRoom(server, roomId);
    // Listeners hear of it only once the deletion holds, not when the transaction is rolled back.
    database.afterCommit(() => server.hooks.emit('roomDeleted', roomId));
  });
}

/** Hundreds of thousands at once would hold up everybody for seconds. */
const MESSAGES_AT_ONCE = 500;

/** Removes a part of what is left of it. False while there is more. */
export function removeDeletedRoom(server: Server, roomId: string): boolean {
  const { database } = server;
  return database.transaction(() => {
    const some = database.all<{ id: string; fileUrl: string }>(
      'SELECT id, fileUrl FROM messages WHERE roomId = ? LIMIT ?',
      roomId,
      MESSAGES_AT_ONCE,
    );
    for (const { id } of some) database.run('DELETE FROM messages WHERE id = ?', id);
    // Several messages may share a file, so each address is dropped once per portion.
    for (const fileUrl of new Set(some.map((message) => message.fileUrl))) dropAttachment(server, fileUrl);
    // A full portion counts as unfinished. With 1200 messages the calls remove 500, 500 and 200,
    // and the third returns true; with exactly 500, a second call finds none and removes the row.
    if (some.length === MESSAGES_AT_ONCE) return false;
    database.run('DELETE FROM rooms WHERE id = ?', roomId);
    return true;
  });
}
