/*
 * Serves a room's member list and changes its name, picture and pinned message. Any member may
 * list and pin, while the name and picture need a manager. Each change is written to the room's
 * row first and then sent to all members, the name and picture in one common payload and the pin
 * in an event of its own.
 */
import type { Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest, notFound } from '../base/refusal';
import { dropPicture } from '../files/files';
import { receivePictures } from '../files/pictures';
import { memberIds, requireManager, requireMember } from '../people/members';
import { roomFor, roomMembers } from './roomRecords';

const MAX_ROOM_NAME = 100;
/** As long as an address may be. */
const MAX_IDS_LENGTH = 16 * 1024;

/** Name, picture and pinned message of a room. */
export function roomSettings(server: Server): void {
  const { database, http, now } = server;

  http.get<{ Params: { id: string } }>('/api/rooms/:id/members', async ({ caller, params, query }) => {
    requireMember(server, params.id, caller);
    const among = new Fields(query).text('userIds', MAX_IDS_LENGTH);
    // A missing or empty userIds becomes undefined, which asks for all members.
    return { members: roomMembers(server, params.id, among ? among.split(',') : undefined) };
  });

  http.post<{ Params: { id: string } }>('/api/rooms/:id/rename', async ({ caller, params, body }) => {
    const room = requireManager(server, params.id, caller);
    // The name is read before the update runs, so a refused one throws with nothing written or
    // announced.
    database.run('UPDATE rooms SET name = ? WHERE id = ?', readRoomName(new Fields(body)), room.id);
    announceRoom(server, room.id);
    return { room: roomFor(server, room.id, caller.id) };
  });

  http.post<{ Params: { id: string } }>('/api/rooms/:id/avatar', async (request) => {
    const { caller, params } = request;
    // Checked here before the upload is received, and again in the callback, because the caller
    // may have lost the room while the picture was arriving.
    requireManager(server, params.id, caller);
    await receivePictures(server, request, ['avatar'], ([avatar = '']) => {
      const room = requireManager(server, params.id, caller);
      database.run('UPDATE rooms SET avatarUrl = ? WHERE id = ?', avatar, room.id);
      // This row was read before the update, so it still names the previous picture.
      dropPicture(server, room.avatarUrl);
      announceRoom(server, room.id);
    });
    return { room: roomFor(server, params.id, caller.id) };
  });

  http.post<{ Params: { id: string } }>('/api/rooms/:id/pin', async ({ caller, params, body }) => {
    const room = requireMember(server, params.id, caller);
    const messageId = new Fields(body).id('messageId');
    // The message must belong to this very room, or a member could pin an id from a room that the
    // others can't see.
    if (!database.get('SELECT 1 FROM messages WHERE id = ? AND roomId = ?', messageId, room.id)) {
      throw notFound('Сообщение не найдено');
    }
    return pinMessage(server, room.id, { messageId, by: caller.id, at: now() });
  });

  // Taking a pin away is announced even if nothing was pinned.
  http.delete<{ Params: { id: string } }>('/api/rooms/:id/pin', async ({ caller, params }) =>
    pinMessage(server, requireMember(server, params.id, caller).id, null),
  );
}

export function readRoomName(body: Fields): string {
  // A name of spaces alone is empty after trimming and is refused.
  const name = body.text('name', MAX_ROOM_NAME, 'Слишком длинное название').trim();
  if (!name) throw badRequest('Введите название');
  return name;
}

/** Always complete: clients take a missing field for an empty one. */
function announceRoom(server: Server, roomId: string): void {
  const people = memberIds(server, roomId);
  const room = roomFor(server, roomId, people[0] ?? '');
  // The record was made for the first member but goes to everybody, so what differs between
  // members, such as the unread count, the last message and the secrets, must stay out of this
  // list.
  const { id, name, displayName, displayAvatar, createdBy, memberCount, pinnedMessageId, pinnedBy, pinnedAt } = room;
  const payload = { id, name, displayName, displayAvatar, createdBy, memberCount, pinnedMessageId, pinnedBy, pinnedAt };
  server.events.send(people, 'room:updated', payload);
}

interface Pin {
  messageId: string;
  by: string;
  at: number;
}

/** Pins a message; null takes the pinned one away. */
export function pinMessage(server: Server, roomId: string, pin: Pin | null) {
  // Without a pin the two ids are null and the time is 0. The same object goes to the members and
  // back to the caller.
  const pinned = { pinnedMessageId: pin?.messageId ?? null, pinnedBy: pin?.by ?? null, pinnedAt: pin?.at ?? 0 };
  server.database.run(
    'UPDATE rooms SET pinnedMessageId = ?, pinnedBy = ?, pinnedAt = ? WHERE id = ?',
    pinned.pinnedMessageId,
    pinned.pinnedBy,
    pinned.pinnedAt,
    roomId,
  );
  server.events.send(memberIds(server, roomId), 'room:pinned', { roomId, ...pinned });
  return pinned;
}
