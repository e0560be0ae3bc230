import { isUsablePublicKey } from '../../protocol/crypto/keyPair';
import { SEALED_PREFIX } from '../../protocol/crypto/texts';
import { MAX_KEY_PROOF, MAX_KEY_REQUESTS } from '../../protocol/limits';
import type { KeyRequest } from '../../protocol/records';
import { Allowance } from '../base/allowance';
import type { Caller, Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest, clash, tooLarge } from '../base/refusal';
import {
  botMemberIds,
  findMembership,
  type MembershipRow,
  memberIds,
  requireManager,
  requireMember,
} from '../people/members';
import { findUser } from '../people/users';
import { sendRoomTo } from './roomRecords';

/** For requests that carry a key history, and perhaps a wrap for every member. */
const WITH_HISTORY = { bodyLimit: 4 * 1024 * 1024 };

/** It stands in somebody else's list of rooms. Clients make 105 characters. */
const MAX_WRAP_LENGTH = 1024;

/**
 * What the wraps of earlier secrets may add to one member's record of a room: some 350 rotations in their absence. Groups
 * that strangers have invited them into share this place.
 */
const MAX_EARLIER_CODES_LENGTH = 128 * 1024;

/**
 * Of one person, in all rooms together: they travel in every list of rooms. It holds some fifty thousand secrets, where
 * one removal from a group adds one.
 */
export const MAX_OWN_SECRETS_LENGTH = 4 * 1024 * 1024;
/** A change of the secret may go so far beyond that: whoever was removed must not read on. */
const ROTATION_LENGTH = 1024;

/** Every member loads the rooms anew after each, and keeps its secret. One change serves for all who were removed since. */
const ROTATIONS_PER_SECOND = 1 / 60;
const ROTATIONS_IN_A_ROW = 200;

/** Of one member, until the secret changes. Each asks all others for another wrap. */
const MAX_REFUSED_GIVERS = 10;

/** So far back, however many messages one member writes. */
const MESSAGES_WITH_PROOF = 5000;
const MAX_PROOFS = 100;

type RoomRoute = { Params: { id: string } };

/**
 * Each group has a secret that only its members know. The server keeps their copies, each under its member's master
 * key, and wraps, which one member made for another, and hands them on.
 */
