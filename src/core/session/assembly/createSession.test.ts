/*
 * Tests a whole session from outside: events and answers go in through a made-up environment, and
 * the store, the notifications, the sent events and the request counts show what came of them. The
 * setup starts a signed-in session with the compact policy, connects it and lists one empty room,
 * "group". Events are handled asynchronously, so most tests settle the place before they look.
 * Timers of the session follow the place's own clock, except in the sign-in test, which replaces
 * the global timers.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { PollUpdated } from '../../../../protocol/events';
import type { OwnUser, PollData, Room, VoiceParticipant, WireMessage, WireRoom } from '../../../../protocol/records';
import { compact, wide } from '../layoutPolicy';
import type { Session } from '../session';
import { createQuietPlace } from '../testing/quietPlace';
import { anna, boris, makeMessage, makeRoom } from '../testing/testRecords';
import { createSession } from './createSession';

const MESSAGES = '/api/rooms/group/messages';

let place: Awaited<ReturnType<typeof createQuietPlace>>;
let session: Session;
const state = () => session.store.getState();
const texts = () => state().open?.messages.map(({ text }) => text);
/**
 * Changes only the type; the record goes in as it is.
 */
const toWire = (message: ReturnType<typeof makeMessage>) => message as unknown as WireMessage;
/**
 * Replaces the whole list, so a room that is not named again is gone at the next load.
 */
const serveRooms = (...rooms: Room[]) =>
  place.answers.set('/api/rooms', () => ({ rooms: rooms as unknown as WireRoom[] }));

beforeEach(async () => {
  place = await createQuietPlace({ ...anna, kdfVersion: 4 });
  serveRooms(makeRoom('group'));
  place.answers.set(MESSAGES, () => ({ messages: [], hasMore: false }));
  session = createSession(place.environment, compact);
  await session.start();
  // Only after start(), because a connection without a user in the store is ignored.
  place.connect();
  await place.settle();
});
afterEach(() => session.dispose());

describe('events of one room', () => {
  it('wait for each other, so that a deletion never overtakes its message', async () => {
    session.setOpenRoom('group');
    await place.settle();
    // The message belongs to a new key, whose room record takes a while.
    let answerRooms = (_answer: object) => {};
    // The request stays open until the test calls answerRooms(), which holds up the first event
    // and whatever queues behind it.
    place.answers.set('/api/rooms', () => new Promise((resolve) => (answerRooms = resolve)));
    place.receive('message:new', toWire(makeMessage('m1', { keyEpoch: 2 })));
    place.receive('message:deleted', { messageId: 'm1', roomId: 'group', newLastMessage: null });
    place.receive('message:new', toWire(makeMessage('m2')));
    await place.settle();
    // Even m2, which needs no new room record, waits behind m1.
    expect(texts()).toEqual([]);
    answerRooms({ rooms: [makeRoom('group', { keyEpoch: 2 })] });
    await place.settle();
    // m1 was added and then deleted. Had the deletion run first, it would have found nothing and
    // m1 would have stayed.
    expect(texts()).toEqual(['Текст m2']);
  });

  it('show, count and announce a repeated message once', async () => {
    const message = toWire(makeMessage('m1'));
    place.receive('message:new', message);
    place.receive('message:new', message);
    await place.settle();
    expect(state().rooms[0]?.unreadCount).toBe(1);
    expect(place.notifications).toHaveLength(1);
  });

  it('bring the room that they speak of, and count its message once', async () => {
    const message = makeMessage('m1', { roomId: 'new' });
    // The server's count of 1 already includes this message. Adding the event on top of the loaded
    // list would make it 2.
    serveRooms(makeRoom('new', { unreadCount: 1, lastMessage: message }), makeRoom('group'));
    place.receive('message:new', toWire(message));
    await place.settle();
    expect(state().rooms.map(({ id, unreadCount }) => [id, unreadCount])).toEqual([
      ['new', 1],
      ['group', 0],
    ]);
    expect(place.notifications).toHaveLength(1);
  });
});

// The second event comes at 5 s and starts the six seconds anew. At 10 s the person is still
// typing, since only 5 s have passed since then; at 11 s the time is up.
it('whoever falls silent in the middle of a word stops typing after six seconds', async () => {
  const type = () => place.receive('typing:update', { roomId: 'group', userId: boris.id, user: boris, isTyping: true });
  type();
  await place.settle();
  place.clock.pass(5000);
  type();
  await place.settle();
  place.clock.pass(5000);
  expect(state().typing.group).toHaveLength(1);
  place.clock.pass(1000);
  // The room's entry goes with its last typist; an empty list left behind would fail here.
  expect(state().typing).toEqual({});
});

