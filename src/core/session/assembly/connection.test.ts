/*
 * Runs a real session in a made-up environment whose clock, event channel and server answers the
 * test controls. The setup leaves a connected session with the room "group" open and one message
 * loaded. From there a test drops the connection or makes a request fail, reconnects, moves the
 * clock so that retries fall due, and compares the store or the number of requests. Answers have
 * to be in place before the step that asks for them, and promises have to settle before the store
 * is read.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { generateUserEcdhKeyPair } from '../../../../protocol/crypto/keyPair';
import type { WireMessage } from '../../../../protocol/records';
import { compact, wide } from '../layoutPolicy';
import type { Session } from '../session';
import { createQuietPlace, quietMasterKey } from '../testing/quietPlace';
import { anna, boris, makeMessage, makeRoom } from '../testing/testRecords';
import { createSession } from './createSession';

const MESSAGES = '/api/rooms/group/messages';
const NO_CONNECTION = 'Нет связи с сервером';

let place: Awaited<ReturnType<typeof createQuietPlace>>;
let session: Session;
const state = () => session.store.getState();
const texts = () => state().open?.messages.map(({ text }) => text);
/**
 * Keeps the order of the room list. serve() puts "group" first, so index 1 is "chat".
 */
const badges = () => state().rooms.map(({ unreadCount, lastMessage }) => [unreadCount, lastMessage?.text]);

/** What the server knows. */
function serve({ messages = [makeMessage('m1')], chatUnread = 0, friends = [] as object[] }) {
  // A chat without unread messages gets no last message either, so its text and badge can only
  // come from a list that was loaded after the change.
  const lastMessage = chatUnread ? makeMessage('m9', { roomId: 'chat' }) : null;
  place.answers.set(MESSAGES, () => ({ messages, hasMore: false }));
  place.answers.set('/api/rooms', () => ({
    rooms: [makeRoom('group'), makeRoom('chat', { unreadCount: chatUnread, lastMessage })],
  }));
  place.answers.set('/api/friends', () => ({ friends }));
}

/** The next request for this fails in the given way. */
function failOnce(path: string, fail: () => object = () => Promise.reject(new Error('offline'))) {
  // Taken when failOnce() is called, so serve() has to come first. A later serve() replaces the
  // failing answer, even if it was not used yet.
  const answer = place.answers.get(path) ?? (() => ({}));
  place.answers.set(path, () => {
    // Put back before the failure is returned, so a retry already finds the normal answer.
    place.answers.set(path, answer);
    return fail();
  });
}

async function connect() {
  place.connect();
  await place.settle();
}

/**
 * Moving the clock fires the timers; settling lets the requests they started finish.
 */
async function pass(ms: number) {
  place.clock.pass(ms);
  await place.settle();
}

beforeEach(async () => {
  place = await createQuietPlace({ ...anna, ...(await generateUserEcdhKeyPair(await quietMasterKey)) });
  serve({});
  session = createSession(place.environment, compact);
  // The user has to be in the store before the channel connects: the handler for a new connection
  // returns early without one.
  await session.start();
  await connect();
  session.setOpenRoom('group');
  await expect.poll(texts).toEqual(['Текст m1']);
});
afterEach(() => session.dispose());

describe('a request that fails once after a reconnect hides nothing', () => {
  beforeEach(() => place.breakConnection());

  it.each([compact, wide])('$layout: the messages that were missed', async (policy) => {
    session.setPolicy(policy);
    const messages = ['m1', 'm2', 'm3'].map((id) => makeMessage(id));
    serve({ messages: messages.slice(0, 2) });
    failOnce(MESSAGES);
    await connect();
    place.receive('message:new', messages[2] as unknown as WireMessage);
    // connect() has used up the failure, so only the retry sees this list. The store now holds m1
    // and m3, and m2 has to land between them.
    serve({ messages });
    await pass(1000);
    expect(texts()).toEqual(['Текст m1', 'Текст m2', 'Текст m3']);
  });

  it.each([
    ['no answer', undefined],
    ['an overloaded server', () => Response.json({}, { status: 503 })],
    ['a request spoilt on its way', () => Response.json({ error: 'Плохой запрос' }, { status: 400 })],
    ['the page of a Wi-Fi login', () => new Response('<html>', { status: 403 })],
  ])('the text and badge of another chat: %s', async (_, fail) => {
    serve({ chatUnread: 2 });
    // In the row "no answer" fail is undefined, so the default applies and the request rejects.
    failOnce('/api/rooms', fail);
    await connect();
    await pass(1000);
    expect(badges()[1]).toEqual([2, 'Текст m9']);
  });

  it('a new friend', async () => {
    serve({ friends: [{ friendshipId: 'f', user: boris }] });
    failOnce('/api/friends');
    await connect();
    await pass(1000);
    expect(state().friends).toHaveLength(1);
  });

  it('somebody who waits for the key of a group', async () => {
    const countQuestions = () => place.countRequests('/api/rooms/key-requests');
    const before = countQuestions();
    failOnce('/api/rooms/key-requests');
    await connect();
    await expect.poll(countQuestions).toBe(before + 1);
    await pass(1000);
    expect(countQuestions()).toBe(before + 2);
    // The successful retry ends the matter: another minute brings no third question.
    await pass(60_000);
    expect(countQuestions()).toBe(before + 2);
  });
});