export function secrets(server: Server): void {
  const { database, http, events } = server;
  const rotations = new Allowance(ROTATIONS_PER_SECOND, ROTATIONS_IN_A_ROW);
  database.migrate('secrets', [
    `-- Copies and wraps of earlier secrets that a member hasn't merged into its key history yet.
     CREATE TABLE earlierCodes (
       roomId TEXT NOT NULL,
       userId TEXT NOT NULL,
       keyEpoch INTEGER NOT NULL,
       encryptedCode TEXT NOT NULL,
       invitedEncryptedCode TEXT NOT NULL,
       inviterPublicKeyJwk TEXT NOT NULL,
       FOREIGN KEY (roomId, userId) REFERENCES members ON DELETE CASCADE
     );
     CREATE INDEX earlierCodesByMember ON earlierCodes (userId, roomId);

     -- Whom the other members of a group have to hand its secret.
     CREATE VIEW openKeyRequests AS
       SELECT members.roomId, members.userId, users.publicKeyJwk FROM members
         JOIN rooms ON rooms.id = members.roomId AND rooms.type IN ('text', 'voice')
         JOIN users ON users.id = members.userId AND users.publicKeyJwk <> '' AND NOT users.isBot
         WHERE members.encryptedCode = '' AND members.invitedEncryptedCode = '';`,
    `-- No client makes keys or wraps of this size: they were stored to inflate somebody's room list.
     UPDATE users SET publicKeyJwk = '' WHERE length(publicKeyJwk) > 4096;
     DELETE FROM earlierCodes WHERE max(length(invitedEncryptedCode), length(inviterPublicKeyJwk)) > 4096;
     UPDATE members SET invitedEncryptedCode = '', inviterPublicKeyJwk = ''
       WHERE max(length(invitedEncryptedCode), length(inviterPublicKeyJwk)) > 4096;`,
    // For the end of a room.
    'CREATE INDEX earlierCodesByRoom ON earlierCodes (roomId)',
    `-- Who made the wrap, and when.
     ALTER TABLE members ADD COLUMN secretFrom TEXT NOT NULL DEFAULT '';
     ALTER TABLE members ADD COLUMN secretAt INTEGER NOT NULL DEFAULT 0;
     -- Whose wrap didn't open what the others write: the member gets none from them again.
     CREATE TABLE refusedGivers (
       roomId TEXT NOT NULL,
       userId TEXT NOT NULL,
       giverId TEXT NOT NULL,
       PRIMARY KEY (roomId, userId, giverId),
       FOREIGN KEY (roomId, userId) REFERENCES members ON DELETE CASCADE
     );`,
    `-- A refused wrap that may be the right one after all stays until another one comes.
     DROP VIEW openKeyRequests;
     CREATE VIEW openKeyRequests AS
       SELECT members.roomId, members.userId, users.publicKeyJwk FROM members
         JOIN rooms ON rooms.id = members.roomId AND rooms.type IN ('text', 'voice')
         JOIN users ON users.id = members.userId AND users.publicKeyJwk <> '' AND NOT users.isBot
         WHERE members.encryptedCode = '' AND (members.invitedEncryptedCode = '' OR EXISTS (
           SELECT 1 FROM refusedGivers refused
             WHERE refused.roomId = members.roomId AND refused.userId = members.userId AND giverId = secretFrom
         ));`,
  ]);

  http.post<RoomRoute>('/api/rooms/:id/save-encrypted-code', WITH_HISTORY, async ({ caller, params, body }) => {
    const code = new Fields(body);
    database.transaction(() => {
      const room = requireMember(server, params.id, caller);
      requireCurrentEpoch(room, code);
      const before = ownSecretsLength(server, caller.id);
      saveCopy(server, room.id, caller.id, code.neededSealed('encryptedCode'), code.keyHistory('encryptedKeyHistory'));
      limitOwnSecrets(server, caller.id, before);
    });
    return {};
  });

  http.get('/api/rooms/key-requests', async ({ caller }) => {
    // Thousands may wait in the group of a stranger. Those of the others come first all the same.
    const open = database.all<KeyRequest>(
      `SELECT open.roomId, open.userId, open.publicKeyJwk FROM openKeyRequests open
         JOIN members me ON me.roomId = open.roomId AND me.userId = ? AND ${HAS_SECRET}
         WHERE NOT EXISTS (
           SELECT 1 FROM refusedGivers WHERE roomId = open.roomId AND userId = open.userId AND giverId = me.userId
         )
         ORDER BY row_number() OVER (PARTITION BY open.roomId ORDER BY random()) LIMIT ?`,
      caller.id,
      MAX_KEY_REQUESTS,
    );
    // Nobody can answer the others, so they would come up in every list.
    const usable = await findUsableKeys(new Set(open.map(({ publicKeyJwk }) => publicKeyJwk)));
    return { requests: open.filter(({ publicKeyJwk }) => usable.has(publicKeyJwk)) };
  });

  http.post<RoomRoute>('/api/rooms/:id/rekey', async ({ caller, params, body }) => {
    const answer = new Fields(body);
    const targetId = answer.id('targetUserId');
    database.transaction(() => {
      const room = requireMember(server, params.id, caller);
      requireCurrentEpoch(room, answer);
      if (!room.encryptedCode && !room.invitedEncryptedCode) throw clash('У вас нет ключа этой беседы');
      const isOpen = isRequestOpen(server, room.id, targetId) && !isRefused(server, room.id, targetId, caller.id);
      if (!isOpen) throw clash('Ключ уже передан');
      storeWrap(server, room.id, targetId, caller, answer.neededSealed('encryptedCodeForTarget'));
      // Clients answer by themselves, and the asking member decides how long its record is.
      server.sentBytes.uncounted(() => sendRoomTo(server, room.id, targetId));
    });
    return {};
  });

  // The oldest short text of each author, by which a member can tell whether a secret is the right one. What somebody has
  // written since that secret came proves nothing to them.
  http.get<RoomRoute>('/api/rooms/:id/key-proofs', async ({ caller, params }) => {
    const room = requireMember(server, params.id, caller);
    const proofs = database.all<{ authorId: string; text: string }>(
      `SELECT authorId, text FROM (
         SELECT senderId AS authorId, iif(fileName <> '', fileName, text) AS text, min(createdAt) FROM messages
           WHERE rowid IN (SELECT rowid FROM messages WHERE roomId = ?1 ORDER BY createdAt DESC LIMIT ?2)
             -- First: behind a long text, the other columns take long to reach.
             AND octet_length(text) <= ?6 AND octet_length(fileName) <= ?6
             AND coalesce(keyEpoch, 1) = ?3 AND NOT (senderId = ?4 AND createdAt >= ?5)
             AND iif(fileName <> '', fileName, text) LIKE ?7
           GROUP BY senderId
       ) ORDER BY authorId = ?9 DESC LIMIT ?8`,
      room.id,
      MESSAGES_WITH_PROOF,
      room.keyEpoch,
      caller.id,
      room.secretAt,
      MAX_KEY_PROOF,
      `${SEALED_PREFIX}%`,
      MAX_PROOFS,
      room.createdBy,
    );
    return { proofs };
  });

  http.post<RoomRoute>('/api/rooms/:id/refuse-key', async ({ caller, params, body }) => {
    const refusal = new Fields(body);
    const wrap = refusal.neededSealed('invitedEncryptedCode');
    database.transaction(() => {
      const room = requireMember(server, params.id, caller);
      if (room.invitedEncryptedCode !== wrap) throw clash('Ключ уже заменён');
      const others = database.get<{ refused: number; left: number }>(
        `SELECT count(giverId) AS refused, count(*) - count(giverId) AS left
           FROM members me LEFT JOIN refusedGivers
             ON refusedGivers.roomId = me.roomId AND refusedGivers.userId = ?2 AND giverId = me.userId
           WHERE me.roomId = ?1 AND me.userId NOT IN (?2, ?3) AND ${HAS_SECRET}`,
        room.id,
        caller.id,
        room.secretFrom,
      );
      // A doubtful secret is better than none.
      if (!others?.left || others.refused >= MAX_REFUSED_GIVERS) throw clash('Больше ни у кого нет ключа этой беседы');
      const sql = 'INSERT OR IGNORE INTO refusedGivers VALUES (?, ?, ?)';
      const isNews = database.run(sql, room.id, caller.id, room.secretFrom);
      if (!refusal.flag('isDoubtful')) {
        database.run(
          `UPDATE members SET invitedEncryptedCode = '', inviterPublicKeyJwk = '' WHERE roomId = ? AND userId = ?`,
          room.id,
          caller.id,
        );
        sendRoomTo(server, room.id, caller.id);
      }
      // Each device of the member doubts it, whenever it starts.
      if (isNews) announceKeyRequests(server, [room.id]);
    });
    return {};
  });

  http.post<RoomRoute>('/api/rooms/:id/rotate-key', WITH_HISTORY, async ({ caller, params, body }) => {
    const rotation = new Fields(body);
    database.transaction(() => {
      const room = requireManager(server, params.id, caller);
      const keyEpoch = rotation.wholeNumber('newKeyEpoch');
      if (keyEpoch !== room.keyEpoch + 1) throw staleKey();
      rotations.use(caller.id);
      const history = rotation.keyHistory('callerKeyHistory');
      const before = ownSecretsLength(server, caller.id);
      putAsideSecrets(server, room);
      database.run('UPDATE rooms SET keyEpoch = ? WHERE id = ?', keyEpoch, room.id);
      saveCopy(server, room.id, caller.id, rotation.neededSealed('callerEncryptedCode'), history);
      limitOwnSecrets(server, caller.id, before + ROTATION_LENGTH);
      // The server could open a bot's wrap. A bot gets the new secret only when a manager hands it over.
      const leftOut = [caller.id, ...botMemberIds(server, room.id)];
      for (const invite of rotation.list('memberInvites')) {
        const targetId = invite.id('targetUserId');
        if (leftOut.includes(targetId) || !findMembership(server, room.id, targetId)) continue;
        storeWrap(server, room.id, targetId, caller, invite.sealed('encryptedCodeForTarget'));
      }
      server.hooks.emit('keyRotated', room.id);
      events.send(memberIds(server, room.id), 'room:key-rotated', { roomId: room.id });
      announceKeyRequests(server, [room.id]);
    });
    return {};
  });
}

