/*
 * Exercises the account routes over real HTTP and sockets: sign-up, sign-in, password and key
 * changes, and what developers may do to others. Most tests share one server with seeded accounts
 * and a clock that the tests move by hand, so failed tries counted in one test still weigh on the
 * next until the clock jumps. Tests that need slow hashing or no developer code start a server of
 * their own. People come from the register and signIn helpers, and each keeps a token, a socket
 * and the events received.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { afterAll, beforeAll, describe, expect, it, onTestFinished } from 'vitest';
import { call, makeGroup, PUBLIC_KEY, register, signIn, verifiers } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

let server: TestServer;
/**
 * Shared by the whole suite. Tests add 61,000 ms to it to let earlier failed tries lapse without
 * really waiting.
 */
let time = Date.now();

beforeAll(async () => {
  server = await startTestServer({
    devCode: 'тайный код',
    // Each reading moves the clock on by a millisecond, so no two readings are equal.
    now: () => time++,
    accounts: [
      { username: 'current', authHash: 'current пароль' },
      { username: 'older', legacyAuthHash: 'older пароль', kdfVersion: 3, encryptedPrivateKey: 'under the old key' },
      { username: 'oldest', legacyV1Hash: 'oldest пароль', kdfVersion: 1 },
      { username: 'boss', authHash: 'current пароль', isDev: true },
    ],
  });
});
afterAll(() => server.close());

/**
 * Sends all the verifiers that the password yields, as the server compares the one whose form the
 * account holds. It returns the answer whatever its status, so refusals can be checked too.
 */
const login = (username: string, password: string) =>
  call(server, '', 'POST', '/api/auth/login', { username, ...verifiers(password) });

/**
 * Version 4 equals CURRENT_KDF in accounts.ts. The server stores that constant whatever number is
 * sent, so another number here would break the comparisons with the returned user.
 */
const newKeys = { kdfSalt: 'new salt', kdfVersion: 4, encryptedPrivateKey: 'under the new key' };

/**
 * The route reads the current form of the old password as oldAuthHash but the older forms under
 * their usual names, hence the renaming. What is in more comes last and so replaces defaults, such
 * as the empty roomCodes.
 */
function passwordChange(oldPassword: string, newPassword: string, more: object = {}) {
  const { authHash: oldAuthHash, ...older } = verifiers(oldPassword);
  return { oldAuthHash, ...older, newAuthHash: verifiers(newPassword).authHash, roomCodes: [], ...newKeys, ...more };
}

