import type { RoomType } from '../../protocol/records';
import type { Caller, Server } from '../base/context';
import { forbidden, notFound } from '../base/refusal';
import { isDeveloper } from './users';

/** A room together with what it holds for one member. */
export interface MembershipRow {
  id: string;
  type: RoomType;
  name: string;
  avatarUrl: string;
  createdBy: string;
  pinnedMessageId: string | null;
  pinnedBy: string | null;
  pinnedAt: number;
  keyEpoch: number;
  /** Time of the newest message so far, deleted ones too. */
  activeAt: number;
  userId: string;
  readAt: number;
  /** Who put this member into the group. None for whoever made it, or joined it before inviters were noted. */
  invitedBy: string | null;
  /** Somebody else has brought this person here, who hasn't looked into it yet. */
  isNew: number;
  encryptedCode: string;
  invitedEncryptedCode: string;
  inviterPublicKeyJwk: string;
  secretFrom: string;
  secretAt: number;
  encryptedKeyHistory: string;
}

export function findMembership({ database }: Server, roomId: string, userId: string): MembershipRow | undefined {
  const sql = 'SELECT * FROM members JOIN rooms ON rooms.id = members.roomId WHERE roomId = ? AND userId = ?';
  return database.get<MembershipRow>(sql, roomId, userId);
}

export function requireMember(server: Server, roomId: string, caller: Caller): MembershipRow {
  const membership = findMembership(server, roomId, caller.id);
  if (membership) return membership;
  // Of a large room that was deleted, messages may be left for a while.
  if (!server.database.get('SELECT 1 FROM members WHERE roomId = ?', roomId)) throw notFound('Чат не найден');
  throw forbidden('Вы не участник этого чата');
}

/** The owner, or a developer who is a member. Direct chats have no manager. */
export function requireManager(server: Server, roomId: string, caller: Caller): MembershipRow {
  const room = requireMember(server, roomId, caller);
  const manages = room.type !== 'dm' && (room.createdBy === caller.id || isDeveloper(server, caller));
  if (!manages) throw forbidden('Это может только владелец беседы');
  return room;
}

export function memberIds({ database }: Server, roomId: string): string[] {
  // One row is read much faster than hundreds.
  const sql = 'SELECT json_group_array(userId) AS ids FROM members WHERE roomId = ?';
  return JSON.parse(database.get<{ ids: string }>(sql, roomId)?.ids ?? '[]');
}

export function botMemberIds({ database }: Server, roomId: string): string[] {
  const sql = 'SELECT userId FROM members JOIN users ON users.id = userId AND isBot WHERE roomId = ?';
  return database.all<{ userId: string }>(sql, roomId).map((row) => row.userId);
}

export function announceMembers(server: Server, roomId: string): void {
  const members = memberIds(server, roomId);
  server.events.send(members, 'room:members-changed', { roomId, memberCount: members.length });
}

export function otherMemberIds(server: Server, roomId: string, userId: string): string[] {
  return memberIds(server, roomId).filter((id) => id !== userId);
}
