/*
 * Runs one test server against which strangers press on Anna's room list by sheer numbers, by
 * repeated invitations and by oversized messages, and checks what the list still shows. Anna,
 * Boris and Vera are registered once and shared by the tests, while further people are registered
 * where they are needed. The first test expects the exact contents of Anna's list, so it needs a
 * list to which no other test has added rooms; the last one, for instance, makes a group for her.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { MAX_MESSAGE_TEXT } from '../../protocol/limits';
import { call, type Device, fillRooms, makeGroup, register, verifiers } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

let server: TestServer;
let anna: Device;
let boris: Device;
let vera: Device;

beforeAll(async () => {
  server = await startTestServer();
  [anna, boris, vera] = [
    await register(server, 'anna'),
    await register(server, 'boris'),
    await register(server, 'vera'),
  ];
});
afterAll(async () => {
  // The devices leave before the server they are connected to closes.
  for (const device of [anna, boris, vera]) device.leave();
  await server.close();
});

/** The id of the chat that this person has begun with Anna. */
const writeToAnna = async (token: string): Promise<string> =>
  (await call(server, token, 'POST', '/api/rooms/dm', { targetUserId: anna.id })).body.room.id;

it('a crowd of strangers can neither fill the lists nor hide friends, opened chats and whoever writes last', async () => {
  await boris.post('/api/friends/request', { targetUserId: anna.id });
  await anna.post('/api/friends/request', { targetUserId: boris.id });
  // Boris's chat is to stay visible through friendship, Vera's because Anna has read it.
  const known = [await writeToAnna(boris.token), await writeToAnna(vera.token)];
  await anna.emit('messages:read', { roomId: known[1], userId: anna.id });

  const crowd: { token: string; roomId: string }[] = [];
  // Two more than the 100 places for strangers, so stranger0 and stranger1 must drop out.
  for (let count = 0; count < 102; count += 1) {
    const keys = { publicKeyJwk: 'x', encryptedPrivateKey: 'x', kdfSalt: 'x' };
    const account = { username: `stranger${count}`, ...verifiers('пароль'), ...keys };
    const { token } = (await call(server, '', 'POST', '/api/auth/register', account)).body;
    await call(server, token, 'POST', '/api/friends/request', { targetUserId: anna.id });
    crowd.push({ token, roomId: await writeToAnna(token) });
    // The list is in the order of activity.
    server.rows('UPDATE rooms SET activeAt = ? WHERE id = ?', Date.now() + count, crowd.at(-1)?.roomId ?? '');
  }
  const listed = async () => (await anna.rooms()).map(({ id }) => id);
  const newest = crowd.map(({ roomId }) => roomId).reverse();
  // Activity rises with the count, so the reversed crowd runs from stranger101 down to stranger2
  // in these 100 places.
  expect((await listed()).slice(0, 100)).toEqual(newest.slice(0, 100));
  // Compared as sets, because the order of the two known chats after the strangers doesn't matter
  // here.
  expect(new Set((await listed()).slice(100))).toEqual(new Set(known));
  const { incomingRequests } = await anna.get('/api/friends');
  expect(incomingRequests).toHaveLength(100);
  expect(incomingRequests[0].user.username).toBe('stranger101');

  // The chat of stranger0 was pushed out above. Once Anna opens and reads it herself, it has to
  // come back although 101 other strangers were active later.
  const oldest = newest.at(-1) ?? '';
  await anna.post('/api/rooms/dm', { targetUserId: (await anna.get('/api/search?q=stranger0')).users[0].id });
  await anna.emit('messages:read', { roomId: oldest, userId: anna.id });
  expect(await listed()).toContain(oldest);
});

it('strangers who invite again and again hide neither the others nor a group that is in use', async () => {
  const gleb = await register(server, 'gleb');
  // Three ways to be in a group: one that Gleb has read, one whose voice chat he has joined, and
  // one he has never touched.
  const [opened, joined, waiting] = await Promise.all([boris, boris, vera].map((host) => makeGroup(host, gleb)));
  await gleb.emit('messages:read', { roomId: opened });
  await gleb.emit('voice:join', { roomId: joined });
  for (const username of ['host1', 'host2', 'host3']) {
    const host = await register(server, username);
    fillRooms(server, 50, gleb.id, host.id);
    host.leave();
  }
  const listed = (await gleb.rooms()).map(({ id }) => id);
  // The two groups in use come on top of 100 places for the rest, and the untouched one from Vera
  // must hold one of those against three hosts with 50 rooms each.
  expect(listed).toHaveLength(102);
  expect(listed).toEqual(expect.arrayContaining([opened, joined, waiting]));
  gleb.leave();
});

it("a stranger can make rooms come and go in somebody's list only so often", async () => {
  const dasha = await register(server, 'dasha');
  const group = `/api/rooms/${await makeGroup(dasha)}`;
  const target = { targetUserId: anna.id };
  let shown = 0;
  // The kick lets the next invitation put the room into Anna's list anew. The bound of 1000 ends
  // the loop even if no invitation is ever refused, and the check for fewer than 600 then fails.
  while (shown < 1000 && (await dasha.call('POST', `${group}/invite`, target)).status === 200) {
    await dasha.post(`${group}/kick`, target);
    shown += 1;
  }
  expect(shown).toBeGreaterThanOrEqual(500);
  expect(shown).toBeLessThan(600);
  // Beginning a private chat draws on the same allowance, so changing the route doesn't help once
  // invitations are used up.
  expect((await dasha.call('POST', '/api/rooms/dm', target)).status).toBe(429);
  dasha.leave();
});

it('a list holds only what it shows of the newest message', async () => {
  const roomId = await writeToAnna(boris.token);
  const newest = async () => (await anna.room(roomId)).lastMessage;
  const sealed = 'x'.repeat(1000);
  await boris.send(roomId, sealed, { replyTo: sealed, forwardedFrom: sealed });
  expect(await newest()).toMatchObject({ text: sealed, replyTo: null, forwardedFrom: null });
  // The flag is absent, not false, when the list carries the whole text.
  expect(await newest()).not.toHaveProperty('lacksText');

  const groupId = await makeGroup(anna, boris);
  // With 100 options of 100 characters the poll exceeds 10,000 characters, so the list drops its
  // data and sets lacksText, though the short text stays.
  const options = Array.from({ length: 100 }, (_, index) => ({ id: `${index}`, text: 'x'.repeat(100) }));
  const poll = { type: 'poll', pollData: JSON.stringify({ id: 'p', question: 'Когда?', options }) };
  await boris.send(groupId, 'Опрос', poll);
  expect((await anna.room(groupId)).lastMessage).toMatchObject({ text: 'Опрос', pollData: null, lacksText: true });

  const long = await boris.send(roomId, 'x'.repeat(MAX_MESSAGE_TEXT));
  // A text of the greatest length is replaced by a short notice in the list, which keeps the whole
  // entry under 1024 characters; the full text is still served under the message's id.
  expect(await newest()).toMatchObject({ id: long.id, text: 'Длинное сообщение', lacksText: true });
  expect(JSON.stringify(await newest()).length).toBeLessThan(1024);
  const { message } = await anna.get(`/api/rooms/${roomId}/messages/${long.id}`);
  expect(message.text).toHaveLength(MAX_MESSAGE_TEXT);
});