describe('signing up and in', () => {
  it('finds the account however its name is typed, and gives its owner the own keys', async () => {
    const anna = await register(server, ' @Анна ', { displayName: 'Анна' });
    expect(anna.user).toMatchObject({ username: 'анна', kdfSalt: 'salt', encryptedPrivateKey: expect.any(String) });
    expect((await login('@АННА', 'пароль')).body.user.id).toBe(anna.id);
    const boris = await register(server, 'boris');
    const { user } = await boris.get(`/api/users/${anna.id}`);
    expect(user.username).toBe('анна');
    // Another person's view of the profile must have no field about private keys, key derivation
    // or verifiers.
    expect(Object.keys(user).filter((field) => /private|kdf|verifier/i.test(field))).toEqual([]);
    // Neither the verifier as it was sent nor the session token may be found again in that form.
    expect(server.findTraces('current пароль')).toEqual([]);
    expect(server.findTraces(anna.token)).toEqual([]);
  });

  it.each([
    ['taken', 'Current', 409, 'Этот username уже занят'],
    ['too short', 'a', 400, /от 2 до 32/],
    ['with a blank', 'a b', 400, /от 2 до 32/],
  ])('refuses a name that is %s', async (_case, username, status, text) => {
    // The keys are left out on purpose: the route checks the name before it reads them, so the
    // answer is about the name. 'Current' clashes with the seeded 'current' because names are
    // compared in lower case.
    const answer = await call(server, '', 'POST', '/api/auth/register', { username, authHash: 'x' });
    expect(answer).toMatchObject({ status, body: { error: expect.stringMatching(text) } });
  });

  it.each(['current', 'older', 'oldest'])(
    'opens an account that holds the %s verifier, then keeps the current',
    async (name) => {
      expect((await login(name, 'другой')).status).toBe(401);
      expect((await login(name, 'пароль')).status).toBe(200);
      const onlyCurrent = { username: name, authHash: 'current пароль' };
      // After the sign-in above, the current verifier alone has to be enough, because that sign-in
      // replaced an older one.
      expect((await call(server, '', 'POST', '/api/auth/login', onlyCurrent)).status).toBe(200);
      // The stored form is now authHash, which this body lacks, so the older verifiers no longer
      // open the account.
      const onlyOlder = { username: name, legacyAuthHash: 'older пароль', legacyV1Hash: 'oldest пароль' };
      expect((await call(server, '', 'POST', '/api/auth/login', onlyOlder)).status).toBe(401);
    },
  );

  it('says the same about a wrong password and an unknown name, and limits tries also when sent at once', async () => {
    // Sent together, so the limiter has to count tries that are still being checked. Of 25, 20 are
    // checked and fail, and 5 are turned away.
    const tries = await Promise.all(Array.from({ length: 25 }, () => login('nobody', 'x')));
    expect(tries.filter(({ status }) => status === 401)).toHaveLength(20);
    expect(tries.filter(({ status }) => status === 429)).toHaveLength(5);
    expect(tries[0]?.body.error).toBe('Неверный логин или пароль');
    // The limit reached above belongs to the name 'nobody'; another name from the same address
    // still gets in.
    expect((await login('current', 'пароль')).status).toBe(200);
    time += 61_000;
    expect((await login('nobody', 'x')).status).toBe(401);
  });

  it('limits failed tries for each address too, but not a household that signs in at once', async () => {
    time += 61_000;
    // More sign-ins than the 40 failures allowed below, yet all pass: successful ones must not use
    // up the allowance.
    const honest = await Promise.all(Array.from({ length: 50 }, () => login('current', 'пароль')));
    expect(honest.filter(({ status }) => status !== 200)).toEqual([]);
    // Every try has a name of its own, so the limit for a single name cannot be what stops them.
    // 10 refusals out of 50 put the limit for the address at 40.
    const tries = await Promise.all(Array.from({ length: 50 }, (_, index) => login(`nobody${index}`, 'x')));
    expect(tries.filter(({ status }) => status === 429)).toHaveLength(10);
    // The next tests come from the same address and would otherwise start out blocked.
    time += 61_000;
  });

  it('behind a proxy, lets nobody be locked out by others who guess', async () => {
    time += 61_000;
    const loginFrom = async (address: string, password: string) => {
      // Only the last forwarded address differs between the callers, so the server has to tell
      // them apart by that one and not by the first.
      const { status } = await fetch(`${server.url}/api/auth/login`, {
        method: 'POST',
        headers: { 'content-type': 'application/json', 'x-forwarded-for': `10.0.0.1, ${address}` },
        body: JSON.stringify({ username: 'current', ...verifiers(password) }),
      });
      return status;
    };
    for (let count = 0; count < 20; count += 1) await loginFrom('192.0.2.1', 'x');
    // Even the right password is refused here once 20 guesses have failed, while the other address
    // still opens the same account. The limit on a name therefore holds for each address
    // separately.
    expect(await loginFrom('192.0.2.1', 'пароль')).toBe(429);
    expect(await loginFrom('192.0.2.2', 'пароль')).toBe(200);
  });

  it('tells whether somebody still waits for their turn', async () => {
    // The higher cost makes a hash last long enough for the polling to catch a request that is
    // still waiting.
    const slow = await startTestServer({ passwordCost: 2 ** 15 });
    onTestFinished(() => slow.close());
    const isWaiting = async () => (await call(slow, '', 'GET', '/api/auth/queue?attempt=own')).body.waiting;
    const other = call(slow, '', 'POST', '/api/auth/login', { username: 'x' });
    // Only this request carries an attempt id, so the queue answer for 'own' cannot be due to the
    // other one.
    const own = call(slow, '', 'POST', '/api/auth/login', { username: 'x', attempt: 'own' });
    await expect.poll(isWaiting).toBe(true);
    expect((await own).status).toBe(401);
    // The attempt is struck off when the response closes, which may be slightly after the client
    // has its answer, hence polling again.
    await expect.poll(isWaiting).toBe(false);
    await other;
  });

  it('does no slow work for newcomers who have left before their turn', async () => {
    const slow = await startTestServer({ passwordCost: 2 ** 15 });
    onTestFinished(() => slow.close());
    const countUsers = () => slow.rows('SELECT 1 FROM users').length;
    const patience = new AbortController();
    const keys = { publicKeyJwk: 'x', encryptedPrivateKey: 'x', kdfSalt: 'x' };
    // An aborted fetch rejects; turning that into null lets Promise.all below wait for the whole
    // crowd.
    const askAs = (username: string) =>
      fetch(`${slow.url}/api/auth/register`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ username, authHash: 'x', ...keys }),
        signal: patience.signal,
      }).catch(() => null);
    const asked = Array.from({ length: 20 }, (_, index) => askAs(`hasty${index}`));
    // Leaving only once an account exists shows that the queue was moving when the rest gave up.
    await expect.poll(countUsers).toBeGreaterThan(0);
    patience.abort();
    await Promise.all(asked);
    // This sign-up queues behind the hasty ones, so when it is done they have been either served
    // or dropped. Had all been served, there would be at least 21 accounts.
    (await register(slow, 'patient')).leave();
    expect(countUsers()).toBeLessThan(15);
  });

  it.each([
    ['a large body', '/api/auth/login', { padding: 'x'.repeat(64 * 1024) }, 413],
    ['a long key', '/api/auth/register', { username: 'long', authHash: 'x', publicKeyJwk: 'x'.repeat(1025) }, 400],
    ['countless values where large bodies are due', '/api/auth/change-password', Array(200_000).fill([]), 413],
  ])('refuses %s', async (_case, path, body, status) => {
    // The password change needs a session, and the body must be refused although the caller is
    // signed in.
    const { token } = (await login('current', 'пароль')).body;
    const keys = { encryptedPrivateKey: 'x', kdfSalt: 'x' };
    // A list is sent as the body itself, since spreading it would make an object with numbered
    // fields. The other bodies get the remaining needed keys, so that only the tested value can be
    // at fault.
    const sent = Array.isArray(body) ? body : { ...keys, ...body };
    expect((await call(server, token, 'POST', path, sent)).status).toBe(status);
  });

  it('ends a session for good', async () => {
    const device = await signIn(server, 'current');
    // Listening starts before the logout, or the refusal of the socket's next connection could be
    // missed.
    const refused = new Promise<Error>((resolve) => device.socket.once('connect_error', resolve));
    await device.post('/api/auth/logout');
    expect((await refused).message).toBe('Unauthorized');
    expect((await device.call('GET', '/api/rooms')).status).toBe(401);
    // Logging out again succeeds: the route is open and has nothing to do for a token without a
    // session.
    expect((await device.call('POST', '/api/auth/logout')).status).toBe(200);
    device.leave();
  });
});

