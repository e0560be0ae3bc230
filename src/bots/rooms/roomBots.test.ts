/*
 * Checks the room's bot store together with its real client; the server and the session around
 * them are small doubles. openRoom starts a server with given bots and returns once the list has
 * loaded. A test then sets a one-time answer or changes a session mock, runs an action, and
 * compares the store, the recorded changes and the notice. The order of answers matters in several
 * tests, so holdAnswer lets a test decide when one arrives.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { normalizeRoomBot, type RoomBot } from '../../../protocol/bots/roomBot';
import { ServerRefusal, Unreachable } from '../../core/failure';
import { ROTATION_OWED_TEXT } from '../../core/session/keys/rotation';
import type { Session } from '../../core/session/session';
import { makeRoom, makeState } from '../../core/session/testing/testRecords';
import { clearNotice, noticeStore } from '../../widgets/notices/notices';
import { describeBotStatus } from './botStatus';
import { createRoomBots, draftOf, NEW_BOT } from './roomBots';

/**
 * Goes through the normalizer, so a bot made here equals the one that the store holds after
 * loading it.
 */
const makeBot = (id: string, fields: Partial<RoomBot> = {}) =>
  normalizeRoomBot({ id, name: id, hasRoomKey: true, publicKeyJwk: `key of ${id}`, ...fields }) as RoomBot;
const max = makeBot('Макс');
const sonya = makeBot('Соня');

type Answer = () => Response | Promise<Response>;

/** The store and its client over a small server. `instead` replaces the next answer to a method. */
async function openRoom(...bots: RoomBot[]) {
  const server = { bots, changes: [] as { method: string; body: unknown }[], instead: {} as Record<string, Answer> };
  async function fetch(address: string, { method = 'GET', body }: RequestInit) {
    const fields = body && JSON.parse(String(body));
    // Loads are left out: how many of them run is not what the tests compare.
    if (method !== 'GET') server.changes.push({ method, body: fields });
    const instead = server.instead[method];
    // Removed before it is used, so the reload that follows a change gets the ordinary answer
    // again.
    delete server.instead[method];
    if (instead) return instead();
    if (method === 'GET') return Response.json({ bots: server.bots, serviceConfigured: true });
    // "/api/rooms/group/bots/x" splits into "", "api", "rooms", "group", "bots", "x", so the id is
    // at index 5. A creation ends at "bots" and gets the id "new".
    const id = decodeURIComponent(address.split('/')[5] ?? 'new');
    // A new bot starts without a key, whatever was sent; it gets one through shareKeyWithBot, as a
    // second step.
    if (method === 'POST') server.bots = [...server.bots, makeBot(id, { ...fields, hasRoomKey: false })];
    if (method === 'DELETE') server.bots = server.bots.filter((bot) => bot.id !== id);
    return Response.json({ bot: method === 'PATCH' ? patch(id, fields) : server.bots.at(-1) });
  }
  function patch(id: string, fields: Partial<RoomBot>) {
    // Copies instead of changing in place, because max and sonya are shared by the tests.
    server.bots = server.bots.map((bot) => (bot.id === id ? { ...bot, ...fields } : bot));
    return server.bots.find((bot) => bot.id === id);
  }
  const access = {
    fetch,
    resolveUrl: (path: string) => path,
    getAuthToken: () => 'token',
    withinSession: (request: () => unknown) => request(),
  };
  // The mocks succeed unless a test says otherwise. rotateAfterRemoval runs the removal and then
  // resolves to true, which stands for a changed room key.
  const session = {
    store: createStore(() => makeState()),
    environment: { server: access },
    onMembersChange: () => () => undefined,
    canShareRoomKey: vi.fn(async () => true),
    shareKeyWithBot: vi.fn(async (_: string, { id }: RoomBot) => patch(id, { hasRoomKey: true })),
    rotateAfterRemoval: vi.fn((_: string, removal: () => Promise<unknown>) => removal().then(() => true)),
  };
  const roomBots = createRoomBots(session as unknown as Session, 'group');
  roomBots.open();
  // open starts a load but doesn't return its promise. This second load can be awaited, and it
  // makes the first one outdated.
  await roomBots.loadRoomBots();
  return { server, session, roomBots, state: roomBots.store.getState };
}

/** An answer that the test gives later. */
function holdAnswer() {
  let give: (body: object) => void = () => undefined;
  // The promise runs its function at once, so give is already the real one when it is returned
  // below.
  const response = new Promise<Response>((resolve) => {
    give = (body) => resolve(Response.json(body));
  });
  return { answer: () => response, give };
}

// The notice store is shared by the whole module, so a notice from the test before would still be
// there.
beforeEach(clearNotice);