it.each([
  { kept: 'keeps', begins: [40], shown: 350 },
  { kept: 'keeps', begins: [200, 40], shown: 350 },
  { kept: 'loses', begins: [70], shown: 50 },
  { kept: 'loses', begins: [], shown: 50 },
])('who has gone back in a history $kept it when the pages before the newest begin at $begins', async (gap) => {
  // Both ends are included: list(301, 350) makes 50 messages.
  const list = (first: number, last: number) =>
    Array.from({ length: last - first + 1 }, (_, index) => makeMessage(`m${first + index}`));
  session.setOpenRoom(null);
  serve({ messages: list(1, 60) });
  session.setOpenRoom('group');
  await expect.poll(texts).toHaveLength(60);
  place.breakConnection();
  const pages = place.hold(MESSAGES);
  await connect();
  // The newest page is m301 to m350, and each further page ends just before the one above it. With
  // [40] the second page is m40 to m300. It overlaps the known m1 to m60, so 350 messages remain.
  // With [70] it stops at m70, m61 to m69 stay unknown, and only the newest 50 are shown.
  const begins = [301, ...gap.begins];
  for (const [index, begin] of begins.entries()) {
    await pages.answer(index, { messages: list(begin, (begins[index - 1] ?? 351) - 1), hasMore: true });
  }
  // Here the second page gets no answer at all, and after five seconds the newest page stands
  // alone.
  if (gap.begins.length === 0) await pass(5000);
  expect(texts()).toHaveLength(gap.shown);
});

it.each([
  ['/api/rooms/key-requests', 'has only a page for', () => new Response('<html>Not found', { status: 404 })],
  [`/api/users/${anna.id}`, 'does not tell', () => Response.json({ error: 'Нельзя' }, { status: 403 })],
])('%s, which another server %s, is not asked for without end', async (path, _, refuse) => {
  place.answers.set(path, refuse);
  // The old session has to be gone, or its requests would be counted with those of the new one.
  session.dispose();
  session = createSession(place.environment, compact);
  const before = place.countRequests(path);
  await session.start();
  await connect();
  await expect.poll(() => place.countRequests(path)).toBeGreaterThan(before);
  const asked = place.countRequests(path);
  // Moves in steps, so that a retry that plans the next one would get its turn five times.
  for (let waited = 0; waited < 5; waited += 1) await pass(30_000);
  expect(place.countRequests(path)).toBe(asked);
});

describe('refreshing', () => {
  it('ends with fresh lists', async () => {
    serve({ chatUnread: 2, friends: [{ friendshipId: 'f', user: boris }] });
    await session.refresh();
    expect([state().rooms[1]?.unreadCount, state().friends.length]).toEqual([2, 1]);
  });

  it.each(['/api/rooms', '/api/friends'])('fails without %s, which comes later', async (path) => {
    serve({ chatUnread: 2, friends: [{ friendshipId: 'f', user: boris }] });
    failOnce(path);
    // The caller hears of the failure at once, while the retry goes on by itself and completes the
    // lists within a second.
    await expect(session.refresh()).rejects.toThrow(NO_CONNECTION);
    await pass(1000);
    expect([state().rooms[1]?.unreadCount, state().friends.length]).toEqual([2, 1]);
  });
});

it('nothing is repeated any more once the page has closed', async () => {
  // Fails for good, so a retry is still due when the session is disposed of.
  place.answers.set('/api/rooms', () => Promise.reject(new Error('offline')));
  await connect();
  session.dispose();
  const before = place.countRequests('/api/rooms');
  await pass(60_000);
  expect(place.countRequests('/api/rooms')).toBe(before);
});
