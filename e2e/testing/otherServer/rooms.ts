/*
 * Creates, lists and deletes rooms and changes who belongs to them. New rooms are made by one
 * helper, which puts the creator in as the first member; saved and direct chats are looked up
 * before that, so asking again gives the same room. Changes are stored before the events about
 * them go out, because the recipients and counts are read from the stored members.
 */
import { randomUUID } from 'node:crypto';
import type { RoomType } from '../../../protocol/records';
import { type Context, type OtherRoom, Refusal } from './context';
import { askForKeys } from './keys';

export function rooms(context: Context): void {
  // A direct chat brings an id made from its two people; other rooms get a random one.
  function open(type: RoomType, name: string, createdBy: string, encryptedCode?: string, id = randomUUID() as string) {
    const members = new Map([[createdBy, { encryptedCode, readAt: 0 }]]);
    const room: OtherRoom = { id, type, name, createdBy, keyEpoch: 1, members, messages: [] };
    context.rooms.set(id, room);
    return room;
  }

  context.route('GET /api/rooms', ({ caller }) => {
    // A room without messages counts as 0 and so sorts below those that have some.
    const activity = ({ messages }: OtherRoom) => messages.at(-1)?.createdAt ?? 0;
    const own = [...context.rooms.values()].filter(({ members }) => members.has(caller.id));
    own.sort((one, other) => activity(other) - activity(one));
    return { rooms: own.map((room) => context.describeRoom(room, caller)) };
  });

  context.route<{ name: string; type: RoomType; encryptedCode: string }>('POST /api/rooms/create', (call) => {
    const { caller, body } = call;
    const room = open(body.type, body.name, caller.id, body.encryptedCode);
    // Whoever has just sent the code knows it.
    return { room: { ...context.describeRoom(room, caller), encryptedCode: undefined } };
  });

  context.route<{ encryptedCode: string }>('POST /api/rooms/saved', ({ caller, body }) => {
    const known = [...context.rooms.values()].find(
      ({ type, createdBy }) => type === 'saved' && createdBy === caller.id,
    );
    // The code in the body matters only when the room is made; a room that is already known keeps
    // its own.
    return { room: context.describeRoom(known ?? open('saved', 'Избранное', caller.id, body.encryptedCode), caller) };
  });

  context.route<{ targetUserId: string }>('POST /api/rooms/dm', ({ caller, body: { targetUserId } }) => {
    // Sorting makes the pair the same from both sides: whether a asks for b or b for a, the usual
    // name is "a-b", and both find one room.
    const [one = '', other = ''] = [caller.id, targetUserId].sort();
    const id = context.habits.nameDirectChat(one, other);
    // A direct chat opens without a code, and the search for missing keys leaves this type out.
    const room = context.rooms.get(id) ?? open('dm', '', caller.id, undefined, id);
    // A new room holds only its creator, so the other person is added here. With two inside, the
    // step is skipped and their readAt stays.
    if (room.members.size === 1) room.members.set(targetUserId, { readAt: 0 });
    return { room: context.describeRoom(room, caller) };
  });

  context.route('GET /api/rooms/:id/members', ({ caller, params }) => ({
    members: [...context.room(params.id, caller).members.keys()].map((id) => context.describe(context.account(id))),
  }));

  context.route<{ targetUserId: string; encryptedCodeForTarget: string }>('POST /api/rooms/:id/invite', (call) => {
    const { caller, params, body } = call;
    const room = context.room(params.id, caller);
    const account = context.account(body.targetUserId);
    // This replaces a membership that is already there, so a second invitation starts over with
    // the invited code and readAt 0.
    room.members.set(account.id, {
      invitedEncryptedCode: body.encryptedCodeForTarget,
      inviterPublicKeyJwk: caller.publicKeyJwk,
      readAt: 0,
    });
    context.send([account.id], 'room:added', context.describeRoom(room, account));
    context.send(room.members.keys(), 'room:members-changed', { roomId: room.id, memberCount: room.members.size });
    // Has to follow the change above: a newcomer who has a public key but was invited without a
    // code is found only as a member.
    askForKeys(context);
  });

  context.route<{ targetUserId: string }>('POST /api/rooms/:id/kick', ({ caller, params, body }) => {
    const room = context.room(params.id, caller);
    if (room.createdBy !== caller.id) throw new Refusal(403, 'Нет прав');
    room.members.delete(body.targetUserId);
    // The person is no longer among the members, so they need an event of their own; the next one
    // goes to those who remain.
    context.send([body.targetUserId], 'room:kicked', { roomId: room.id });
    context.send(room.members.keys(), 'room:member-left', { roomId: room.id, userId: body.targetUserId });
  });

  context.route('DELETE /api/rooms/:id', ({ caller, params }) => {
    // The members are taken out first: they are still needed as recipients once the room is gone
    // from the map.
    const { id, members } = context.room(params.id, caller);
    context.rooms.delete(id);
    context.send(members.keys(), 'room:deleted', { roomId: id });
  });
}