describe('adding a bot', () => {
  it('sends a companion without the fields of a character, and only once', async () => {
    const { server, roomBots, state } = await openRoom();
    roomBots.editDraft(NEW_BOT, { name: ' Макс ', traits: 'шутит\n', characterSource: 'Игра', characterCard: 'Герой' });

    // The first call marks NEW_BOT as busy before it waits for anything; the second finds the mark
    // and returns false without a request.
    expect(await Promise.all([roomBots.submitNewRoomBot(), roomBots.submitNewRoomBot()])).toEqual([true, false]);
    const body = { name: 'Макс', traits: 'шутит', characterSource: '', characterCard: '' };
    expect(server.changes).toMatchObject([{ method: 'POST', body }]);
    expect(state().bots).toMatchObject([{ name: 'Макс', hasRoomKey: true }]);
    expect(draftOf(state(), NEW_BOT).name).toBe('');
  });

  it.each([
    [' М ', true, 'Имя бота должно быть от 2 символов'],
    ['Макс', false, 'E2EE-ключ этой группы ещё не загружен. Обновите чат и попробуйте снова.'],
  ])('creates nothing for the name "%s" when having the key is %s', async (name, hasKey, error) => {
    const { server, session, roomBots, state } = await openRoom();
    session.canShareRoomKey.mockResolvedValue(hasKey);
    roomBots.editDraft(NEW_BOT, { name });
    await roomBots.submitNewRoomBot();
    // Neither case may reach the server: a bot created before the checks would be left over.
    expect([state().error, server.changes]).toEqual([error, []]);
  });

  // The last column counts key changes. After the 400 the key surely wasn't accepted and deleting
  // the bot is enough; in the other three cases the server may hold the key.
  it.each([
    ['is refused', new ServerRefusal('Ключ не подошёл', 400), 'Ключ не подошёл', 0],
    [
      'is too slow for a proxy',
      new ServerRefusal('Ошибка сервера (504)', 504, false),
      'Не удалось передать ключ E2EE боту',
      1,
    ],
    ['is answered without the bot', null, 'Не удалось передать ключ E2EE боту', 1],
    ['may have arrived', new Unreachable('Нет связи'), 'Нет связи', 1],
  ])('deletes the bot and keeps the form when the hand-over %s', async (_, failure, error, rotations) => {
    const { server, session, roomBots, state } = await openRoom();
    // With null the hand-over succeeds but returns no bot, which the client turns into a failure
    // of its own.
    if (failure) session.shareKeyWithBot.mockRejectedValue(failure);
    else session.shareKeyWithBot.mockResolvedValue(undefined);
    roomBots.editDraft(NEW_BOT, { name: 'Макс' });

    expect(await roomBots.submitNewRoomBot()).toBe(false);
    expect([state().error, noticeStore.getState()?.text]).toEqual([error, error]);
    // The draft has to survive, so that the person can try again without typing it anew.
    expect([server.bots, draftOf(state(), NEW_BOT).name]).toEqual([[], 'Макс']);
    expect(session.rotateAfterRemoval).toHaveBeenCalledTimes(rotations);
  });
});

describe('deleting a bot', () => {
  // The second row has another bot left, but it holds no key, so the deleted one is still the last
  // holder.
  it.each([
    ['the last one', [max], [max], true],
    ['the last one with the key', [max, makeBot('Соня', { hasRoomKey: false })], [max], true],
    ['one of two', [max, sonya], [max], false],
    ['both at once', [max, sonya], [max, sonya], true],
  ])('%s: the room gets a new key only when no bot keeps the old one', async (_, bots, deleted, rotates) => {
    const { session, roomBots, state } = await openRoom(...bots);
    await Promise.all(deleted.map(roomBots.deleteRoomBot));
    // Not an exact count: when both go at once, each sees the other as a holder at first, and
    // after the reload one or both may find that none is left.
    expect(session.rotateAfterRemoval.mock.calls.length > 0).toBe(rotates);
    expect(state().bots).toEqual(bots.filter((bot) => !deleted.includes(bot)));
  });

  it.each([
    ['changes the key at once when the deletion may have happened', 504, 1],
    ['keeps the key when the deletion is refused', 403, 0],
  ])('%s', async (_, status, times) => {
    const { server, session, roomBots } = await openRoom(max);
    server.instead.DELETE = () => new Response('', { status });
    expect(await roomBots.deleteRoomBot(max)).toBe(false);
    // After the 504 the first call settles as a rejection and a second one, without a deletion,
    // changes the key. Filtering for true leaves out the rejection.
    expect(session.rotateAfterRemoval.mock.settledResults.filter(({ value }) => value === true)).toHaveLength(times);
  });

  it('is no success while the key has not changed', async () => {
    const { session, roomBots, state } = await openRoom(max);
    // The deletion works but the key change is still owed, so the bot leaves the list and the
    // notice is an error nonetheless.
    session.rotateAfterRemoval.mockImplementation((_, removal) => removal().then(() => false));
    await roomBots.deleteRoomBot(max);
    expect([state().bots, noticeStore.getState()]).toEqual([[], { text: ROTATION_OWED_TEXT, tone: 'error' }]);
  });
});