it('announces each friend request once, also where the server cuts a long list', async () => {
  const load = async (...names: string[]) => {
    const incomingRequests = names.map((id) => ({ friendshipId: id, user: { id, username: id } }));
    place.answers.set('/api/friends', () => ({ incomingRequests }));
    place.receive('friends:updated');
    await place.settle();
    // splice(0) empties the list, so each call returns only what was announced since the previous
    // one.
    return place.notifications.splice(0).map(({ body }) => body.split(' ')[0]);
  };
  expect(await load('boris')).toEqual(['@boris']);
  // The list has one entry before and after, so comparing lengths would miss the new request. It
  // has to be recognised by its id.
  expect(await load('vera')).toEqual(['@vera']);
  expect(await load('vera')).toEqual([]);
  expect(await load()).toEqual([]);
});

describe('notifications', () => {
  // Sends the complete list of participants each time; calling it without any means that the call
  // is over.
  const call = (...participants: { userId: string }[]) =>
    place.receive('voice:room-state', { roomId: 'group', participants: participants as VoiceParticipant[] });
  const titles = () => place.notifications.map(({ title }) => title);

  beforeEach(async () => {
    serveRooms(makeRoom('group'), makeRoom('other'));
    await session.refresh();
    // Nobody looks at the page from here on, so what arrives is announced. The notification for
    // "other" has to survive each test: it shows that only the settled one is taken away.
    place.look(false);
    place.receive('message:new', toWire(makeMessage('m1', { roomId: 'other' })));
    await place.settle();
    // A later reload, such as the one on coming back to the front, then agrees that "other" has an
    // unread message.
    serveRooms(makeRoom('group'), makeRoom('other', { unreadCount: 1 }));
  });

  it.each([
    ['read on another device', () => place.receive('messages:read', { roomId: 'group', readerId: anna.id, readAt: 2 })],
    ['deleted', () => place.receive('message:deleted', { roomId: 'group', messageId: 'm2', newLastMessage: null })],
    ['in a room that is gone', () => place.receive('room:deleted', { roomId: 'group' })],
  ])('of a message goes when it is %s', async (_what, settle) => {
    place.receive('message:new', toWire(makeMessage('m2')));
    await place.settle();
    expect(titles()).toEqual(['other • Борис', 'group • Борис']);
    // This is the event of the table row, not place.settle(), which follows to let it take effect.
    settle();
    await place.settle();
    expect(titles()).toEqual(['other • Борис']);
  });

  it.each([
    ['is over', () => call()],
    ['is answered on another device', () => call({ userId: boris.id }, { userId: anna.id })],
    [
      'is seen in its room',
      () => {
        // Both are needed: the page in front and the room of the call open.
        place.look(true);
        session.setOpenRoom('group');
      },
    ],
  ])('of a call goes when it %s', async (_what, settle) => {
    // Boris alone in the call makes it ring. Once Anna's own id is among the participants, she has
    // answered somewhere.
    call({ userId: boris.id });
    await place.settle();
    expect(titles()).toEqual(['other • Борис', '📞 group']);
    settle();
    await place.settle();
    expect(titles()).toEqual(['other • Борис']);
  });

  it('of a friend request goes when that one is answered', async () => {
    const load = async (...names: string[]) => {
      const incomingRequests = names.map((id) => ({ friendshipId: id, user: { id, username: id } }));
      place.answers.set('/api/friends', () => ({ incomingRequests }));
      place.receive('friends:updated');
      await place.settle();
      // Leaves out the message from "other", which stays throughout.
      return titles().length - 1;
    };
    // Each request has a notification of its own. When vera's disappears from the list, boris's
    // stays, and an empty list removes the last one.
    expect([await load('boris'), await load('vera', 'boris'), await load('boris'), await load()]).toEqual([1, 2, 1, 0]);
  });
});

it('a room that was left takes no more of a slow line', async () => {
  const requests = vi.spyOn(place.environment.server, 'apiFetch');
  session.setOpenRoom('group');
  // The request starts as soon as the room is opened, so its abort signal, the fourth argument,
  // can be read without settling.
  const signal = requests.mock.lastCall?.[3];
  expect(signal?.aborted).toBe(false);
  session.setOpenRoom(null);
  expect(signal?.aborted).toBe(true);
});

