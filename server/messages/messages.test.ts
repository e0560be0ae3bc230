/*
 * Exercises messages from end to end: people act over sockets and HTTP on a running test server,
 * and the checks read what other devices received, what pages return and, in places, the rows of
 * the database. The tests share that server, four accounts and one clock, while each test gets a
 * new group of three. A device's events are often read just to set aside what came earlier, so
 * that the next expectation lists only what the step under test caused. Dropping such a read, or
 * changing its place, changes what later lines see.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { MAX_MESSAGE_TEXT } from '../../protocol/limits';
import type { WireMessage } from '../../protocol/records';
import { type Device, makeGroup, register } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

let server: TestServer;
let anna: Device;
let boris: Device;
let vera: Device;
/**
 * Belongs to none of the groups made here, and so shows what outsiders get.
 */
let stranger: Device;
let roomId: string;
// A clock that stands still: order must not depend on it.
let time = Date.now();

beforeAll(async () => {
  // The function reads `time` at each call, so a test that changes the variable moves the clock of
  // the running server.
  server = await startTestServer({ now: () => time });
  anna = await register(server, 'anna');
  boris = await register(server, 'boris');
  vera = await register(server, 'vera');
  stranger = await register(server, 'stranger');
});
afterAll(async () => {
  for (const device of [anna, boris, vera, stranger]) device.leave();
  await server.close();
});
beforeEach(async () => {
  roomId = await makeGroup(anna, boris, vera);
  await stranger.events();
});

/**
 * Claims that a client has no right to make. Spread over Boris's messages, they must not change
 * who is named as the sender.
 */
const ignored = { senderId: 'somebody else', createdAt: 1, id: 'mine' };