describe('the list', () => {
  it('is not set back by a load that began before a change', async () => {
    const { server, roomBots, state } = await openRoom(max);
    const late = holdAnswer();
    // Holds just the load that starts next; the one that follows the pause is answered normally.
    server.instead.GET = late.answer;
    const load = roomBots.loadRoomBots();
    await roomBots.toggleRoomBotPause(max);
    // The old answer says that the bot is enabled. It must be dropped, because the pause has begun
    // a newer load.
    late.give({ bots: [max] });
    await load;
    expect(state().bots).toMatchObject([{ enabled: false }]);
  });

  it('shows that a new room key has left the bots without one', async () => {
    const { server, session, state } = await openRoom(max);
    server.bots = [{ ...max, hasRoomKey: false }];
    session.store.setState({ rooms: [makeRoom('group', { keyEpoch: 2 })] });
    // Nobody awaits the load that the new key epoch starts, so the test polls for its result.
    await expect.poll(() => state().bots).toEqual(server.bots);
  });

  it('stays when a load fails, until one succeeds', async () => {
    const { server, roomBots, state } = await openRoom(max);
    server.instead.GET = () => new Response('Bad Gateway', { status: 502 });
    await roomBots.loadRoomBots();
    expect(state()).toMatchObject({ bots: [max], loadError: 'Не удалось загрузить список AI-ботов' });

    // The null and the entry without an id are dropped. The third stays, with an empty name for
    // the number 7 and "normal" for the unknown initiative.
    server.instead.GET = () =>
      Response.json({ bots: [null, { name: 'без id' }, { id: 'x', name: 7, initiative: '?' }] });
    await roomBots.loadRoomBots();
    const bots = [{ id: 'x', name: '', initiative: 'normal', enabled: true, hasRoomKey: false }];
    expect(state()).toMatchObject({ bots, loadError: '', service: 'notConfigured', maxBotsForUser: 1 });
  });

  it('is bounded, whatever the server sends, and so is its error text', async () => {
    const { server, roomBots, state } = await openRoom(
      ...Array.from({ length: 5000 }, (_, index) => makeBot(`bot${index}`)),
    );
    expect(state().bots.length).toBeLessThanOrEqual(100);

    server.instead.GET = () => Response.json({ error: 'Ошибка '.repeat(30_000) }, { status: 400 });
    await roomBots.loadRoomBots();
    // The server sends 7 × 30,000 = 210,000 characters; at most 6 + 500 = 506 may be left.
    expect(state().loadError).toMatch(/^Ошибка.{1,500}$/);
  });

  it('names no bot once its session has ended', async () => {
    const { roomBots } = await openRoom(max);
    const pausing = roomBots.toggleRoomBotPause(max);
    // The request is still running here. Its answer arrives after the end, and the success notice
    // must be left out.
    roomBots.dispose();
    await pausing;
    expect(noticeStore.getState()).toBeNull();
  });
});

describe('a generated character card', () => {
  // In the second row the answer has no card, which counts as a failure. In the third the draft is
  // gone, so draftOf falls back to the saved bot, whose card is empty.
  it.each([
    ['replaces the typed one', { characterCard: 'Ведьмак' }, false, 'Ведьмак'],
    ['leaves the typed one when it is empty', {}, false, 'Своими словами'],
    ['is dropped when the editor was cancelled', { characterCard: 'Ведьмак' }, true, ''],
  ])('%s', async (_, reply, cancels, card) => {
    const { server, roomBots, state } = await openRoom(max);
    const late = holdAnswer();
    server.instead.POST = late.answer;
    roomBots.editDraft(max.id, { characterCard: 'Своими словами' });
    const generating = roomBots.generateCharacterCard(max.id);
    if (cancels) roomBots.discardDraft(max.id);
    late.give(reply);
    await generating;
    expect(draftOf(state(), max.id).characterCard).toBe(card);
  });
});

// The rows follow the order of the checks: the first bot fits three of them, and the missing key
// wins.
it.each([
  [{ hasRoomKey: false, enabled: false }, 'notConfigured', 'Нет E2EE-ключа'],
  [{ enabled: false }, 'notConfigured', 'Отключён на сервере'],
  [{ enabled: false }, 'pending', 'На паузе'],
  [{}, 'pending', 'Проверка...'],
  [{}, 'configured', 'Активен'],
] as const)('a bot with %o and the service %s is "%s"', (fields, service, text) => {
  expect(describeBotStatus(makeBot('Макс', fields), service).text).toBe(text);
});
