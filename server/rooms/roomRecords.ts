/*
 * Builds what one person is shown of their rooms. A single select joins the membership row with
 * its room and adds the counts, and the list, the lookup of one room and the event for a new room
 * all turn such a row into a record by the same assembly. That step then adds the other person for
 * a direct chat, or the secrets for other types. The search finds ids under the same listing rule
 * and loads each match as a full record. Members of a room are read by a separate query.
 */
import type { EarlierCode, RoomMember, WireRoom } from '../../protocol/records';
import type { Server } from '../base/context';
import { notFound } from '../base/refusal';
import { participantsOf } from '../calls/calls';
import { newestMessage } from '../messages/messageRecords';
import { type MembershipRow, otherMemberIds } from '../people/members';
import { findUser, LISTED_COLUMNS, type ListedUserRow, listedUser, publicUser } from '../people/users';
import { findNeededEpochs } from './neededEpochs';

interface ListedRow extends MembershipRow {
  memberCount: number;
  unreadCount: number;
  isFromStranger: number;
}

/**
 * Anybody may write to anybody, and invite them, from as many accounts as they like. Beyond so many chats that this person
 * has never opened, only the newest are listed, first one from each stranger: whoever is new and honest is there when they
 * write.
 */
const MAX_NEW_FROM_STRANGERS = 100;

/** Direct chats have no inviter, but somebody who began them. */
const WHO_BROUGHT = 'coalesce(invitedBy, createdBy)';

/**
 * Min and max put both ids into one order, so a friendship matches whichever of the two asked for
 * it. The column names are resolved by the query around it, which has to join members with rooms.
 */
const IS_FROM_STRANGER = `(isNew AND NOT EXISTS (
  SELECT 1 FROM friendships WHERE status = 'accepted'
    AND min(fromId, toId) = min(userId, ${WHO_BROUGHT}) AND max(fromId, toId) = max(userId, ${WHO_BROUGHT})
))`;

/**
 * The place numbers each stranger's rooms from the newest down, and sorting by it takes
 * everybody's first room before anybody's second. With 60 strangers who brought two rooms each,
 * the limit of 100 admits all 60 first ones and the 40 most recently active second ones.
 */
const IS_LISTED = `userId = ?1 AND (NOT ${IS_FROM_STRANGER} OR roomId IN (
  SELECT roomId FROM (
    SELECT roomId, activeAt, row_number() OVER (PARTITION BY ${WHO_BROUGHT} ORDER BY activeAt DESC) AS place
      FROM members JOIN rooms ON rooms.id = roomId WHERE userId = ?1 AND ${IS_FROM_STRANGER}
  ) ORDER BY place, activeAt DESC LIMIT ${MAX_NEW_FROM_STRANGERS}
))`;

/** In a group that is that far ahead of somebody, counting on would take longer with each message. */
const MAX_COUNTED = 5000;

/**
 * The limit applies before a member's own messages are taken out, which bounds the reading. If 200
 * of the newest 5000 messages after readAt are one's own, the count is 4800, however many older
 * ones follow.
 */
const ROOMS = `
  SELECT *, ${IS_FROM_STRANGER} AS isFromStranger,
    (SELECT count(*) FROM members AS everybody WHERE everybody.roomId = rooms.id) AS memberCount,
    (SELECT count(*) FROM (
       SELECT senderId FROM messages WHERE roomId = rooms.id AND createdAt > members.readAt
         ORDER BY createdAt DESC LIMIT ${MAX_COUNTED}
     ) WHERE senderId <> members.userId) AS unreadCount
  FROM members JOIN rooms ON rooms.id = members.roomId`;

/** The room as this member sees it. */
export function roomFor(server: Server, roomId: string, userId: string): WireRoom {
  // The listing limit doesn't apply here, so a room that is left out of the list can still be
  // loaded by its id. Without a membership the answer is the same as for a room that doesn't
  // exist.
  const row = server.database.get<ListedRow>(`${ROOMS} WHERE roomId = ? AND userId = ?`, roomId, userId);
  if (!row) throw notFound('Чат не найден');
  return roomRecord(server, row);
}

export function roomsFor(server: Server, userId: string): WireRoom[] {
  const rows = server.database.all<ListedRow>(`${ROOMS} WHERE ${IS_LISTED} ORDER BY activeAt DESC, id`, userId);
  return rows.map((row) => roomRecord(server, row));
}

/** Direct chats are found by their people. */
export function findRooms(server: Server, userId: string, isWanted: (name: string) => boolean): WireRoom[] {
  // The names are compared by the callback and not in SQL, and only the matches cost a full
  // record.
  return server.database
    .all<{ id: string; name: string }>(
      `SELECT id, name FROM members JOIN rooms ON rooms.id = roomId
         WHERE ${IS_LISTED} AND type <> 'dm' ORDER BY activeAt DESC`,
      userId,
    )
    .filter(({ name }) => isWanted(name))
    .map(({ id }) => roomFor(server, id, userId));
}

/** Shows a person a room that is new to them, or new in its secrets. */
export function sendRoomTo(server: Server, roomId: string, userId: string): void {
  // The record is read at this moment: the membership and its wrap must be stored before, or the
  // lookup throws or shows the old secrets.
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
  // The later spread wins, so a peer's name and picture replace those of the room. Direct chats
  // carry no secret fields at all.
  return row.type === 'dm' ? { ...room, ...peerFields(server, row) } : { ...room, ...secretFields(server, row) };
}

function peerFields(server: Server, row: ListedRow): Partial<WireRoom> {
  const peer = findUser(server, otherMemberIds(server, row.id, row.userId)[0] ?? '');
  // Without a peer the record keeps the name and picture of the room itself.
  if (!peer) return {};
  const dmPeer = (row.isFromStranger ? listedUser : publicUser)(server, peer);
  const { displayName, avatarUrl, online, lastSeen } = dmPeer;
  return { name: displayName, displayName, displayAvatar: avatarUrl, dmPeer, online, lastSeen };
}

/**
 * Each earlier epoch comes with the member's own encryptedCode if there is one, otherwise with the
 * invitation's wrap and the inviter's public key.
 */
function secretFields(server: Server, row: ListedRow): Partial<WireRoom> {
  const { keyEpoch, encryptedCode, invitedEncryptedCode, inviterPublicKeyJwk, encryptedKeyHistory, secretFrom } = row;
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
  // At epoch 150 neededEpochs holds 1, the epochs below 50 that messages use, and 50 to 149. Up to
  // epoch 101 it is undefined.
  return {
    keyEpoch,
    encryptedCode,
    invitedEncryptedCode,
    inviterPublicKeyJwk,
    secretFrom,
    encryptedKeyHistory,
    earlierCodes,
    neededEpochs: findNeededEpochs(server, row),
  };
}

/** All of them, or those among these people. */
export function roomMembers(server: Server, roomId: string, among?: string[]): RoomMember[] {
  // One JSON parameter carries any number of ids. Null turns the filter off, whereas an empty list
  // would match nobody.
  return server.database
    .all<ListedUserRow>(
      `SELECT ${LISTED_COLUMNS} FROM members JOIN users ON users.id = members.userId
         WHERE roomId = ?1 AND (?2 IS NULL OR userId IN (SELECT value FROM json_each(?2))) ORDER BY members.rowid`,
      roomId,
      among ? JSON.stringify(among) : null,
    )
    .map((row) => {
      const user = listedUser(server, row);
      const { id, username, displayName, avatarUrl, online, isBot, isDev, publicKeyJwk, profileStyle } = user;
      return { id, username, displayName, avatarUrl, online, isBot, isDev, publicKeyJwk, profileStyle };
    });
}