describe('changing the password', () => {
  it('moves keys and room secrets together, ends other devices, and keeps the caller', async () => {
    const [vera, friend] = [
      await register(server, 'vera', { publicKeyJwk: PUBLIC_KEY }),
      await register(server, 'friend'),
    ];
    const roomId = await makeGroup(vera, friend);
    const forgotten = await makeGroup(vera, friend);
    // Takes the events so far out of the way, so that the key request checked later must come from
    // the password change.
    await friend.events();
    const phone = await signIn(server, 'vera');
    const phoneLeft = new Promise((resolve) => phone.socket.once('connect_error', resolve));

    const wrong = await vera.call('POST', '/api/auth/change-password', passwordChange('не тот', 'новый'));
    expect(wrong).toMatchObject({ status: 403, body: { error: 'Текущий пароль указан неверно' } });

    // The group is still at key epoch 1, so a copy made for epoch 2 is refused.
    const stale = { roomCodes: [{ roomId, encryptedCode: 'new copy', keyEpoch: 2 }] };
    expect(
      (await vera.call('POST', '/api/auth/change-password', passwordChange('пароль', 'новый', stale))).status,
    ).toBe(409);
    // The new salt is written before the room copies are checked. Finding the old salt and a
    // working old password shows that the transaction took everything back.
    expect((await vera.get(`/api/users/${vera.id}`)).user.kdfSalt).toBe('salt');
    expect((await login('vera', 'пароль')).status).toBe(200);

    const roomCodes = [{ roomId, encryptedCode: 'new copy', encryptedKeyHistory: 'history', keyEpoch: 1 }];
    const { user } = await vera.post('/api/auth/change-password', passwordChange('пароль', 'новый', { roomCodes }));
    expect(user).toMatchObject(newKeys);
    expect(await vera.room(roomId)).toMatchObject({ encryptedCode: 'new copy', encryptedKeyHistory: 'history' });
    // No new copy was sent for this group. The old one lay under the old master key and is useless
    // now, so both copies are emptied and the friend is asked for the key.
    expect(await vera.room(forgotten)).toMatchObject({ encryptedCode: '', invitedEncryptedCode: '' });
    expect(await friend.eventNames()).toContain('room:key-request');
    expect((await friend.get('/api/rooms/key-requests')).requests).toMatchObject([
      { roomId: forgotten, userId: vera.id },
    ]);

    // The phone is told why before it is cut off; the caller keeps the session and gets no such
    // event.
    await phoneLeft;
    expect(phone.received.map(({ event }) => event)).toContain('auth:password-changed');
    expect(await vera.eventNames()).not.toContain('auth:password-changed');
    expect((await login('vera', 'пароль')).status).toBe(401);
    expect((await login('vera', 'новый')).status).toBe(200);
    phone.leave();
  });

  it('works whatever a thief does with another device', async () => {
    const vera = await register(server, 'robbed');
    const thief = await signIn(server, 'robbed');
    const path = '/api/auth/change-password';
    // These failures exhaust the allowance of the thief's session, after which even the right
    // password gets 429.
    for (let count = 0; count < 20; count += 1) await thief.call('POST', path, passwordChange('x', 'y'));
    expect((await thief.call('POST', path, passwordChange('пароль', 'y'))).status).toBe(429);

    // Announces 8,000,000 bytes but sends only a brace, so each request stays open and occupies
    // the server.
    const head = [
      `POST ${path} HTTP/1.1`,
      'Host: x',
      `Authorization: Bearer ${thief.token}`,
      'Content-Length: 8000000',
    ];
    // Without an error handler, a connection reset by the server would throw in the test process.
    const endless = Array.from({ length: 4 }, () => connect(server.port, 'localhost').on('error', () => {}));
    for (const connection of endless)
      connection.write([...head, 'Content-Type: application/json', '', '{'].join('\r\n'));
    // One answer is proof that the requests have reached the server before the owner's turn comes.
    await Promise.race(endless.map((connection) => once(connection, 'data')));

    // Same account and same name, but another session: neither the thief's failed tries nor the
    // open requests may count against it.
    expect((await vera.call('POST', path, passwordChange('пароль', 'новый'))).status).toBe(200);
    for (const connection of endless) connection.destroy();
    for (const device of [vera, thief]) device.leave();
  });

  it('upgrades an older key version once', async () => {
    // Signing in has replaced this account's old verifier but not its key version, which is still
    // 3, so the upgrade is open to both devices.
    const [device, other] = [await signIn(server, 'older'), await signIn(server, 'older')];
    // Lacks encryptedPrivateKey. Accepting it would wipe the private key that the account has.
    const lost = await device.call('POST', '/api/auth/upgrade-kdf', { kdfSalt: 'x', kdfVersion: 4, roomCodes: [] });
    expect(lost.status).toBe(400);
    const { user } = await device.post('/api/auth/upgrade-kdf', { ...newKeys, roomCodes: [] });
    expect(user).toMatchObject(newKeys);
    // It holds the old key.
    expect((await other.call('GET', '/api/rooms')).status).toBe(401);
    // The account is at version 4 now, so a second upgrade is refused and the salt of the first
    // one stays.
    expect((await device.call('POST', '/api/auth/upgrade-kdf', { ...newKeys, kdfSalt: 'late' })).status).toBe(409);
    expect((await device.get(`/api/users/${device.id}`)).user.kdfSalt).toBe('new salt');
  });
});