describe('sending', () => {
  it('shows the message to every member, the sender too, in the order of arrival', async () => {
    // Each send is awaited, so the order of arrival is certain although the clock gives the same
    // time for all five.
    for (let i = 0; i < 5; i++) await boris.emit('message:send', { roomId, type: 'text', text: `${i}`, ...ignored });
    for (const device of [anna, boris, vera]) {
      const events = await device.events();
      expect(events.map(({ event, payload }) => `${event} ${payload.text}`)).toEqual(
        [0, 1, 2, 3, 4].map((i) => `message:new ${i}`),
      );
      expect(events[0]?.payload).toMatchObject({
        senderId: boris.id,
        senderUsername: 'boris',
        keyEpoch: 1,
        isRead: false,
        reactions: [],
      });
    }
    expect(await stranger.events()).toEqual([]);

    const pages: string[] = [];
    let query = '';
    // Walks from the newest page back. A page lists its oldest message first, so that one is the
    // mark for the next request, with its id to settle equal dates. Five messages in twos give
    // 3,4, then 1,2, then 0, where `hasMore` ends the loop.
    for (let hasMore = true; hasMore; ) {
      const page = await anna.get(`/api/rooms/${roomId}/messages?limit=2${query}`);
      pages.push(page.messages.map(({ text }: { text: string }) => text).join());
      query = `&before=${page.messages[0].createdAt}&beforeId=${page.messages[0].id}`;
      hasMore = page.hasMore;
    }
    expect(pages).toEqual(['3,4', '1,2', '0']);
  });

  it('takes a sealed message that arrives twice for one, also hours after it was deleted', async () => {
    const message = { roomId, type: 'text', text: 'e2ee:v1:abc' };
    const stored = async () => (await anna.get(`/api/rooms/${roomId}/messages`)).messages;
    // A repeat is told from a new message by its sender as well as its text: Anna's second one is
    // answered with ok but not stored, while Boris's equal text is a message of his own.
    for (const device of [anna, anna, boris]) expect(await device.emit('message:send', message)).toEqual({ ok: true });
    const [first] = await stored();
    await anna.call('DELETE', `/api/messages/${first.id}`);
    // This is not turned back afterwards: the tests that follow start five hours later.
    time += 5 * 60 * 60 * 1000;
    expect(await anna.emit('message:send', message)).toEqual({ ok: true });
    // What remains is Boris's copy. Anna's was deleted, and sending it again must not bring it
    // back.
    expect(await stored()).toHaveLength(1);
  });

  it('a page of long messages ends early, wherever they are long, and the next one goes on from there', async () => {
    const long = 'x'.repeat(MAX_MESSAGE_TEXT);
    await boris.emit('message:send', { roomId, type: 'text', text: 'first' });
    // The quoted reply is as long as the text, since `measurePage` adds up both.
    for (let i = 0; i < 9; i++) await boris.emit('message:send', { roomId, type: 'text', text: long, replyTo: long });
    const lengths: number[] = [];
    let query = '';
    for (let hasMore = true; hasMore; ) {
      const page = await anna.get(`/api/rooms/${roomId}/messages?${query}`);
      lengths.push(page.messages.length);
      query = `before=${page.messages[0].createdAt}&beforeId=${page.messages[0].id}`;
      hasMore = page.hasMore;
    }
    // Counted from the newest. Two long messages together pass `MAX_PAGE_BYTES`, so eight pages
    // hold one each; beside the ninth there is still room for the short "first", which makes 2.
    expect(lengths).toEqual([1, 1, 1, 1, 1, 1, 1, 1, 2]);
  });

  // Numbers that make no sense are tolerated, while a parameter that is given twice is refused.
  it.each([
    ['limit=2.5', 200],
    ['limit=-1&before=yesterday', 200],
    ['beforeId=a&beforeId=b', 400],
  ])('answers a request for "%s" with %i', async (query, status) => {
    expect((await anna.call('GET', `/api/rooms/${roomId}/messages?${query}`)).status).toBe(status);
  });

  // The fields of each row replace those of a valid message, so just the named fault can be the
  // cause. A new group is at key epoch 1, which makes 2 unknown. Converting the object whose
  // `toString` is a string would throw a TypeError, yet the sender must get an ordinary refusal.
  it.each([
    ['a system message', { type: 'system' }, 'Неизвестный вид сообщения'],
    ['nothing', { text: '' }, 'Сообщение пустое'],
    ['too much', { text: 'x'.repeat(MAX_MESSAGE_TEXT + 1) }, 'Сообщение слишком длинное'],
    ['far too much', { text: 'x'.repeat(10 * MAX_MESSAGE_TEXT) }, 'Сообщение слишком длинное'],
    ['an endless file name', { fileName: 'x'.repeat(4097) }, 'Слишком длинный текст'],
    ['a key of the future', { keyEpoch: 2 }, 'Неизвестный ключ беседы'],
    ['a file that is none', { type: 'file', fileUrl: '/uploads/../qel.db' }, 'Файл не найден на сервере'],
    ['a poll without options', { type: 'poll', pollData: '{}' }, 'Неверный опрос'],
    ['a text that is none', { text: { toString: 'x' } }, 'Неверный запрос'],
    ['something to an unknown room', { roomId: 'x' }, 'Чат не найден'],
  ])('refuses %s with an answer', async (_case, more, error) => {
    expect(await anna.emit('message:send', { roomId, type: 'text', text: 'x', ...more })).toEqual({ ok: false, error });
    // The same connection still works after the refusal. It also fixes the limit as inclusive:
    // `MAX_MESSAGE_TEXT` characters pass, one more does not.
    expect(await anna.emit('message:send', { roomId, type: 'text', text: 'x'.repeat(MAX_MESSAGE_TEXT) })).toEqual({
      ok: true,
    });
  });

  it('is for members', async () => {
    const refusal = { ok: false, error: 'Вы не участник этого чата' };
    expect(await stranger.emit('message:send', { roomId, type: 'text', text: 'x' })).toEqual(refusal);
    // A message that exists, so that the refusals below can't come from a missing one.
    const { id } = await anna.send(roomId, 'for members');
    expect(await stranger.emit('message:reaction', { messageId: id, emoji: '👍' })).toEqual(refusal);
    for (const [method, path] of [
      ['GET', `/api/rooms/${roomId}/messages`],
      ['GET', `/api/rooms/${roomId}/messages/${id}`],
      ['DELETE', `/api/messages/${id}`],
    ] as const) {
      expect((await stranger.call(method, path)).status).toBe(403);
    }
  });
});

