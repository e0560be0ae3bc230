import type { EarlierCode, RoomMember, WireRoom } from '../../protocol/records';
import type { Server } from '../base/context';
import { notFound } from '../base/refusal';
import { participantsOf } from '../calls/calls';
import { newestMessage } from '../messages/messageRecords';
import { areFriends } from '../people/friends';
import { type MembershipRow, NEVER_OPENED, otherMemberIds } from '../people/members';
import { findUser, publicUser, type UserRow, withoutProfile } from '../people/users';
import { findNeededEpochs } from './neededEpochs';

interface ListedRow extends MembershipRow {
  memberCount: number;
  unreadCount: number;
}

/**
 * Anybody may write to anybody, from as many accounts as they like. Beyond so many chats that this person has never
 * opened, only the newest are listed: whoever is new and honest is there when they write.
 */
const MAX_UNOPENED_FROM_STRANGERS = 100;

/** In a group that is that far ahead of somebody, counting on would take longer with each message. */
const MAX_COUNTED = 5000;

const LISTED = `
  SELECT *,
    (SELECT count(*) FROM members AS everybody WHERE everybody.roomId = rooms.id) AS memberCount,
    (SELECT count(*) FROM (
       SELECT senderId FROM messages WHERE roomId = rooms.id AND createdAt > members.readAt
         ORDER BY createdAt DESC LIMIT ${MAX_COUNTED}
     ) WHERE senderId <> members.userId) AS unreadCount
  FROM members JOIN rooms ON rooms.id = members.roomId`;

/** The room as this member sees it. */
export function roomFor(server: Server, roomId: string, userId: string): WireRoom {
  const row = server.database.get<ListedRow>(`${LISTED} WHERE roomId = ? AND userId = ?`, roomId, userId);
  if (!row) throw notFound('Чат не найден');
  return roomRecord(server, row);
}

export function roomsFor(server: Server, userId: string): WireRoom[] {
  const rows = server.database.all<ListedRow>(`${LISTED} WHERE userId = ? ORDER BY activeAt DESC, id`, userId);
  const fromStrangers = rows.filter((row) => isUnopenedFromStranger(server, row));
  const unlisted = new Set(fromStrangers.slice(MAX_UNOPENED_FROM_STRANGERS));
  return rows.filter((row) => !unlisted.has(row)).map((row) => roomRecord(server, row));
}

function isUnopenedFromStranger(server: Server, row: MembershipRow): boolean {
  if (row.type !== 'dm' || row.readAt !== NEVER_OPENED) return false;
  return !areFriends(server, row.userId, otherMemberIds(server, row.id, row.userId)[0] ?? '');
}

/** Shows a person a room that is new to them, or new in its secrets. */
export function sendRoomTo(server: Server, roomId: string, userId: string): void {
  server.events.send([userId], 'room:added', roomFor(server, roomId, userId));
}

function roomRecord(server: Server, row: ListedRow): WireRoom {
  const room: WireRoom = {
    id: row.id,
    type: row.type,
    name: row.name,
    displayName: row.name,
    displayAvatar: row.avatarUrl,
    createdBy: row.createdBy,
    memberCount: row.memberCount,
    unreadCount: row.unreadCount,
    lastMessage: newestMessage(server, row.id, row.userId),
    voiceParticipants: participantsOf(server, row.id),
    pinnedMessageId: row.pinnedMessageId,
    pinnedBy: row.pinnedBy,
    pinnedAt: row.pinnedAt,
  };
  return row.type === 'dm' ? { ...room, ...peerFields(server, row) } : { ...room, ...secretFields(server, row) };
}

function peerFields(server: Server, row: ListedRow): Partial<WireRoom> {
  const peer = findUser(server, otherMemberIds(server, row.id, row.userId)[0] ?? '');
  if (!peer) return {};
  const whole = publicUser(server, peer);
  const dmPeer = isUnopenedFromStranger(server, row) ? withoutProfile(whole) : whole;
  const { displayName, avatarUrl, online, lastSeen } = dmPeer;
  return { name: displayName, displayName, displayAvatar: avatarUrl, dmPeer, online, lastSeen };
}

function secretFields(server: Server, row: ListedRow): Partial<WireRoom> {
  const { keyEpoch, encryptedCode, invitedEncryptedCode, inviterPublicKeyJwk, encryptedKeyHistory } = row;
  const earlierCodes = server.database
    .all<Required<EarlierCode>>(
      `SELECT keyEpoch, encryptedCode, invitedEncryptedCode, inviterPublicKeyJwk FROM earlierCodes
         WHERE userId = ? AND roomId = ? ORDER BY keyEpoch`,
      row.userId,
      row.id,
    )
    .map(({ keyEpoch, encryptedCode, ...wrap }) =>
      encryptedCode ? { keyEpoch, encryptedCode } : { keyEpoch, ...wrap },
    );
  return {
    keyEpoch,
    encryptedCode,
    invitedEncryptedCode,
    inviterPublicKeyJwk,
    encryptedKeyHistory,
    earlierCodes,
    neededEpochs: findNeededEpochs(server, row),
  };
}

/** All of them, or those among these people. */
export function roomMembers(server: Server, roomId: string, among?: string[]): RoomMember[] {
  return server.database
    .all<UserRow>(
      `SELECT users.* FROM members JOIN users ON users.id = members.userId
         WHERE roomId = ?1 AND (?2 IS NULL OR userId IN (SELECT value FROM json_each(?2))) ORDER BY members.rowid`,
      roomId,
      among ? JSON.stringify(among) : null,
    )
    .map((row) => {
      const { id, username, displayName, avatarUrl, online, isBot, isDev, publicKeyJwk, profileStyle } = withoutProfile(
        publicUser(server, row),
      );
      return { id, username, displayName, avatarUrl, online, isBot, isDev, publicKeyJwk, profileStyle };
    });
}