// A new message in an unknown room does load the list, as shown above; a deletion there must not,
// even if it brings a new last message.
it('what is deleted in a chat that is not listed loads no list: strangers could go on with it', async () => {
  const before = place.countRequests('/api/rooms');
  const newLastMessage = toWire(makeMessage('m1', { roomId: 'unlisted' }));
  place.receive('message:deleted', { messageId: 'm2', roomId: 'unlisted', newLastMessage });
  await place.settle();
  expect(place.countRequests('/api/rooms')).toBe(before);
});

it('a page shows its messages, whatever else stands among them', async () => {
  // Entries that are no message records are dropped one by one instead of failing the page. The
  // answer also leaves out hasMore.
  place.answers.set(MESSAGES, () => ({ messages: [null, makeMessage('m1'), 5, {}, makeMessage('m2')] }));
  session.setOpenRoom('group');
  await expect.poll(texts).toEqual(['Текст m1', 'Текст m2']);
});

describe('a refused connection', () => {
  // The first two texts end the session and leave a notice for the sign-in screen. Another error
  // is only trouble with the connection, so the user stays and no notice appears.
  it.each([
    ['Unauthorized', undefined, 'Сеанс завершён. Войдите ещё раз.'],
    ['Bad Token', undefined, 'Сеанс завершён. Войдите ещё раз.'],
    ['websocket error', anna.id, null],
  ])('"%s" leaves %s signed in, and says: %s', (message, userId, notice) => {
    place.refuse(message);
    expect([state().user?.id, state().authNotice]).toEqual([userId, notice]);
  });
});

describe('back in the foreground', () => {
  it('loads everything once in two seconds, and marks the open room as read', async () => {
    session.setOpenRoom('group');
    await place.settle();
    place.look(false);
    // The room is open, yet the message counts as unread because the page is in the background.
    place.receive('message:new', toWire(makeMessage('m1')));
    await place.settle();
    expect(state().rooms[0]?.unreadCount).toBe(1);

    const [roomsBefore, messagesBefore] = ['/api/rooms', MESSAGES].map(place.countRequests);
    // The page returns twice while the clock stands still. The second return falls within the two
    // seconds and loads nothing.
    for (const isForeground of [true, false, true]) place.look(isForeground);
    await place.settle();
    expect([place.countRequests('/api/rooms'), place.countRequests(MESSAGES)]).toEqual([
      Number(roomsBefore) + 1,
      Number(messagesBefore) + 1,
    ]);
    expect(state().rooms[0]?.unreadCount).toBe(0);
    // Opening the room has already sent a receipt, so the next one may be held back for a moment;
    // 300 ms are enough for it to leave.
    place.clock.pass(300);
    expect(place.sent.at(-1)?.name).toBe('messages:read');
  });
});

it.each([
  {
    where: 'a hidden room',
    receipts: 0,
    // Hidden before its messages have loaded, so not even opening the room sends a receipt.
    leave: () => session.setOpenRoomHidden(true),
    comeBack: () => session.setOpenRoomHidden(false),
  },
  {
    where: 'a room behind another window',
    // Whoever opens a room has seen it.
    receipts: 1,
    // Under the wide policy a window in front but without focus does not count as looking at the
    // room.
    leave: () => session.setPolicy(wide),
    comeBack: () => place.look(true),
  },
])('$where is not read by loading, catching up or reconnecting, only by showing it', async (room) => {
  const countReceipts = () => place.sent.filter(({ name }) => name === 'messages:read').length;
  session.setOpenRoom('group');
  room.leave();
  await place.settle();
  // Lets the receipt for opening the room leave, so that it is not mistaken for a later one.
  place.clock.pass(300);
  // The second argument is the focus: the page goes away and returns without it, which loads and
  // catches up but must not mark anything as read.
  for (const isForeground of [false, true]) place.look(isForeground, false);
  place.connect();
  await place.settle();
  place.receive('message:new', toWire(makeMessage('m1')));
  await place.settle();
  expect(texts()).toEqual(['Текст m1']);
  expect([countReceipts(), state().rooms[0]?.unreadCount, place.notifications.length]).toEqual([room.receipts, 1, 1]);

  room.comeBack();
  // Neither the clock nor the promises move in between, so the receipt and the cleared badge have
  // to come at once.
  expect([countReceipts(), state().rooms[0]?.unreadCount]).toEqual([room.receipts + 1, 0]);
});