describe('a clock that was wrong for a moment', () => {
  const DAY_MS = 24 * 60 * 60 * 1000;
  const texts = ({ messages }: { messages: WireMessage[] }) => messages.map(({ text }) => text).join();
  const atOtherTime = async (ms: number, work: () => Promise<unknown>) => {
    time += ms;
    // The clock is set right even when the work fails, or the tests after it would run at the
    // false time. Subtracting, instead of restoring a saved value, keeps what the work itself
    // added to `time`.
    await work().finally(() => {
      time -= ms;
    });
  };

  it('ahead leaves no date of the future, no other order and nothing unread that was read', async () => {
    const other = await makeGroup(anna, boris);
    await anna.send(roomId, 'before');
    // Leaves a day between "before" and the present, into which the false dates can return. Three
    // messages divide it into four steps of about six hours, so they land near 6, 12 and 18 hours
    // after "before".
    time += DAY_MS;
    await atOtherTime(365 * DAY_MS, async () => {
      for (const text of ['false 1', 'false 2']) await anna.send(roomId, text);
      await anna.send(other, 'elsewhere');
      // Boris reads after "false 2" and before "false 3", so the border between read and unread
      // lies among the false dates.
      await boris.emit('messages:read', { roomId });
      await anna.send(roomId, 'false 3');
    });
    // Sets aside what came during the false time; from here on, his events show the mending and
    // the new message.
    await boris.events();
    // Fetched before the next send, while the three newest are still the false ones.
    const falseOnes = (await boris.get(`/api/rooms/${roomId}/messages?limit=3`)).messages as WireMessage[];
    // With the clock right again, the room is dated more than `AHEAD_MS` ahead, and that is what
    // makes `nextDate` mend before it dates this message.
    await anna.send(roomId, 'after');

    const page = await boris.get(`/api/rooms/${roomId}/messages`);
    const dates = page.messages.map(({ createdAt }: WireMessage) => createdAt);
    expect(texts(page)).toBe('before,false 1,false 2,false 3,after');
    // The Set drops equal dates, so this asks for distinct dates as well as rising ones. `sort`
    // without a comparison goes by text, which suits numbers of equal length like these.
    expect(dates).toEqual([...new Set<number>(dates)].sort());
    expect(dates.at(-1)).toBe(time);
    // "false 3" and "after". Two misdated messages lay within what Boris had read, so his mark
    // moves two steps on, to the new date of "false 2".
    expect((await boris.room(roomId)).unreadCount).toBe(2);
    // The mending covers every room dated ahead, not just the one written to. This one has no true
    // date to start from, so now - 1 is taken, and with a step of 1 its single message lands on
    // now.
    expect((await boris.room(other)).lastMessage?.createdAt).toBeLessThanOrEqual(time);

    // Devices that show them learn their dates before the new message comes.
    const told = (await boris.events()).filter(({ payload }) => payload.roomId === roomId);
    // The first date belongs to "before", hence `index + 1`. The updates come in the order of the
    // messages.
    expect(told.map(({ event, payload }) => [event, payload.id, payload.createdAt])).toEqual([
      ...falseOnes.map(({ id }, index) => ['message:updated', id, dates[index + 1]]),
      ['message:new', page.messages.at(-1).id, time],
    ]);
  });

  it('ahead is mended by the next start too', async () => {
    await anna.send(roomId, 'before');
    await atOtherTime(365 * DAY_MS, () => anna.send(roomId, 'false'));
    // Nobody writes after the false message, so the start alone has to mend it.
    await server.restart();
    const { messages } = await anna.get(`/api/rooms/${roomId}/messages`);
    // Not simply `time`: "before" was written at this same moment, so no gap is left to divide.
    // The step is then at least 1 ms, which puts the message just past the present.
    expect(messages.at(-1).createdAt).toBeLessThan(time + 1000);
  });

  // Neither room has a message left to judge the clock by, and `wasClockAhead` takes that as true.
  // With nothing to spread, `spreadUntil` sets `activeAt` to now, and the next message gets now +
  // 1.
  it('ahead dates nothing after it, also where nothing of that moment is left', async () => {
    let emptyRoom = '';
    await atOtherTime(365 * DAY_MS, async () => {
      const { id } = await anna.send(roomId, 'false');
      await anna.call('DELETE', `/api/messages/${id}`);
      emptyRoom = await makeGroup(anna, boris);
    });
    for (const room of [roomId, emptyRoom]) {
      expect((await anna.send(room, 'after')).createdAt).toBeLessThan(time + 1000);
      expect((await boris.room(room)).unreadCount).toBe(1);
    }
  });

  // Here the clock lags and the stored dates are right, so none may move. Three days back, the
  // dates ahead begin 1 day off and end 3 days off: they span 2 days, more than the 1 they lie
  // ahead, and `wasClockAhead` denies. With the clock further back than all messages, none is as
  // old as the present, which is denied too.
  it.each([
    ['behind all that was ever written', -20_000],
    ['behind by some days', -3],
  ])('%s spoils no date', async (_case, days) => {
    const dates = [];
    for (let day = 0; day < 6; day += 1) {
      time += DAY_MS;
      dates.push((await anna.send(roomId, `${day}`)).createdAt);
    }
    await atOtherTime(days * DAY_MS, () => anna.send(roomId, 'too early'));
    const { messages } = await anna.get(`/api/rooms/${roomId}/messages`);
    // The early message is dated 1 ms after the last one instead of by the clock, so it still
    // stands at the end.
    expect(messages.map(({ createdAt }: WireMessage) => createdAt)).toEqual([...dates, (dates.at(-1) ?? 0) + 1]);
  });
});

