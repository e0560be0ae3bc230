/*
 * Runs friendships, rooms and profiles against a started test server, checking the answers as well
 * as the events that each device gets. Four devices of three people are shared by all tests, and
 * so is what the tests leave in the database: some rely on a friendship made earlier. Looking at a
 * device's events also empties them, so each expectation covers only what came since the last
 * look. Tests that fill lists or reach limits register people of their own.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { type Device, fillRooms, makeGroup, nestedLists, register, signIn } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

let server: TestServer;
let anna: Device;
let boris: Device;
let vera: Device;
/**
 * A second device of the same account shows which events reach the person's other devices, and
 * which leave out the one that made the request.
 */
let annasPhone: Device;

beforeAll(async () => {
  server = await startTestServer();
  anna = await register(server, 'anna', { displayName: 'Анна' });
  boris = await register(server, 'boris', { displayName: 'Борис' });
  vera = await register(server, 'vera', { displayName: 'Вера' });
  annasPhone = await signIn(server, 'anna');
});
afterAll(async () => {
  for (const device of [anna, boris, vera, annasPhone]) device.leave();
  await server.close();
});
// Events left over from signing in or from the test before would otherwise be counted in the next
// one.
beforeEach(async () => {
  for (const device of [anna, boris, vera, annasPhone]) await device.events();
});

/** The names of the events that each device got since the last look. */
const heard = async () =>
  Promise.all([anna, annasPhone, boris, vera].map(async (device) => (await device.eventNames()).join(' ')));

// The order matters: the first test leaves Anna and Boris friends, which the refusal of "a friend"
// and the presence test need. Vera stays without friends.
describe('friends', () => {
  it('find each other, ask, accept and part', async () => {
    // The leading sign and the capitals don't hinder the search, which finds the display name by
    // its beginning.
    const { users } = await anna.get('/api/search?q=@БОР');
    expect(users).toMatchObject([
      { id: boris.id, displayName: 'Борис', publicKeyJwk: 'public key of boris', online: true },
    ]);
    expect(JSON.stringify(users)).not.toMatch(/encryptedPrivateKey|kdfSalt|verifier/);

    expect((await anna.post('/api/friends/request', { targetUsername: '@Boris ' })).message).toBe('Запрос отправлен');
    await vera.post('/api/friends/request', { targetUserId: boris.id });
    // In the order of the devices: Anna, her phone, Boris, Vera. Boris gets two because both
    // requests were for him.
    expect(await heard()).toEqual([
      'friends:updated',
      'friends:updated',
      'friends:updated friends:updated',
      'friends:updated',
    ]);
    const { incomingRequests } = await boris.get('/api/friends');
    // The newest request comes first, so Vera's is the one taken below.
    expect(incomingRequests).toMatchObject([{ user: { id: vera.id } }, { user: { id: anna.id } }]);

    const { friendshipId } = incomingRequests[0];
    // Who asked can't accept their own request, and to Anna, who has no part in it, it doesn't
    // exist.
    expect((await vera.call('POST', '/api/friends/respond', { friendshipId, action: 'accept' })).status).toBe(403);
    expect((await anna.call('POST', '/api/friends/respond', { friendshipId, action: 'reject' })).status).toBe(404);
    await boris.post('/api/friends/respond', { friendshipId, action: 'reject' });
    // Anna's request to Boris is still open, so his own request to her accepts it instead of
    // making a second one.
    expect((await boris.post('/api/friends/request', { targetUserId: anna.id })).message).toBe('Заявка принята');
    expect((await anna.get('/api/friends')).friends).toMatchObject([{ status: 'accepted', user: { id: boris.id } }]);
  });

  it.each([
    ['oneself', { targetUsername: 'anna' }, 400],
    ['a friend', { targetUsername: 'boris' }, 400],
    ['nobody', { targetUsername: 'никто' }, 404],
  ])('refuses %s', async (_case, target, status) => {
    expect((await anna.call('POST', '/api/friends/request', target)).status).toBe(status);
  });

  it('are asked again and again only up to a limit', async () => {
    const [pushy, gleb] = [await register(server, 'insistent'), await register(server, 'calm')];
    let asked = 0;
    // The bound ends the loop even if no limit ever answers. The expectations below leave the
    // exact limit open: anything from 51 to 129 passes.
    while (asked < 130) {
      if ((await pushy.call('POST', '/api/friends/request', { targetUserId: gleb.id })).status !== 200) break;
      const [{ friendshipId }] = (await pushy.get('/api/friends')).outgoingRequests;
      // The asker takes the request back, which leaves the list of outgoing ones empty for the
      // next round and makes the same request possible again.
      await pushy.post('/api/friends/respond', { friendshipId, action: 'reject' });
      asked += 1;
    }
    expect(asked).toBeGreaterThan(50);
    expect(asked).toBeLessThan(130);
    for (const device of [pushy, gleb]) device.leave();
  });

  it('see when the first device comes and the last one goes', async () => {
    // Anna's other device stays connected, so nobody hears of the phone's going and coming. Boris
    // has a single device, and its leaving does change his presence.
    annasPhone.leave();
    annasPhone = await signIn(server, 'anna');
    expect(await heard()).toEqual(['', '', '', '']);
    boris.leave();
    await expect
      .poll(() => anna.received)
      .toMatchObject([{ event: 'user:presence', payload: { userId: boris.id, online: false } }]);
    // Empties the list, so that the next poll can't be answered by the event of his going.
    await anna.events();
    boris.socket.connect();
    await expect
      .poll(() => anna.received)
      .toMatchObject([{ event: 'user:presence', payload: { userId: boris.id, online: true } }]);
    expect(await vera.eventNames()).toEqual([]);
  });
});