describe('developers', () => {
  it('get the role for the code only', async () => {
    const device = await register(server, 'curious');
    expect((await device.call('GET', '/api/dev/users')).status).toBe(403);
    const wrong = await device.call('POST', '/api/dev/activate', { code: 'код' });
    expect(wrong).toMatchObject({ status: 403, body: { error: 'Неверный код Разработчика' } });
    expect((await device.post('/api/dev/activate', { code: 'тайный код' })).user.isDev).toBe(true);
    // The four seeded accounts and this new one make at least five.
    expect((await device.get('/api/dev/users')).users.length).toBeGreaterThan(4);

    // Without a developer code in its settings, a server gives the role to nobody.
    const closed = await startTestServer();
    const other = await register(closed, 'curious');
    expect((await other.call('POST', '/api/dev/activate', { code: '' })).status).toBe(403);
    await closed.close();
  });

  it('cannot be guessed faster with more accounts', async () => {
    // Lets the wrong code of the previous test lapse, as it would count towards the 40.
    time += 61_000;
    const statuses: number[] = [];
    for (const name of ['guess1', 'guess2', 'guess3']) {
      const device = await register(server, name);
      for (let i = 0; i < 15; i++)
        statuses.push((await device.call('POST', '/api/dev/activate', { code: 'x' })).status);
      device.leave();
    }
    // The tries run one after another, so the order is exact: two accounts use up 30, the third
    // gets 10 more, and its last 5 are refused.
    expect(statuses).toEqual([...Array(40).fill(403), ...Array(5).fill(429)]);
  });

  it('reset a password: what it protected can only be given back by others', async () => {
    const [boss, lost, friend] = [
      await signIn(server, 'boss'),
      await register(server, 'lost'),
      await register(server, 'pal'),
    ];
    const roomId = await makeGroup(lost, friend);
    const alone = await makeGroup(lost);
    await lost.post('/api/rooms/saved', { encryptedCode: 'own' });
    // This is the verifier that the sign-in below derives from 'новый'; the developer sends it
    // without knowing the old password.
    await boss.post(`/api/dev/users/${lost.id}/password`, { newAuthHash: 'current новый' });
    lost.leave();

    expect((await login('lost', 'пароль')).status).toBe(401);
    const back = await signIn(server, 'lost', 'новый');
    expect(back.user).toMatchObject({ publicKeyJwk: '', encryptedPrivateKey: '', kdfSalt: 'salt' });
    // Only the group shared with the friend is left. Nobody else holds the secrets of the group of
    // one or of the saved messages, so those rooms are gone.
    expect((await back.rooms()).map(({ id }) => id)).toEqual([roomId]);
    expect(roomId).not.toBe(alone);
    // With no public key yet, there is nothing that a friend could encrypt the room's secret for.
    expect((await friend.get('/api/rooms/key-requests')).requests).toEqual([]);

    await friend.events();
    const keys = { publicKeyJwk: PUBLIC_KEY, encryptedPrivateKey: 'new private' };
    expect((await back.post(`/api/users/${back.id}/e2ee-keys`, keys)).user).toMatchObject(keys);
    // Keys can be set this way only while one of the pair is missing.
    expect((await back.call('POST', `/api/users/${back.id}/e2ee-keys`, keys)).status).toBe(409);
    // The order counts: the profile with the new public key arrives before the request to encrypt
    // for it.
    expect(await friend.eventNames()).toEqual(['user:updated', 'room:key-request']);
    const { requests } = await friend.get('/api/rooms/key-requests');
    expect(requests).toEqual([{ roomId, userId: lost.id, publicKeyJwk: PUBLIC_KEY }]);
  });

  it('delete an account: it leaves its rooms, and its messages keep its last name', async () => {
    const [boss, gone, friend] = [
      await signIn(server, 'boss'),
      await register(server, 'gone'),
      await register(server, 'stays'),
    ];
    const roomId = await makeGroup(gone, friend);
    await gone.send(roomId, 'before');
    const { room: direct } = await gone.post('/api/rooms/dm', { targetUserId: friend.id });
    await friend.post('/api/friends/request', { targetUserId: gone.id });
    // Clears the events of the setup, so that those below stem from the deletion.
    await friend.events();

    // Developers cannot delete their own account by this route.
    expect((await boss.call('DELETE', `/api/dev/users/${boss.id}`)).status).toBe(400);
    await boss.call('DELETE', `/api/dev/users/${gone.id}`);
    const events = await friend.events();
    // A direct chat disappears with either person, while the group lives on with one member, and
    // its ownership passes to the friend.
    expect(events).toContainEqual({ event: 'room:deleted', payload: { roomId: direct.id } });
    expect(events).toContainEqual({
      event: 'room:member-left',
      payload: { roomId, userId: gone.id, memberCount: 1, newOwnerId: friend.id },
    });
    expect(events.map(({ event }) => event)).toContain('friends:updated');
    const { messages } = await friend.get(`/api/rooms/${roomId}/messages`);
    expect(messages).toMatchObject([{ text: 'before', senderUsername: 'gone' }]);
    expect((await friend.call('GET', `/api/users/${gone.id}`)).status).toBe(404);
    expect((await gone.call('GET', '/api/rooms')).status).toBe(401);
    gone.leave();
    // The name is free again, although the old message still shows it.
    await register(server, 'gone');
  });
});
