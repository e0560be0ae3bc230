import { randomUUID } from 'node:crypto';
import type { RoomType } from '../../../protocol/records';
import { type House, type OtherRoom, Refusal } from './house';
import { askForKeys } from './keys';

export function rooms(house: House): void {
  function open(type: RoomType, name: string, createdBy: string, encryptedCode?: string, id = randomUUID() as string) {
    const members = new Map([[createdBy, { encryptedCode, readAt: 0 }]]);
    const room: OtherRoom = { id, type, name, createdBy, keyEpoch: 1, members, messages: [] };
    house.rooms.set(id, room);
    return room;
  }

  house.answer('GET /api/rooms', ({ caller }) => {
    const activity = ({ messages }: OtherRoom) => messages.at(-1)?.createdAt ?? 0;
    const own = [...house.rooms.values()].filter(({ members }) => members.has(caller.id));
    own.sort((one, other) => activity(other) - activity(one));
    return { rooms: own.map((room) => house.describeRoom(room, caller)) };
  });

  house.answer<{ name: string; type: RoomType; encryptedCode: string }>('POST /api/rooms/create', (question) => {
    const { caller, body } = question;
    const room = open(body.type, body.name, caller.id, body.encryptedCode);
    // Whoever has just sent the code knows it.
    return { room: { ...house.describeRoom(room, caller), encryptedCode: undefined } };
  });

  house.answer<{ encryptedCode: string }>('POST /api/rooms/saved', ({ caller, body }) => {
    const known = [...house.rooms.values()].find(({ type, createdBy }) => type === 'saved' && createdBy === caller.id);
    return { room: house.describeRoom(known ?? open('saved', 'Избранное', caller.id, body.encryptedCode), caller) };
  });

  house.answer<{ targetUserId: string }>('POST /api/rooms/dm', ({ caller, body: { targetUserId } }) => {
    const [one = '', other = ''] = [caller.id, targetUserId].sort();
    const id = house.habits.nameDirectChat(one, other);
    const room = house.rooms.get(id) ?? open('dm', '', caller.id, undefined, id);
    if (room.members.size === 1) room.members.set(targetUserId, { readAt: 0 });
    return { room: house.describeRoom(room, caller) };
  });

  house.answer('GET /api/rooms/:id/members', ({ caller, params }) => ({
    members: [...house.room(params.id, caller).members.keys()].map((id) => house.describe(house.account(id))),
  }));

  house.answer<{ targetUserId: string; encryptedCodeForTarget: string }>('POST /api/rooms/:id/invite', (question) => {
    const { caller, params, body } = question;
    const room = house.room(params.id, caller);
    const account = house.account(body.targetUserId);
    room.members.set(account.id, {
      invitedEncryptedCode: body.encryptedCodeForTarget,
      inviterPublicKeyJwk: caller.publicKeyJwk,
      readAt: 0,
    });
    house.send([account.id], 'room:added', house.describeRoom(room, account));
    house.send(room.members.keys(), 'room:members-changed', { roomId: room.id, memberCount: room.members.size });
    askForKeys(house);
  });

  house.answer<{ targetUserId: string }>('POST /api/rooms/:id/kick', ({ caller, params, body }) => {
    const room = house.room(params.id, caller);
    if (room.createdBy !== caller.id) throw new Refusal(403, 'Нет прав');
    room.members.delete(body.targetUserId);
    house.send([body.targetUserId], 'room:kicked', { roomId: room.id });
    house.send(room.members.keys(), 'room:member-left', { roomId: room.id, userId: body.targetUserId });
  });

  house.answer('DELETE /api/rooms/:id', ({ caller, params }) => {
    const { id, members } = house.room(params.id, caller);
    house.rooms.delete(id);
    house.send(members.keys(), 'room:deleted', { roomId: id });
  });
}