describe('rooms', () => {
  it('of two people: one for both, which either may delete', async () => {
    const { room } = await anna.post('/api/rooms/dm', { targetUserId: boris.id });
    expect(room).toMatchObject({
      type: 'dm',
      displayName: 'Борис',
      online: true,
      dmPeer: { publicKeyJwk: 'public key of boris' },
    });
    // The device that made the request has the room in its answer and gets no event. Anna's phone
    // and Boris do.
    expect(await heard()).toEqual(['', 'room:added', 'room:added', '']);
    // Asked for from the other side, it is the same room under the other person's name, and nobody
    // gets another event.
    const same = (await boris.post('/api/rooms/dm', { targetUserId: anna.id })).room;
    expect(same).toMatchObject({ id: room.id, displayName: 'Анна' });
    expect(same).not.toHaveProperty('keyEpoch');
    expect(await heard()).toEqual(['', '', '', '']);

    expect((await boris.call('POST', `/api/rooms/${room.id}/rename`, { name: 'Моя' })).status).toBe(403);
    expect((await vera.call('DELETE', `/api/rooms/${room.id}`)).status).toBe(403);
    // Boris didn't begin this chat and may still delete it. Here the device that asks gets the
    // event as well.
    await boris.call('DELETE', `/api/rooms/${room.id}`);
    expect(await heard()).toEqual(['room:deleted', 'room:deleted', 'room:deleted', '']);
  });

  it('of one person: keeps its secret', async () => {
    const first = (await anna.post('/api/rooms/saved', { encryptedCode: 'first' })).room;
    // The phone brings a secret of its own, but the room that exists wins with the first one, so
    // both devices end up with the same secret. The single event below belongs to the first
    // request.
    const second = (await annasPhone.post('/api/rooms/saved', { encryptedCode: 'second' })).room;
    expect(first).toMatchObject({ type: 'saved', name: 'Избранное', memberCount: 1 });
    expect(second).toMatchObject({ id: first.id, encryptedCode: 'first' });
    expect(await heard()).toEqual(['', 'room:added', '', '']);
  });

  it('of one person: can be neither left nor shared', async () => {
    const { room } = await anna.post('/api/rooms/saved', { encryptedCode: 'first' });
    expect((await anna.call('POST', `/api/rooms/${room.id}/leave`, {})).status).toBe(403);
    expect((await anna.call('POST', `/api/rooms/${room.id}/invite`, { targetUserId: boris.id })).status).toBe(403);
    expect((await anna.room(room.id)).memberCount).toBe(1);
  });

  it('that one person has put somebody into leave the invitations of others alone, and own groups', async () => {
    const [pushy, gleb] = [await register(server, 'pushy'), await register(server, 'gleb')];
    // With 49 rooms filled in, the group made next is the 50th, the most that a stranger may
    // bring. The inviter leaves it at once, and it counts all the same, because the count goes by
    // invitedBy in Gleb's memberships.
    fillRooms(server, 49, gleb.id, pushy.id);
    await pushy.post(`/api/rooms/${await makeGroup(pushy, gleb)}/leave`);
    await expect(makeGroup(pushy, gleb)).rejects.toThrow('403: Вы пригласили');

    // Two requests that cross make them friends, which raises the limit to 200. The 50 rooms from
    // before count on: 149 more make 199, one more group is allowed and the next is refused.
    await pushy.post('/api/friends/request', { targetUserId: gleb.id });
    await gleb.post('/api/friends/request', { targetUserId: pushy.id });
    fillRooms(server, 149, gleb.id, pushy.id);
    await makeGroup(pushy, gleb);
    await expect(makeGroup(pushy, gleb)).rejects.toThrow('403: Вы пригласили');

    await makeGroup(vera, gleb);
    await makeGroup(gleb);
    // 200 from one friend, one from Vera and one of his own. The limit on listed rooms from
    // strangers doesn't cut them, since a friend brought nearly all.
    expect(await gleb.rooms()).toHaveLength(202);
    for (const device of [pushy, gleb]) device.leave();
  });

  it('that one person makes are never more than one answer can hold', async () => {
    const busy = await register(server, 'busy');
    // One more group makes 1000, and the next is refused. Rooms that others bring are still
    // possible after that: Anna's invitation and Vera's direct chat both succeed.
    fillRooms(server, 999, busy.id);
    await makeGroup(busy);
    await expect(makeGroup(busy)).rejects.toThrow('409');
    await makeGroup(anna, busy);
    await vera.post('/api/rooms/dm', { targetUserId: busy.id });
    await heard();
    busy.leave();
  });

  it('of a group is one, although the browser asks for it twice', async () => {
    const create = (encryptedCode: string) =>
      anna.post('/api/rooms/create', { name: 'Дача', type: 'text', encryptedCode });
    // The encryptedCode tells a repeated request from a new one: the same code gives the same
    // room, while another code makes a second room of the same name.
    const [first, again, other] = [await create('e2ee:v1:a'), await create('e2ee:v1:a'), await create('e2ee:v1:b')];
    expect([again.room.id, other.room.id]).toEqual([first.room.id, expect.not.stringMatching(first.room.id)]);
    await heard();
  });

  it('of a group: every change reaches exactly the people concerned', async () => {
    const { room } = await anna.post('/api/rooms/create', { name: 'Дача', type: 'text', encryptedCode: 'copy' });
    expect(await heard()).toEqual(['', 'room:added', '', '']);

    const invitation = { targetUserId: boris.id, encryptedCodeForTarget: 'wrap' };
    await anna.post(`/api/rooms/${room.id}/invite`, invitation);
    // Without a wrap this isn't taken for the browser's repetition of the first request, so Boris,
    // being a member already, can't be invited again.
    const again = { ...invitation, encryptedCodeForTarget: '' };
    expect((await anna.call('POST', `/api/rooms/${room.id}/invite`, again)).status).toBe(403);
    // Who was there before hears of the new count, while Boris gets the whole room. The refused
    // second invitation adds nothing.
    expect(await heard()).toEqual(['room:members-changed', 'room:members-changed', 'room:added', '']);
    expect(await boris.room(room.id)).toMatchObject({
      invitedEncryptedCode: 'wrap',
      inviterPublicKeyJwk: 'public key of anna',
      memberCount: 2,
    });

    expect((await boris.call('POST', `/api/rooms/${room.id}/rename`, { name: 'Моя' })).status).toBe(403);
    expect((await vera.call('GET', `/api/rooms/${room.id}/members`)).status).toBe(403);
    expect((await anna.post(`/api/rooms/${room.id}/rename`, { name: ' Лес ' })).room.name).toBe('Лес');
    // Compared exactly, because clients take a missing field for an empty one. That it is the only
    // event also shows that the refused rename sent none.
    expect(await boris.events()).toEqual([
      {
        event: 'room:updated',
        payload: {
          id: room.id,
          name: 'Лес',
          displayName: 'Лес',
          displayAvatar: '',
          createdBy: anna.id,
          memberCount: 2,
          pinnedMessageId: null,
          pinnedBy: null,
          pinnedAt: 0,
        },
      },
    ]);
    // The case of the letters doesn't matter, but membership does: the same search gives Vera
    // nothing.
    expect((await boris.get('/api/search?q=ЛЕС')).rooms).toMatchObject([{ id: room.id }]);
    expect((await vera.get('/api/search?q=ЛЕС')).rooms).toEqual([]);
  });

  it('lose people: the removed one, the owner, the last one', async () => {
    const roomId = await makeGroup(anna, boris, vera);
    await heard();
    expect((await boris.call('POST', `/api/rooms/${roomId}/kick`, { targetUserId: vera.id })).status).toBe(403);
    expect((await anna.call('POST', `/api/rooms/${roomId}/kick`, { targetUserId: anna.id })).status).toBe(400);
    await anna.post(`/api/rooms/${roomId}/kick`, { targetUserId: vera.id });
    // Vera gets only the event for the removed one, since room:member-left goes to those who
    // remain.
    expect(await heard()).toEqual(['room:member-left', 'room:member-left', 'room:member-left', 'room:kicked']);

    await anna.post(`/api/rooms/${roomId}/leave`, {});
    const left = {
      event: 'room:member-left',
      payload: { roomId, userId: anna.id, memberCount: 1, newOwnerId: boris.id },
    };
    // Unlike somebody who is removed, the leaver gets the same event as those who stay, on both
    // devices. Boris is the only one left and so becomes the owner.
    for (const device of [anna, annasPhone, boris]) expect(await device.events()).toEqual([left]);
    expect((await boris.room(roomId)).createdBy).toBe(boris.id);

    await boris.post(`/api/rooms/${roomId}/leave`, {});
    // Nobody is left to inherit the room, so its row is deleted with the last membership.
    expect(server.rows('SELECT * FROM rooms WHERE id = ?', roomId)).toEqual([]);
  });
});