it('reads, hears and counts', async () => {
  const voice = await anna.send(roomId, 'first');
  await anna.send(roomId, 'second');
  expect(await boris.room(roomId)).toMatchObject({ unreadCount: 2, lastMessage: { text: 'second' } });
  // One's own messages don't count as unread.
  expect((await anna.room(roomId)).unreadCount).toBe(0);
  await vera.events();

  // Of these four signals Vera may learn of two. Naming Anna as the reader yields no receipt in
  // her name, and Anna's listening to her own message is not passed on.
  boris.socket.emit('messages:read', { roomId, userId: anna.id });
  boris.socket.emit('messages:read', { roomId, userId: boris.id });
  anna.socket.emit('message:listened', { messageId: voice.id, roomId, userId: anna.id });
  boris.socket.emit('message:listened', { messageId: voice.id, roomId, userId: boris.id });
  await boris.events();
  expect(await vera.events()).toMatchObject([
    { event: 'messages:read', payload: { roomId, readerId: boris.id } },
    { event: 'message:listened', payload: { messageId: voice.id, roomId } },
  ]);
  expect((await boris.room(roomId)).unreadCount).toBe(0);
  expect((await vera.room(roomId)).unreadCount).toBe(2);
  const { messages } = await anna.get(`/api/rooms/${roomId}/messages`);
  // One reader besides the sender is enough for `isRead`: Vera has read nothing yet.
  expect(messages).toMatchObject([
    { isRead: true, isListened: true },
    { isRead: true, isListened: false },
  ]);

  // In a large group, each message would otherwise make everybody tell everybody.
  await anna.events();
  // Vera reads messages that Boris has read already. She gets the receipt herself and her count
  // falls to 0, but for Anna nothing changes, so she isn't told.
  vera.socket.emit('messages:read', { roomId, userId: vera.id });
  expect(await vera.events()).toMatchObject([{ event: 'messages:read', payload: { readerId: vera.id } }]);
  expect(await anna.events()).toEqual([]);
  expect((await vera.room(roomId)).unreadCount).toBe(0);
});

