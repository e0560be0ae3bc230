/*
 * Keeps each friendship as a single row for the pair, which starts as a pending request and then
 * is either accepted or deleted. The routes list these rows from the caller's point of view,
 * create them and answer them. Every change of a row ends with an event to both people, as it
 * alters the lists of both.
 */
import { randomUUID } from 'node:crypto';
import type { Friendship } from '../../protocol/records';
import { Allowance } from '../base/allowance';
import type { Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest, forbidden, notFound } from '../base/refusal';
import { findUser, findUserByName, listedUser, normalizeUsername, publicUser, type UserRow } from './users';

/** Each is announced to a stranger, and may be withdrawn and sent again. */
const REQUESTS_PER_SECOND = 0.2;
const REQUESTS_IN_A_ROW = 100;

/** The newest. Others wait behind them: from many accounts, anybody can send thousands. */
const MAX_INCOMING = 100;

interface FriendshipRow {
  id: string;
  fromId: string;
  toId: string;
  status: 'pending' | 'accepted';
}

/**
 * The unique index on the smaller and the larger id makes the pair unordered: with a row from A to
 * B, none from B to A can be added. So one lookup is enough to know how two people stand.
 */
export function friends(server: Server): void {
  const { database, http, events } = server;
  const requests = new Allowance(REQUESTS_PER_SECOND, REQUESTS_IN_A_ROW);
  database.migrate('friends', [
    `CREATE TABLE friendships (
       id TEXT PRIMARY KEY,
       fromId TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
       toId TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
       status TEXT NOT NULL
     );
     CREATE UNIQUE INDEX friendshipOfPair ON friendships (min(fromId, toId), max(fromId, toId));
     CREATE INDEX friendshipsFrom ON friendships (fromId);
     CREATE INDEX friendshipsTo ON friendships (toId);`,
  ]);

  // The condition becomes part of the SQL, so it must stay a fixed text from this route and never
  // hold input. A limit of -1 means no limit in SQLite: friends and outgoing requests come whole.
  http.get('/api/friends', async ({ caller }) => {
    const list = (condition: string, longest = -1): Friendship[] =>
      database
        .all<UserRow & { friendshipId: string; status: FriendshipRow['status'] }>(
          `SELECT users.*, friendships.id AS friendshipId, status FROM friendships
             JOIN users ON users.id IN (fromId, toId) AND users.id <> ?1
             WHERE ${condition} ORDER BY friendships.rowid DESC LIMIT ?2`,
          caller.id,
          longest,
        )
        .map((row) => {
          // The join picks whichever side of the pair isn't the caller, so the same query serves
          // requests in both directions.
          const { friendshipId, status } = row;
          // Full profiles go out for accepted friends only. Pending ones get the short form, since
          // strangers can fill that list.
          return { friendshipId, status, user: (status === 'accepted' ? publicUser : listedUser)(server, row) };
        });
    return {
      friends: list(`(fromId = ?1 OR toId = ?1) AND status = 'accepted'`),
      incomingRequests: list(`toId = ?1 AND status = 'pending'`, MAX_INCOMING),
      outgoingRequests: list(`fromId = ?1 AND status = 'pending'`),
    };
  });

  http.post('/api/friends/request', async ({ caller, body }) => {
    const wanted = new Fields(body);
    const target = wanted.value('targetUserId')
      ? findUser(server, wanted.id('targetUserId'))
      : findUserByName(server, normalizeUsername(wanted.text('targetUsername', 200)));
    if (!target || target.isBot) throw notFound('Пользователь не найден');
    if (target.id === caller.id) throw badRequest('Нельзя добавить в друзья себя');
    const existing = findFriendship(server, caller.id, target.id);
    if (existing?.status === 'accepted') throw badRequest('Вы уже друзья');
    // The other person asked first, so asking back accepts their request. This comes before the
    // allowance and uses none of it.
    if (existing?.toId === caller.id) {
      accept(existing);
      return { message: 'Заявка принята' };
    }
    // Repeating one's own pending request gets the same answer as the first, but stores, announces
    // and uses up nothing.
    if (!existing) {
      requests.use(caller.id);
      database.run(`INSERT INTO friendships VALUES (?, ?, ?, 'pending')`, randomUUID(), caller.id, target.id);
      events.send([caller.id, target.id], 'friends:updated');
    }
    return { message: 'Запрос отправлен' };
  });

  http.post('/api/friends/respond', async ({ caller, body }) => {
    const answer = new Fields(body);
    const friendship = database.get<FriendshipRow>(
      'SELECT * FROM friendships WHERE id = ?1 AND ?2 IN (fromId, toId)',
      answer.id('friendshipId'),
      caller.id,
    );
    // Somebody else's friendship gets the same answer as an unknown id, because the query already
    // demands that the caller is one of the two.
    if (!friendship) throw notFound('Заявка не найдена');
    const action = answer.value('action');
    if (action === 'accept') {
      if (friendship.toId !== caller.id) throw forbidden('Заявку принимает тот, кому она отправлена');
      accept(friendship);
    } else if (action === 'reject') {
      // Status and direction aren't checked: the same action declines a request, withdraws one's
      // own and ends a friendship. With the row gone, either side may ask again.
      database.run('DELETE FROM friendships WHERE id = ?', friendship.id);
      events.send([friendship.fromId, friendship.toId], 'friends:updated');
    } else {
      throw badRequest();
    }
    return {};
  });

  function accept(friendship: FriendshipRow): void {
    database.run(`UPDATE friendships SET status = 'accepted' WHERE id = ?`, friendship.id);
    events.send([friendship.fromId, friendship.toId], 'friends:updated');
  }
}

export function areFriends(server: Server, oneId: string, otherId: string): boolean {
  return findFriendship(server, oneId, otherId)?.status === 'accepted';
}

/**
 * Finds the row whichever way the request went: ('b', 'a') and ('a', 'b') both look up 'a' and
 * 'b'. The expressions repeat those of the unique index, which SQLite needs in order to use it.
 */
function findFriendship({ database }: Server, oneId: string, otherId: string): FriendshipRow | undefined {
  return database.get<FriendshipRow>(
    'SELECT * FROM friendships WHERE min(fromId, toId) = min(?1, ?2) AND max(fromId, toId) = max(?1, ?2)',
    oneId,
    otherId,
  );
}