it('shows a changed profile to everybody who sees the person, without its keys', async () => {
  // The group lets Boris see Vera. Anna is neither her friend nor in a room with her at this
  // point, and must hear nothing.
  await makeGroup(vera, boris);
  await heard();
  const profileStyle = { z: 1, frameId: 'neon', a: [2] };
  const { user } = await vera.post(`/api/users/${vera.id}/profile`, { displayName: 'Вера П.', profileStyle });
  // Compared as text, because the order of the keys has to survive too, which an object comparison
  // wouldn't notice.
  expect(JSON.stringify(user.profileStyle)).toBe(JSON.stringify(profileStyle));
  // Vera's own answer contains her encrypted private key. The event for Boris must not.
  expect(user.encryptedPrivateKey).toBe('private key of vera');
  expect(await anna.eventNames()).toEqual([]);
  const [updated] = await boris.events();
  expect(updated).toMatchObject({
    event: 'user:updated',
    payload: { displayName: 'Вера П.', profileStyle, publicKeyJwk: 'public key of vera' },
  });
  expect(updated?.payload).not.toHaveProperty('encryptedPrivateKey');

  expect((await vera.call('POST', `/api/users/${vera.id}/profile`, { displayName: '  ' })).status).toBe(400);
  // Usernames that differ only in their capitals count as the same one.
  expect((await vera.call('POST', `/api/users/${vera.id}/profile`, { username: 'Boris' })).status).toBe(409);
  expect((await vera.call('POST', `/api/users/${boris.id}/profile`, { displayName: 'Я' })).status).toBe(403);
});