it('counts as read whatever a newcomer sees, as clients do, however much it is', async () => {
  server.copyMessage((await anna.send(roomId, 'early')).id, 2500);
  const gleb = await register(server, 'gleb');
  await anna.post(`/api/rooms/${roomId}/invite`, { targetUserId: gleb.id, encryptedCodeForTarget: 'wrap' });
  await anna.send(roomId, 'late');
  gleb.socket.emit('messages:read', { roomId, userId: gleb.id });
  await gleb.events();
  // Asks for the newest message alone, which has to be marked by now, even if older ones are still
  // to follow.
  const { messages } = await anna.get(`/api/rooms/${roomId}/messages?limit=1`);
  expect(messages).toMatchObject([{ isRead: true }]);
  // Includes "early" and its copies, which were there before Gleb was invited.
  const unread = 'SELECT count(*) AS count FROM messages WHERE roomId = ? AND readAt IS NULL';
  // Polled, because marking a long history may go on after the receipt was passed on.
  await expect.poll(() => server.rows(unread, roomId)).toEqual([{ count: 0 }]);
  // He is not in the list that `afterAll` goes through, so he has to leave here.
  gleb.leave();
});

it('never marks a message that came after the receipt, however long the earlier ones take', async () => {
  // Hides the shared `roomId`: this group has two members, so Boris's receipt is the only one that
  // could mark "late".
  const roomId = await makeGroup(anna, boris);
  server.copyMessage((await anna.send(roomId, 'early')).id, 20_000);
  boris.socket.emit('messages:read', { roomId, userId: boris.id });
  // Once it has begun.
  await boris.events();
  await anna.emit('message:send', { roomId, senderId: anna.id, type: 'text', text: 'late' });
  const unread = 'SELECT text FROM messages WHERE roomId = ? AND readAt IS NULL';
  await expect.poll(() => server.rows(unread, roomId)).toEqual([{ text: 'late' }]);
  // Marking that was still under way could reach "late" after the poll had passed, so the same
  // rows are read once more a little later.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(server.rows(unread, roomId)).toEqual([{ text: 'late' }]);
});

it('edits, pins and deletes', async () => {
  const [first, last] = [await anna.send(roomId, 'first'), await anna.send(roomId, 'last')];
  await boris.post(`/api/rooms/${roomId}/pin`, { messageId: last.id });
  await boris.events();

  expect((await boris.call('PATCH', `/api/messages/${first.id}`, { text: 'forged' })).status).toBe(403);
  expect((await anna.call('PATCH', `/api/messages/${first.id}`, { text: '' })).status).toBe(400);
  // This letter takes two bytes in UTF-8, so the limit must count characters: in bytes the text
  // would be twice too long.
  const longest = { text: 'я'.repeat(MAX_MESSAGE_TEXT) };
  expect((await anna.call('PATCH', `/api/messages/${first.id}`, longest)).status).toBe(200);
  await boris.events();
  const { body } = await anna.call('PATCH', `/api/messages/${first.id}`, { text: 'better' });
  expect(body.message).toMatchObject({ text: 'better', editedAt: expect.any(Number), keyEpoch: 1 });
  expect((await boris.call('DELETE', `/api/messages/${last.id}`)).status).toBe(403);
  await anna.call('DELETE', `/api/messages/${last.id}`);
  await anna.call('DELETE', `/api/messages/${first.id}`);
  // Deleting the pinned message first takes the pin off, then tells of the deletion.
  // `newLastMessage` is what the room's row shows next: the edited text, and null once the room is
  // empty.
  expect(await boris.events()).toMatchObject([
    { event: 'message:updated', payload: { text: 'better' } },
    { event: 'room:pinned', payload: { roomId, pinnedMessageId: null, pinnedBy: null, pinnedAt: 0 } },
    { event: 'message:deleted', payload: { messageId: last.id, newLastMessage: { text: 'better' } } },
    { event: 'message:deleted', payload: { messageId: first.id, newLastMessage: null } },
  ]);
});