const STORE_HISTORY = 'UPDATE members SET encryptedKeyHistory = ? WHERE roomId = ? AND userId = ?';

/** Without an inviter: whoever made the room, or joined it before inviters were noted. */
const IS_FROM_FRIEND = `(members.invitedBy IS NULL OR EXISTS (
  SELECT 1 FROM friendships WHERE status = 'accepted'
    AND min(fromId, toId) = min(members.userId, members.invitedBy)
    AND max(fromId, toId) = max(members.userId, members.invitedBy)
))`;

/** A refused one doesn't count. */
const HAS_SECRET = `(me.encryptedCode <> '' OR me.invitedEncryptedCode <> '' AND NOT EXISTS (
  SELECT 1 FROM refusedGivers own WHERE own.roomId = me.roomId AND own.userId = me.userId AND own.giverId = me.secretFrom
))`;

/** A late answer must not overwrite a newer secret: whoever names an epoch means the current one. */
export function requireCurrentEpoch(room: { keyEpoch: number }, named: Fields): void {
  if (named.has('keyEpoch') && named.wholeNumber('keyEpoch') !== room.keyEpoch) throw staleKey();
}

export const staleKey = () => clash('Ключ беседы уже сменился. Повторите ещё раз.');

/** Takes the copy of somebody who has opened the wrap. A history holds the earlier secrets too. */
function saveCopy({ database }: Server, roomId: string, userId: string, encryptedCode: string, history: string): void {
  database.run(
    `UPDATE members SET encryptedCode = ?, invitedEncryptedCode = '', inviterPublicKeyJwk = ''
       WHERE roomId = ? AND userId = ?`,
    encryptedCode,
    roomId,
    userId,
  );
  if (!history) return;
  database.run(STORE_HISTORY, history, roomId, userId);
  database.run('DELETE FROM earlierCodes WHERE roomId = ? AND userId = ?', roomId, userId);
}