describe('a harmful profile', () => {
  // Kept as JSON text, since both tables below use them: the first parses them into a request, the
  // second writes them into the database as they are. The doubled backslash leaves the escape for
  // JSON to turn into half a character.
  const styles = [
    ['half a character as its frame', '{"frameId":"\\ud800"}'],
    ['a frame that is no text', '{"frameId":{"toString":1}}'],
    ['a very deep style', `{"a":${nestedLists(1100)}}`],
    ['thousands of lists', `{"a":[${Array(10_000).fill('[]')}]}`],
  ];

  // Each style is wrapped into a whole request body, and the picture is given as a body already.
  it.each([
    ...styles.map(([name, style]) => [name, `{"profileStyle":${style}}`]),
    ['a picture that is no text', '{"profileMedia":[{"toString":1}]}'],
  ])('with %s is refused', async (_case, changes = '') => {
    expect((await vera.call('POST', `/api/users/${vera.id}/profile`, JSON.parse(changes))).status).toBe(400);
  });

  it.each([
    ...styles.map(([name, style]) => [name, style, '', '{}']),
    ['what clients save', '{"z":1,"frameId":"neon","a":["Я"]}', 'neon', '{"z":1,"frameId":"neon","a":["Я"]}'],
  ])(
    'with %s, stored by an earlier version, is given to others as they can use it',
    async (_case, stored, frameId, expected) => {
      const { room } = await vera.post('/api/rooms/dm', { targetUserId: anna.id });
      await vera.send(room.id, 'привет');
      // Puts the users table back to an earlier state, so that the restart has to bring frameId
      // back from the stored style. The style is written straight into the row, past the checks
      // that a request would meet.
      server.rows('ALTER TABLE users DROP COLUMN frameId');
      server.rows(`UPDATE versions SET version = 2 WHERE part = 'users'`);
      server.rows('UPDATE users SET profileStyle = ? WHERE id = ?', stored, vera.id);
      // The listener must be there before the restart begins, or the reconnection could be missed.
      // Joining the call below needs the socket back.
      const isBack = new Promise<void>((resolve) => vera.socket.once('connect', resolve));
      await server.restart();
      await isBack;
      expect(await vera.emit('voice:join', { roomId: room.id })).toEqual({ ok: true });
      await anna.emit('messages:read', { roomId: room.id });
      const { lastMessage, voiceParticipants, dmPeer } = await anna.room(room.id);
      // The frame is shown beside a message and in a call, apart from the style itself, so both
      // places are checked. A harmful style gives an empty frame and an empty style, while a
      // usable one comes back unchanged to the letter.
      expect([lastMessage?.senderFrameId, voiceParticipants[0]?.frameId]).toEqual([frameId, frameId]);
      expect(JSON.stringify(dmPeer?.profileStyle)).toBe(expected);
    },
  );
});
