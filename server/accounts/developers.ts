/*
 * Gives the developer role to a caller who knows the configured code, and lets developers list
 * accounts, delete them and set new passwords. Deletion and password reset each run as one
 * transaction that first ends the person's sessions, then walks the rooms found by roomsOf, and
 * last touches the user row. The rows are the only memory between these steps, so whatever is
 * looked up through them has to be read before they are deleted.
 */
import type { Server } from '../base/context';
import { Fields } from '../base/fields';
import { hashVerifier, sameSecret } from '../base/passwords';
import { RateLimiter } from '../base/rateLimiter';
import { badRequest, forbidden } from '../base/refusal';
import { endSessions } from '../base/sessions';
import { shareOfStranger } from '../base/shares';
import { dropPicture } from '../files/files';
import { leaveAllParties } from '../media/party/membership';
import {
  announceProfile,
  deleteUser,
  LISTED_COLUMNS,
  type ListedUserRow,
  listedUser,
  ownUser,
  requireDeveloper,
  requirePerson,
  requireUser,
} from '../people/users';
import { leaveRoom } from '../rooms/joiningAndLeaving';
import { deleteRoom } from '../rooms/rooms';
import { replaceCopies } from '../rooms/secrets';
import { deletePacksOf } from '../stickers/packs';
import { deleteGalleryOf } from './gallery';

/** The developer role, and what it may do with accounts. */
export function developers(server: Server): void {
  const { database, http, events, settings } = server;
  // One limiter serves every activation request of this server. It runs on server.now, so a clock
  // given in the settings governs the tries too.
  const tries = new RateLimiter(server.now);

  http.post('/api/dev/activate', async (request) => {
    const { caller, socket } = request;
    const code = new Fields(request.body).sealed('code');
    // By address: more accounts must not bring more tries.
    const asker = { ...shareOfStranger(request.raw), socket };
    const { devCode } = settings;
    // Without a configured code the first operand is false and every code is refused; the fallback
    // after ?? is then never compared.
    const isRight = await tries.check(asker, caller.id, () => Boolean(devCode) && sameSecret(code, devCode ?? ''));
    if (!isRight) throw forbidden('Неверный код Разработчика');
    database.run('UPDATE users SET isDev = 1 WHERE id = ?', caller.id);
    // This gets only the id, so the row must already carry the new role.
    announceProfile(server, caller.id);
    return { user: ownUser(server, caller.id) };
  });

  http.get('/api/dev/users', async ({ caller }) => {
    requireDeveloper(server, caller);
    const everybody = database.all<ListedUserRow>(`SELECT ${LISTED_COLUMNS} FROM users ORDER BY username`);
    return { users: everybody.map((row) => listedUser(server, row)) };
  });

  http.delete<{ Params: { id: string } }>('/api/dev/users/:id', async ({ caller, params }) => {
    requireDeveloper(server, caller);
    // The caller's own account stays, so at least one developer is left after each deletion.
    if (params.id === caller.id) throw badRequest('Нельзя удалить свой аккаунт');
    // Read before the transaction, because the picture paths in this row are still needed once the
    // row is gone.
    const user = requireUser(server, params.id);
    database.transaction(() => {
      endSessions(server, user.id, 'auth:deleted');
      for (const room of roomsOf(user.id)) {
        if (room.type === 'dm') deleteRoom(server, room.id);
        else leaveRoom(server, room.id, user.id);
      }
      leaveAllParties(server, user.id);
      // The recipients come from the friendships table, so they are looked up while the account
      // still exists.
      events.send(friendsAndRequests(user.id), 'friends:updated');
      deletePacksOf(server, user.id);
      deleteGalleryOf(server, user.id);
      deleteUser(server, user.id);
      // A path may stand here twice: an avatar uploaded without an original is stored in both
      // avatar columns.
      const pictures = [user.avatarUrl, user.avatarOriginalUrl, user.bannerUrl, user.bgUrl];
      for (const url of pictures) dropPicture(server, url);
    });
    return {};
  });

  http.post<{ Params: { id: string } }>('/api/dev/users/:id/password', async ({ caller, params, body }) => {
    requireDeveloper(server, caller);
    // The slow hash is awaited before the user is looked up. From there to the last write nothing
    // is awaited, so no other request can change the account in between.
    const verifier = await hashVerifier(new Fields(body).neededSealed('newAuthHash'), settings.passwordCost);
    const user = requirePerson(server, params.id);
    database.transaction(() => {
      endSessions(server, user.id, 'auth:password-reset');
      // The old password locked their secrets, and there is nobody else in these rooms who could hand them over again.
      for (const room of roomsOf(user.id)) {
        // Bots don't count as people: a group of this person and two bots has people = 1 and goes,
        // while one more person makes it 2 and it stays.
        if (room.type !== 'dm' && room.people === 1) deleteRoom(server, room.id);
      }
      // The verifier and both keys change in one statement, so no row ever pairs the new password
      // with the old keys.
      database.run(
        `UPDATE users SET verifier = ?, verifierForm = 'authHash', publicKeyJwk = '', encryptedPrivateKey = ''
           WHERE id = ?`,
        verifier,
        user.id,
      );
      replaceCopies(server, user.id, [], true);
      announceProfile(server, user.id);
    });
    return {};
  });

  // The inner query counts the members of each room, and its join leaves out bots: two people and
  // a bot give people = 2. The person asked about is counted too.
  function roomsOf(userId: string): { id: string; type: string; people: number }[] {
    return database.all(
      `SELECT id, type, (
           SELECT count(*) FROM members JOIN users ON users.id = userId AND NOT isBot WHERE roomId = rooms.id
         ) AS people
         FROM rooms WHERE id IN (SELECT roomId FROM members WHERE userId = ?)`,
      userId,
    );
  }

  // Looks at both directions of a friendship. UNION removes duplicates, so somebody found in both
  // is told once.
  function friendsAndRequests(userId: string): string[] {
    return database
      .all<{ id: string }>(
        'SELECT toId AS id FROM friendships WHERE fromId = ?1 UNION SELECT fromId FROM friendships WHERE toId = ?1',
        userId,
      )
      .map((row) => row.id);
  }
}