/** With what the histories don't hold yet: it gets shorter when they take it in. */
function ownSecretsLength({ database }: Server, userId: string): number {
  const stored = database.get<{ length: number }>(
    `SELECT (SELECT total(length(encryptedKeyHistory)) FROM members WHERE userId = ?1)
       + (SELECT total(length(encryptedCode) + length(invitedEncryptedCode)) FROM earlierCodes WHERE userId = ?1) AS length`,
    userId,
  );
  return stored?.length ?? 0;
}

/** Refuses only what the person adds. Others can fill the list too, and must not keep anybody from a new password. */
function limitOwnSecrets(server: Server, userId: string, allowed: number): void {
  const longest = Math.max(MAX_OWN_SECRETS_LENGTH, allowed);
  if (ownSecretsLength(server, userId) > longest) throw tooLarge('Слишком много ключей бесед');
}

async function findUsableKeys(keys: Set<string>): Promise<Set<string>> {
  const checked = await Promise.all([...keys].map(async (key) => ((await isUsablePublicKey(key)) ? [key] : [])));
  return new Set(checked.flat());
}

/** Takes the place of the secret that the member had. Without the caller's public key nobody could open the wrap. */
export function storeWrap(server: Server, roomId: string, targetId: string, from: Caller, wrap: string): void {
  if (wrap.length > MAX_WRAP_LENGTH) throw badRequest();
  const inviterPublicKeyJwk = findUser(server, from.id)?.publicKeyJwk;
  if (!wrap || !inviterPublicKeyJwk) return;
  server.database.run(
    `UPDATE members SET encryptedCode = '', invitedEncryptedCode = ?, inviterPublicKeyJwk = ?,
         secretFrom = ?, secretAt = ?
       WHERE roomId = ? AND userId = ?`,
    wrap,
    inviterPublicKeyJwk,
    from.id,
    server.now(),
    roomId,
    targetId,
  );
  // The owner may hand over another one after a refusal.
  const sql = 'DELETE FROM refusedGivers WHERE roomId = ? AND userId = ? AND giverId = ?';
  server.database.run(sql, roomId, targetId, from.id);
}