it('takes an emoji back the second time, over both ways', async () => {
  const { id } = await anna.send(roomId, 'x');
  await boris.emit('message:reaction', { messageId: id, emoji: '👍' });
  const { reactions } = await anna.post(`/api/messages/${id}/reactions`, { emoji: '👍' });
  // Both people share one entry for the emoji, with the ids in the order in which they reacted.
  expect(reactions).toEqual([{ emoji: '👍', count: 2, userIds: [boris.id, anna.id] }]);
  await anna.post(`/api/messages/${id}/reactions`, { emoji: '👍' });
  expect(await boris.emit('message:reaction', { messageId: id, emoji: '👍' })).toEqual({ ok: true, reactions: [] });
  const changes = (await vera.events()).filter(({ event }) => event === 'message:reactions-updated');
  // An emoji that nobody holds any more leaves the list, hence the 0. Boris sets it, Anna joins,
  // then each takes it back: 1, 2, 1, 0.
  expect(changes.map(({ payload }) => payload.reactions[0]?.count ?? 0)).toEqual([1, 2, 1, 0]);
});

it('sets an emoji as it is asked to, however often that arrives', async () => {
  const { id } = await anna.send(roomId, 'x');
  const counts: number[] = [];
  for (const isOn of [true, true, false, false]) {
    const { reactions } = await anna.post(`/api/messages/${id}/reactions`, { emoji: '👍', isOn });
    // The socket repeats what the HTTP request just set. With `isOn` the second one changes
    // nothing, whereas without it the emoji would be switched back.
    expect(await anna.emit('message:reaction', { messageId: id, emoji: '👍', isOn })).toEqual({ ok: true, reactions });
    counts.push(reactions.length);
  }
  expect(counts).toEqual([1, 1, 0, 0]);
});

it('limits the reactions of one person, who can still take them back', async () => {
  const { id: messageId } = await anna.send(roomId, 'x');
  const react = async (who: Device, emoji: string) => (await who.emit('message:reaction', { messageId, emoji })).ok;
  const faces = Array.from({ length: 20 }, (_, index) => String.fromCodePoint(0x1f600 + index));
  for (const face of faces) expect(await react(boris, face)).toBe(true);
  expect(await react(boris, '👍')).toBe(false);
  // Vera has a limit of her own. Boris's "😀" is the first of his twenty, so sending it again takes
  // it back and frees the place for the emoji refused above. The order of the three matters.
  expect([await react(vera, '👍'), await react(boris, '😀'), await react(boris, '👍')]).toEqual([true, true, true]);
});

describe('polls', () => {
  // Pretends that the poll is closed and has votes already. Taken at its word, it would refuse
  // each vote or start counting from 9.
  const poll = (more: object = {}) => {
    const options = ['a', 'b'].map((id) => ({ id, text: id, votes: ['forged'], votesCount: 9 }));
    return JSON.stringify({ id: 'poll', question: 'sealed', options, closed: true, totalVotes: 9, ...more });
  };
  const counts = (data: { options: { votesCount: number }[] }) =>
    data.options.map(({ votesCount }) => votesCount).join();

  // The votes are a, b, b, without `isOn`, so the last one takes b back. With one answer, b
  // replaces a and then nothing is left; with several, b joins a and then a remains.
  it.each([
    ['one answer moves', {}, ['1,0', '0,1', '0,0']],
    ['several answers add up', { isMultiple: true }, ['1,0', '1,1', '1,0']],
  ])('count votes: %s', async (_case, more, expected) => {
    const { id: messageId } = await anna.send(roomId, 'poll', { type: 'poll', pollData: poll(more) });
    const seen: string[] = [];
    for (const optionId of ['a', 'b', 'b']) {
      seen.push(counts((await boris.post('/api/polls/vote', { messageId, roomId, pollId: 'poll', optionId })).poll));
    }
    expect(seen).toEqual(expected);
  });

  // With `isOn`, a repeated vote for a stays at 1,0. Where one answer is allowed, b has replaced
  // a, so taking a back changes nothing and 0,1 stays; where several are, it turns 1,1 into 0,1.
  it.each([
    { isMultiple: false, expected: ['1,0', '1,0', '0,1', '0,1', '0,0'] },
    { isMultiple: true, expected: ['1,0', '1,0', '1,1', '0,1', '0,0'] },
  ])('take a vote as it is meant, however often it arrives: %o', async ({ isMultiple, expected }) => {
    const { id: messageId } = await anna.send(roomId, 'poll', { type: 'poll', pollData: poll({ isMultiple }) });
    const seen: string[] = [];
    for (const [optionId, isOn] of [
      ['a', true],
      ['a', true],
      ['b', true],
      ['a', false],
      ['b', false],
    ]) {
      seen.push(counts((await boris.post('/api/polls/vote', { messageId, optionId, isOn })).poll));
    }
    expect(seen).toEqual(expected);
  });

  it('show each person the own vote, and in secret ones nobody else', async () => {
    const { id: messageId } = await anna.send(roomId, 'poll', { type: 'poll', pollData: poll({ isAnonymous: true }) });
    await anna.events();
    await boris.post('/api/polls/vote', { messageId, optionId: 'a' });
    for (const [device, votedByMe] of [
      [anna, false],
      [boris, true],
    ] as const) {
      // The empty object lets a missing event fail in the expectation below instead of in the
      // destructuring.
      const { payload } = (await device.events()).at(-1) ?? {};
      expect(payload).toMatchObject({ pollId: 'poll', messageId, roomId, pollData: { totalVotes: 1, closed: false } });
      // Compared in full, so `votes` must be empty even for Boris, who voted. The two copies
      // differ in `votedByMe` alone.
      expect(payload.pollData.options[0]).toEqual({ id: 'a', text: 'a', votes: [], votesCount: 1, votedByMe });
    }

    expect((await boris.call('POST', '/api/polls/close', { messageId })).status).toBe(403);
    expect((await anna.post('/api/polls/close', { messageId })).poll.closed).toBe(true);
    const late = await vera.call('POST', '/api/polls/vote', { messageId, optionId: 'a' });
    expect(late).toMatchObject({ status: 409, body: { error: 'Опрос закрыт' } });
  });
});