it('an event about oneself changes only the fields it names', async () => {
  place.receive('user:updated', { id: anna.id, displayName: 'Аня' });
  await place.settle();
  expect(state().user).toEqual({ ...anna, kdfVersion: 4, displayName: 'Аня' });
});

describe('records from a server that leaves fields out', () => {
  // A record with the least a server may send. The missing display name is filled from the
  // username, and null for the style becomes an empty object.
  const bare = { id: 'vera', username: 'vera', profileStyle: null };
  const complete = { id: 'vera', displayName: 'vera', avatarUrl: '', profileStyle: {}, profileMedia: [] };

  it('are complete wherever they come in', async () => {
    // The null in this list and the empty friend below have to be dropped, and null in place of
    // the incoming requests has to become an empty list.
    place.answers.set('/api/rooms', () => ({ rooms: [null, { id: 'dm', type: 'dm', dmPeer: bare }] }));
    place.answers.set('/api/friends', () => ({
      friends: [{ friendshipId: 'f', user: bare }, {}],
      incomingRequests: null,
    }));
    place.answers.set('/api/rooms/dm/members', () => ({ members: [bare] }));
    place.answers.set('/api/users/vera', () => ({ user: bare }));
    place.answers.set('/api/search', () => ({ users: [bare] }));
    session.refresh();
    await place.settle();
    place.receive('room:added', { id: 'added', type: 'dm', dmPeer: bare } as unknown as WireRoom);
    await place.settle();

    const people = [
      ...state().rooms.map(({ dmPeer }) => dmPeer),
      ...state().friends.map(({ user }) => user),
      ...(await session.roomMembers('dm')),
      ...(await session.search('vera')).users,
      await session.fetchUser('vera'),
    ];
    // Six people: two from the rooms "dm" and "added", and one each from the friends, the members,
    // the search and the single lookup. A different number fails too.
    expect(people).toMatchObject(Array(6).fill(complete));
    expect(state().incoming).toEqual([]);
  });

  it('are complete when an older version stored them', async () => {
    const older = await createQuietPlace(bare as unknown as OwnUser);
    // A second session with its own storage. It is never connected, so the completed record can
    // only come from reading the stored one, and it has to be disposed of here because afterEach
    // knows only the first.
    const restored = createSession(older.environment, compact);
    await restored.start();
    expect(restored.store.getState().user).toMatchObject(complete);
    restored.dispose();
  });

  it('leave a new account the keys that were made for it', async () => {
    session.logout();
    place.answers.set('/api/auth/register', () => ({ user: { id: 'vera', username: 'vera' }, token: 'token of Vera' }));
    await session.auth({ mode: 'register', username: 'vera', password: 'пароль', displayName: '' });
    // The server's answer names no keys, so those in the store have to be the ones that went out
    // with the registration. Asking the server for them would be needless, as the last line
    // checks.
    const { publicKeyJwk, encryptedPrivateKey, kdfSalt } = place.sentTo('/api/auth/register')[0] ?? {};
    expect(state().user).toMatchObject({ id: 'vera', publicKeyJwk, encryptedPrivateKey, kdfSalt, kdfVersion: 4 });
    expect(place.countRequests('/api/users/vera/e2ee-keys')).toBe(0);
  });

  it('keep what is known, and never erase the own keys', async () => {
    const keys = { publicKeyJwk: 'public', encryptedPrivateKey: 'private', kdfSalt: 'salt', kdfVersion: 4 };
    await session.changeOwnRecord(Promise.resolve({ user: { ...keys, statusText: 'Дома' } }));
    // Empty values for the keys count as left out, whether they come in an answer or in an event;
    // otherwise the account would lose its private key on this device.
    const erased = { publicKeyJwk: '', encryptedPrivateKey: null, kdfSalt: '', kdfVersion: 0 };
    await session.changeOwnRecord(Promise.resolve({ user: erased as unknown as OwnUser }));
    place.receive('user:updated', { id: anna.id, publicKeyJwk: '' });

    const lastMessage = makeMessage('m1', { roomId: 'dm' });
    const room = makeRoom('dm', { type: 'dm', dmPeer: boris, unreadCount: 2, lastMessage });
    place.receive('room:added', room as unknown as WireRoom);
    // The same room again with almost nothing in it. The missing fields keep their values: two
    // unread, the last message and the whole peer.
    place.receive('room:added', { id: 'dm', dmPeer: { id: boris.id } } as WireRoom);
    // Each of the two events joins the room once, so the second join shows that both have been
    // handled.
    await expect.poll(() => place.sent.filter(({ name }) => name === 'room:join_socket')).toHaveLength(2);
    expect(state().user).toEqual({ ...anna, ...keys, statusText: 'Дома' });
    expect(state().rooms[0]).toEqual(room);
  });

  it('find the room of a poll by the poll', async () => {
    const poll = { id: 'p1', question: 'Едем?', options: [] } as unknown as PollData;
    serveRooms(makeRoom('group', { lastMessage: makeMessage('m1', { pollData: poll }) }));
    session.refresh();
    // The poll has to be known before the event comes. The event names no room, so the poll's id
    // is the only way to find it.
    await expect.poll(() => state().rooms[0]?.lastMessage?.pollData).toBeTruthy();
    // The poll comes as JSON text here and has to be parsed first.
    place.receive('poll:updated', { pollData: JSON.stringify({ ...poll, closed: true }) } as PollUpdated);
    await expect.poll(() => state().rooms[0]?.lastMessage?.pollData?.closed).toBe(true);
  });
});

