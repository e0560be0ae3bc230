import type { Caller, Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest, forbidden, notFound } from '../base/refusal';
import { endCall } from '../calls/calls';
import { areFriends } from '../people/friends';
import {
  announceMembers,
  findMembership,
  type MembershipRow,
  memberIds,
  otherMemberIds,
  requireManager,
  requireMember,
} from '../people/members';
import { deleteUser, findUser, requirePerson } from '../people/users';
import { sendRoomTo } from './roomRecords';
import { addMember, deleteRoom, limitApproaches } from './rooms';
import { announceKeyRequests, isRefused, isRequestOpen, requireCurrentEpoch, storeWrap } from './secrets';

/**
 * Anybody may invite anybody, and each room makes the invited person's list larger. What one person has done there leaves
 * the others' invitations alone, and the groups that somebody makes.
 */
const MAX_ROOMS_FROM_FRIEND = 200;
const MAX_ROOMS_FROM_STRANGER = 50;

/** How people come into a group and go. */
export function membership(server: Server): void {
  const { database, http, events } = server;
  database.migrate('membership', [
    'ALTER TABLE members ADD COLUMN invitedBy TEXT',
    `ALTER TABLE members ADD COLUMN isNew INTEGER NOT NULL DEFAULT 0;
     UPDATE members SET isNew = 1 WHERE readAt = 0;`,
  ]);

  function addInvited(roomId: string, userId: string, inviterId: string): void {
    limitApproaches(server, inviterId, userId);
    const earlier = database.all('SELECT 1 FROM members WHERE userId = ? AND invitedBy = ?', userId, inviterId).length;
    const isFriend = areFriends(server, userId, inviterId);
    if (earlier >= (isFriend ? MAX_ROOMS_FROM_FRIEND : MAX_ROOMS_FROM_STRANGER)) {
      const advice = isFriend ? '' : ' Сначала добавьте его в друзья.';
      throw forbidden(`Вы пригласили этого человека в слишком много бесед.${advice}`);
    }
    addMember(server, roomId, userId, inviterId);
    server.hooks.emit('memberInvited', roomId);
  }

  http.post<{ Params: { id: string } }>('/api/rooms/:id/invite', async ({ caller, params, body }) => {
    const invitation = new Fields(body);
    const target = requirePerson(server, invitation.id('targetUserId'));
    const wrap = invitation.sealed('encryptedCodeForTarget');
    database.transaction(() => {
      const room = requireMember(server, params.id, caller);
      if (room.type !== 'text' && room.type !== 'voice') throw forbidden('Сюда нельзя приглашать');
      requireCurrentEpoch(room, invitation);
      const member = findMembership(server, room.id, target.id);
      // Browsers repeat a request by themselves when its connection breaks.
      if (wrap && member?.invitedEncryptedCode === wrap) return;
      if (member && !(wrap && mayGiveSecret(server, caller, member))) throw forbidden('Этот человек уже в беседе');

      if (!member) addInvited(room.id, target.id, caller.id);
      storeWrap(server, room.id, target.id, caller, wrap);
      sendRoomTo(server, room.id, target.id);
      if (!member) {
        const memberCount = memberIds(server, room.id).length;
        const others = otherMemberIds(server, room.id, target.id);
        events.send(others, 'room:members-changed', { roomId: room.id, memberCount });
      }
      announceKeyRequests(server, [room.id]);
    });
    return {};
  });

  http.post<{ Params: { id: string } }>('/api/rooms/:id/kick', async ({ caller, params, body }) => {
    const room = requireManager(server, params.id, caller);
    const targetId = new Fields(body).id('targetUserId');
    if (targetId === caller.id) throw badRequest('Себя удалить нельзя: можно выйти из беседы');
    if (!findMembership(server, room.id, targetId)) throw notFound('Этого человека нет в беседе');
    database.transaction(() => {
      events.send([targetId], 'room:kicked', { roomId: room.id });
      removeMember(server, room.id, targetId);
      if (findUser(server, targetId)?.isBot) deleteBotAccount(server, room.id, targetId);
    });
    return {};
  });

  http.post<{ Params: { id: string } }>('/api/rooms/:id/leave', async ({ caller, params }) => {
    const room = requireMember(server, params.id, caller);
    if (room.type === 'dm') throw forbidden('Из личного чата нельзя выйти: его можно удалить');
    // As its last member leaves, a room is deleted with all its messages.
    if (room.type === 'saved') throw forbidden('Из «Избранного» нельзя выйти');
    leaveRoom(server, room.id, caller.id);
    return {};
  });
}

/** A wrong secret locks a member out: so only the owner replaces one that is there, and thereby mends it. */
function mayGiveSecret(server: Server, caller: Caller, member: MembershipRow): boolean {
  if (member.createdBy === caller.id) return true;
  return isRequestOpen(server, member.id, member.userId) && !isRefused(server, member.id, member.userId, caller.id);
}

/** Its membership, keys and memory go with the account. Its messages stay. */
export function deleteBotAccount(server: Server, roomId: string, botId: string): void {
  server.database.transaction(() => {
    deleteUser(server, botId);
    announceMembers(server, roomId);
  });
}

/** The leaver's other devices get the event too. */
export function leaveRoom(server: Server, roomId: string, userId: string): void {
  server.database.transaction(() => removeMember(server, roomId, userId, [userId]));
}

/** Takes a person out with all secrets. The owner's place goes to who has been there longest; bots don't count. */
function removeMember(server: Server, roomId: string, userId: string, alsoTell: string[] = []): void {
  const { database, events } = server;
  database.run('DELETE FROM members WHERE roomId = ? AND userId = ?', roomId, userId);
  endCall(server, roomId, userId);
  const heir = database.get<{ id: string; createdBy: string }>(
    `SELECT users.id, rooms.createdBy FROM members
       JOIN users ON users.id = members.userId AND NOT users.isBot
       JOIN rooms ON rooms.id = members.roomId
       WHERE roomId = ? ORDER BY members.rowid LIMIT 1`,
    roomId,
  );
  const newOwner: { newOwnerId?: string } = heir?.createdBy === userId ? { newOwnerId: heir.id } : {};
  if (newOwner.newOwnerId) database.run('UPDATE rooms SET createdBy = ? WHERE id = ?', newOwner.newOwnerId, roomId);

  const left = memberIds(server, roomId);
  events.send([...left, ...alsoTell], 'room:member-left', { roomId, userId, memberCount: left.length, ...newOwner });
  if (!heir) deleteRoom(server, roomId);
}