/** Before a new secret: whoever is away must still be able to read what was written under the old one. */
function putAsideSecrets({ database }: Server, room: MembershipRow): void {
  database.run(
    `INSERT INTO earlierCodes
       SELECT roomId, userId, ?1, encryptedCode, '', '' FROM members WHERE roomId = ?2 AND encryptedCode <> ''
       UNION ALL SELECT roomId, userId, ?1, '', invitedEncryptedCode, inviterPublicKeyJwk FROM members
         WHERE roomId = ?2 AND invitedEncryptedCode <> '' AND ?3 > (
           SELECT total(length(earlier.invitedEncryptedCode) + length(earlier.inviterPublicKeyJwk))
             FROM earlierCodes earlier
             WHERE earlier.userId = members.userId AND (earlier.roomId = ?2 OR NOT ${IS_FROM_FRIEND})
         )`,
    room.keyEpoch,
    room.id,
    MAX_EARLIER_CODES_LENGTH,
  );
  database.run(
    `UPDATE members SET encryptedCode = '', invitedEncryptedCode = '', inviterPublicKeyJwk = '' WHERE roomId = ?`,
    room.id,
  );
  database.run('DELETE FROM refusedGivers WHERE roomId = ?', room.id);
}

/**
 * A person's master key has changed. Copies that don't come along lie under the old one, and wraps can't be opened
 * with another key pair.
 */
export function replaceCopies(server: Server, userId: string, roomCodes: Fields[], newKeyPair: boolean): void {
  const { database } = server;
  const before = ownSecretsLength(server, userId);
  database.run(`UPDATE members SET encryptedCode = '', encryptedKeyHistory = '' WHERE userId = ?`, userId);
  database.run(`DELETE FROM earlierCodes WHERE userId = ? AND (encryptedCode <> '' OR ?)`, userId, newKeyPair);
  if (newKeyPair) {
    database.run(`UPDATE members SET invitedEncryptedCode = '', inviterPublicKeyJwk = '' WHERE userId = ?`, userId);
  }
  for (const code of roomCodes) {
    const room = findMembership(server, code.id('roomId'), userId);
    if (!room) continue;
    requireCurrentEpoch(room, code);
    const encryptedCode = code.sealed('encryptedCode');
    const history = code.keyHistory('encryptedKeyHistory');
    // The request for a better secret than a refused one stays open, and the wrap with it.
    const isWrapRefused = room.invitedEncryptedCode && isRequestOpen(server, room.id, userId);
    if (encryptedCode && !isWrapRefused) saveCopy(server, room.id, userId, encryptedCode, history);
    // Whoever still waits for the newest secret keeps the earlier ones.
    else database.run(STORE_HISTORY, history, room.id, userId);
  }
  limitOwnSecrets(server, userId, before);
}

export function roomsOfMember({ database }: Server, userId: string): string[] {
  return database
    .all<{ roomId: string }>('SELECT roomId FROM members WHERE userId = ?', userId)
    .map((row) => row.roomId);
}

export function isRequestOpen({ database }: Server, roomId: string, userId: string): boolean {
  return Boolean(database.get('SELECT 1 FROM openKeyRequests WHERE roomId = ? AND userId = ?', roomId, userId));
}

/** Whether this member has got a wrong secret from that one. */
export function isRefused({ database }: Server, roomId: string, userId: string, giverId: string): boolean {
  const sql = 'SELECT 1 FROM refusedGivers WHERE roomId = ? AND userId = ? AND giverId = ?';
  return Boolean(database.get(sql, roomId, userId, giverId));
}

/** Asks the members who have the secret, where somebody lacks it. */
export function announceKeyRequests({ database, events }: Server, roomIds: string[]): void {
  const holders = database.all<{ userId: string }>(
    `SELECT DISTINCT me.userId FROM members me
       WHERE me.roomId IN (SELECT roomId FROM openKeyRequests WHERE roomId IN (SELECT value FROM json_each(?)))
         AND ${HAS_SECRET}`,
    JSON.stringify(roomIds),
  );
  if (holders.length > 0)
    events.send(
      holders.map((holder) => holder.userId),
      'room:key-request',
    );
}