it('whoever types without a connection is not announced by it later', () => {
  const told = () => place.sent.filter(({ name }) => name === 'typing:start').length;
  session.startTyping('group');
  expect(told()).toBe(1);
  place.channel.disconnect();
  session.startTyping('group');
  expect(told()).toBe(1);
});

it('a new group names the friends who could not be invited', async () => {
  const friends = ['boris', 'vera'].map((id) => ({ friendshipId: id, status: 'accepted', user: { id } }));
  place.answers.set('/api/friends', () => ({ friends }));
  // Loads the friends first, since the result names people from that list.
  session.refresh();
  await place.settle();
  place.answers.set('/api/rooms/create', () => ({ room: makeRoom('new') }));
  let invitations = 0;
  place.answers.set('/api/rooms/new/invite', () => {
    invitations += 1;
    // Only the second invitation fails, which is vera's. The group exists all the same, so
    // createRoom() resolves and reports her. The id that belongs to no friend is not reported.
    if (invitations === 2) throw new Error('offline');
    return {};
  });
  const { room, notInvited } = await session.createRoom('Поход', 'text', ['boris', 'vera', 'a former friend']);
  expect([room.id, notInvited.map(({ id }) => id)]).toEqual(['new', ['vera']]);
});

it('an upload ends with the session', async () => {
  serveRooms({ ...makeRoom('films'), code: 'the secret of an old server' } as Room);
  session.refresh();
  await place.settle();
  const uploads: AbortSignal[] = [];
  place.environment.transfer.uploadEncryptedFile = ({ signal }) => {
    if (signal) uploads.push(signal);
    // This promise never settles, so the rejection below has to come from the session itself and
    // not from the transfer.
    return new Promise(() => undefined);
  };
  const sending = session.sendMedia('films', { file: new Blob(['film']), fileName: 'film.mp4', type: 'file' });
  // Waits until the upload has really begun; before that there would be no signal to abort.
  await expect.poll(() => uploads).toHaveLength(1);
  session.logout();
  expect(uploads[0]?.aborted).toBe(true);
  await expect(sending).rejects.toThrow('Загрузка отменена');
});

it('what is still on its way at logout reaches nobody', async () => {
  // No settling before the logout: the event is still being handled when the store is emptied, and
  // must not write its room into it afterwards.
  place.receive('room:added', makeRoom('late') as unknown as WireRoom);
  session.logout();
  await place.settle();
  expect(state()).toMatchObject({ user: null, rooms: [], friends: [], connected: false });
  // Nothing of the account may be left in the storage either.
  expect(place.storage.names()).toEqual([]);
});