it('passes on few of the keys that somebody presses, and who stops has stopped at once', async () => {
  const press = (keys: number) => {
    // The payload lacks the `user` that the event's type asks for, which the cast hides: the
    // server has to do without it.
    for (let key = 0; key < keys; key += 1) anna.socket.emit('typing:start', { roomId } as never);
  };
  const seen = async () => {
    await anna.events();
    // `??` keeps a false `isTyping`; only events without that field show their name.
    return (await boris.events()).map(({ event, payload }) => payload.isTyping ?? event);
  };
  press(20);
  expect(await seen()).toEqual([true]);
  anna.socket.emit('typing:stop', { roomId, userId: anna.id });
  await anna.emit('message:send', { roomId, type: 'text', text: 'x' });
  press(20);
  // The second twenty presses follow too soon to be passed on at once. They are held back, not
  // lost: the next check waits for them.
  expect(await seen()).toEqual([false, 'message:new']);
  // Her next message shows up too.
  await expect.poll(() => boris.received, { timeout: 5000 }).toMatchObject([{ payload: { isTyping: true } }]);
  anna.socket.emit('typing:stop', { roomId, userId: anna.id });
  anna.socket.emit('typing:stop', { roomId, userId: anna.id });
  // The poll only looked at `received`, so its true is still listed here. The second stop adds
  // nothing, as she had stopped already.
  expect(await seen()).toEqual([true, false]);
});

it('tells the others who is typing, and that a lost connection is not', async () => {
  const user = { id: 'forged', username: 'forged', displayName: 'forged' };
  anna.socket.emit('typing:start', { roomId, user });
  // Whoever types is not told of it.
  expect(await anna.events()).toEqual([]);
  // Built from the account, so none of the forged names in the signal may come through.
  const who = { id: anna.id, username: 'anna', displayName: 'anna' };
  const typing = { event: 'typing:update', payload: { roomId, user: who, userId: anna.id, isTyping: true } };
  expect(await boris.events()).toEqual([typing]);
  // No `typing:stop` is sent, so the server itself has to tell Boris that she no longer types.
  server.dropConnections(anna.id);
  await expect.poll(() => boris.received).toMatchObject([{ event: 'typing:update', payload: { isTyping: false } }]);
});