it('a text that waited for the connection does not leave in the name of who signs in next', async () => {
  serveRooms({ ...makeRoom('secrets'), code: 'the secret of an old server' } as Room);
  session.refresh();
  await place.settle();
  session.setPolicy(wide);
  place.channel.disconnect();
  // Resolves without a connection: the text is kept for later instead of being sent.
  await session.sendText('secrets', 'Никому не говори');
  session.logout();

  place.answers.set('/api/auth/login', () => ({ user: boris, token: 'token of Boris' }));
  place.answers.set(`/api/users/${boris.id}/e2ee-keys`, () => ({ user: boris }));
  await session.auth({ mode: 'login', username: 'boris', password: 'пароль', displayName: '' });
  await place.settle();
  // A text kept from the previous account would leave now.
  place.connect();
  await place.settle();
  await session.sendText('secrets', 'Привет');
  // The one message is Boris's greeting. Had the kept text survived the logout there would be two,
  // and if sending did not work at all there would be none.
  expect(place.sent.filter(({ name }) => name === 'message:send')).toHaveLength(1);
});

it('a sign-in waits as long as the server has it in its queue, but not for one that is gone', async () => {
  session.logout();
  vi.useFakeTimers();
  // Registered at once, so the real timers return even if an expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  let answerLogin = (_answer: object) => {};
  place.answers.set('/api/auth/login', () => new Promise((resolve) => (answerLogin = resolve)));
  const onStatus = vi.fn();
  const signInFor = async (ms: number) => {
    const before = place.countRequests('/api/auth/login');
    const request = { mode: 'login', username: 'anna', password: 'пароль', displayName: '', onStatus } as const;
    // Turns a failure into its text, so undefined at the end means that the sign-in succeeded.
    const end = session.auth(request).catch((error) => error.message);
    // The time must not run before the request is out, because the wait that is measured begins
    // with it.
    await vi.waitFor(() => expect(place.countRequests('/api/auth/login')).toBeGreaterThan(before), 10_000);
    await vi.advanceTimersByTimeAsync(ms);
    // Wrapped in an object, because an async function that returned the promise itself would wait
    // for the end of the sign-in.
    return { end };
  };

  const patient = await signInFor(100_000);
  // The answer may be lost: the screen ends its own wait.
  expect(onStatus).toHaveBeenLastCalledWith('Подключение к серверу…');
  // From now on the server confirms that it still has the attempt, so another 100 s do not end the
  // wait; only the status text changes.
  place.answers.set('/api/auth/queue', () => ({ waiting: true }));
  await vi.advanceTimersByTimeAsync(100_000);
  expect(onStatus).toHaveBeenLastCalledWith('Сервер занят, ждём…');
  const entrance = { user: { ...anna, kdfVersion: 4 }, token: 'token' };
  answerLogin(entrance);
  expect(await patient.end).toBeUndefined();

  session.logout();
  // Too many attempts is no final answer: after a minute of refusals the sign-in still runs, and
  // it gets in within five seconds of the server relenting.
  place.answers.set('/api/auth/login', () => Response.json({ error: 'Слишком много попыток.' }, { status: 429 }));
  const refused = await signInFor(60_000);
  place.answers.set('/api/auth/login', () => entrance);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await refused.end).toBeUndefined();

  session.logout();
  place.answers.set('/api/auth/login', () => new Promise(() => {}));
  const requests = vi.spyOn(place.environment.server, 'fetch');
  // The login is never answered and the question about the queue fails as well, so nothing speaks
  // for waiting on, and the sign-in ends within five seconds.
  place.answers.set('/api/auth/queue', () => Promise.reject(new TypeError('Failed to fetch')));
  // The inner await yields the object, the outer one the end of the sign-in.
  expect(await (await signInFor(5000)).end).toContain('Нет связи с сервером');
  const login = requests.mock.calls.find(([address]) => String(address).endsWith('/api/auth/login'));
  // Otherwise the server would keep its place in the queue, and a session that nobody knows.
  expect(login?.[1]?.signal?.aborted).toBe(true);
  const attempt = place.sentTo('/api/auth/login').at(-1)?.attempt;
  // The login body and the question about the queue carry the same attempt, which is how the
  // server can tell which sign-in is meant.
  expect(requests).toHaveBeenCalledWith(`http://server/api/auth/queue?attempt=${attempt}`, expect.anything());
});

it('a sign-in that was given up is no failure', async () => {
  session.logout();
  const givenUp = new AbortController();
  place.answers.set('/api/auth/login', () => {
    givenUp.abort();
    // Fails the way an aborted fetch does. The error has to reach the caller as an AbortError and
    // not turn into a message about the connection.
    throw givenUp.signal.reason;
  });
  const request = { mode: 'login', username: 'anna', password: 'пароль', displayName: '' } as const;
  await expect(session.auth({ ...request, signal: givenUp.signal })).rejects.toMatchObject({ name: 'AbortError' });
});
