/*
 * Lets requests lose their answer, or get a 502 instead of one, and checks that another try
 * neither repeats what the server has done already nor fails over it. One server and the people
 * anna and boris serve the whole run, so groups and packs from earlier tests are still there
 * later, and names and counts have to allow for that. A test arms `line.fail` or `line.hold` for a
 * route, calls the client, and compares its state with what the server keeps. After 'no answer'
 * the server has done the work, after a 502 it has not.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { BOT_TOKEN, type FakeBotApi, startFakeBotApi } from '../../server/testing/fakeBotApi';
import { STICKER_FILES } from '../../server/testing/stickerFiles';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import { createRoomBotClient } from '../../src/bots/rooms/roomBotClient';
import { createSignedMedia } from '../../src/core/server/signedMedia';
import { createSession } from '../../src/core/session/assembly/createSession';
import { compact, wide } from '../../src/core/session/layoutPolicy';
import { ownProfileOf } from '../../src/profile/ownProfile';
import { administrationOf } from '../../src/settings/developer/administration';
import { createStickerClient } from '../../src/stickers/client/stickerClient';
import type { Failure } from '../testing/line/answers';
import { createDevice } from '../testing/session/device';
import { createViewer } from '../testing/session/partyViewer';
import { befriend, type Person, register } from '../testing/session/person';

// Vitest lifts this call above the imports, so whatever imports the key derivation below gets the
// replaced module. That is also why `quickKeys` is loaded inside the factory: a static import
// would not be ready yet.
vi.mock('../../protocol/crypto/derive', async (load) =>
  (await import('../testing/session/quickKeys')).quicken(await load()),
);

/**
 * For polls on work that goes on in the server after its request has ended; the default limit of
 * `expect.poll` is one second.
 */
const PATIENCE = { timeout: 20_000 };
const PASSWORD = 'correct horse';

let api: FakeBotApi;
let server: TestServer;
let anna: Person;
let boris: Person;
/**
 * Devices that a single test brings along. Whoever adds one here needs no clean-up of their own,
 * even where the test fails halfway.
 */
const lines: { close(): void }[] = [];

// The order matters: the server is given the URL of the bot API, and people can register only once
// the server runs.
beforeAll(async () => {
  api = await startFakeBotApi({ cats: { title: 'Коты', stickers: [{ bytes: STICKER_FILES.tgs }] } });
  server = await startTestServer({ botApiUrl: api.url, botToken: BOT_TOKEN, devCode: 'code' });
  [anna, boris] = await Promise.all([register(server, 'anna'), register(server, 'boris')]);
  await befriend(anna, boris);
});
// `splice(0)` empties the list while handing out its contents, so no device is closed a second
// time after the next test.
afterEach(() => {
  for (const line of lines.splice(0)) line.close();
});
// Runs even if `beforeAll` has failed halfway, hence the question marks. It goes in the reverse
// order of the start, so the people let go of the server before it closes.
afterAll(async () => {
  for (const person of [anna, boris]) person?.close();
  await server?.close();
  await api?.close();
});

/**
 * `whenIdle` runs its work at once here, so that no test has to wait for an idle moment.
 */
const stickersOf = ({ session }: Person) =>
  createStickerClient(session, {
    signedMedia: createSignedMedia(session.environment.server, session.environment.clock),
    events: new EventTarget(),
    whenIdle: (run) => run(),
  });

test('a group that was made without an answer is found by the next try, and its friends are invited', async () => {
  const create = () => anna.session.createRoom('Поход', 'text', [boris.id]);
  await create();
  // Strikes one request: the server makes the group, and only the answer is dropped. The call
  // after it gets through again.
  anna.line.fail('POST /api/rooms/create', 'no answer');
  await expect(create()).rejects.toThrow('Нет связи с сервером');
  const { room, notInvited } = await create();

  expect(notInvited).toEqual([]);
  const isHike = ({ displayName }: { displayName: string }) => displayName === 'Поход';
  // The one from before has the same name, and is another group.
  expect(anna.state.rooms.filter(isHike)).toHaveLength(2);
  // One group from the first call and one from the call without an answer. The third call adds
  // none, otherwise there would be three rows.
  expect(server.rows("SELECT 1 FROM rooms WHERE name = 'Поход'")).toHaveLength(2);
  await boris.until('the invitation', ({ rooms }) => rooms.some(({ id }) => id === room.id));
  // A text that goes from one to the other shows more than a matching id: the group that was found
  // again has a key that both can use.
  await Promise.all([anna, boris].map((person) => person.opens(room.id)));
  await anna.session.sendText(room.id, 'Берём палатку');
  await boris.sees('Берём палатку');

  // Once a call has succeeded, the lost one is settled. The same name and friends now mean a new
  // group, so the count goes from 2 to 3.
  await create();
  expect(anna.state.rooms.filter(isHike)).toHaveLength(3);
});

test('whoever was removed without an answer gets no new key, while one who is still there stays a member', async () => {
  const { room } = await anna.session.createRoom('Сюрприз', 'text', [boris.id]);
  const remove = () => anna.session.kickMember(room.id, boris.id);
  // Reads anna's state anew on each call. If the room were missing, this would give undefined and
  // match neither epoch below.
  const keyEpoch = () => anna.state.rooms.find(({ id }) => id === room.id)?.keyEpoch;
  // Here boris is still a member. A new key would have to shut him out, so the epoch has to stay
  // at 1.
  anna.line.fail('POST /api/rooms/*/kick', { status: 502 });
  await expect(remove()).rejects.toThrow();
  expect(keyEpoch()).toBe(1);
  // Now he is gone on the server and just the answer is missing. The call has to find that out and
  // still change the key, which takes the epoch from 1 to 2.
  anna.line.fail('POST /api/rooms/*/kick', 'no answer');
  expect(await remove()).toEqual({ keyRotated: true });
  expect(keyEpoch()).toBe(2);
});

test('a vote that is repeated because its answer was lost is not taken back', async () => {
  const { room } = await anna.session.createRoom('Ужин', 'text', [boris.id]);
  const option = { id: 'yes', text: 'Да', votes: [] };
  const poll = { id: 'p', question: 'Едем?', isAnonymous: true, isMultiple: false, totalVotes: 0, closed: false };
  await anna.session.sendText(room.id, '📊', { type: 'poll', pollData: { ...poll, options: [option] } });
  await anna.opens(room.id);
  await anna.sees('📊');
  // Needs the message to have arrived, so `sees` comes first.
  const place = { roomId: room.id, messageId: anna.message('📊').id };
  const vote = () => anna.session.votePoll('p', 'yes', place);
  const votes = () => anna.message('📊').pollData?.totalVotes;

  // The server also announces the new count by this event. It is held back so that anna still sees
  // 0 votes when she tries again; otherwise the event could tell her that the first vote had
  // counted.
  const event = anna.line.hold('poll:updated');
  anna.line.fail('POST /api/polls/vote', 'no answer');
  await expect(vote()).rejects.toThrow('Нет связи с сервером');
  expect(votes()).toBe(0);
  // The same option chosen twice could also mean taking the vote back. The server has 1 vote by
  // now, and it has to stay 1, not return to 0.
  await vote();
  event.release();
  expect(votes()).toBe(1);
});

test('a group that was made without an answer, and is in use since, is no other group of that name', async () => {
  const create = () => anna.session.createRoom('Семья', 'text', [boris.id]);
  anna.line.fail('POST /api/rooms/create', 'no answer');
  await expect(create()).rejects.toThrow('Нет связи с сервером');
  // Connecting anew brings the group into anna's list, although the call that made it has failed.
  await anna.reconnect();
  const { id } = await anna.findsRoom('Семья');
  await anna.opens(id);
  // This text is what sets the case apart from the first test: a group that somebody has written
  // in must not be handed out as the result of a later `create`.
  await anna.session.sendText(id, 'Только для своих');

  const { room } = await create();
  expect(room.id).not.toBe(id);
});

test('a sticker pack is made once, and what is gone already can be deleted', async () => {
  const stickers = stickersOf(anna);
  const countPacks = async () => (await stickers.fetchStickerPacks(true)).length;
  await stickers.createStickerPack('Коты');
  anna.line.fail('POST /api/stickers/packs', 'no answer');
  await expect(stickers.createStickerPack('Коты')).rejects.toThrow('Нет связи с сервером');
  // Gets the pack that the lost call has made. With the first one of the same name that makes 2,
  // not 3.
  const { id } = await stickers.createStickerPack('Коты');
  expect(await countPacks()).toBe(2);

  anna.line.fail('DELETE /api/stickers/packs/*', 'no answer');
  await expect(stickers.deleteStickerPack(id)).rejects.toThrow('Нет связи с сервером');
  // The pack is gone on the server since the lost call. Deleting it again has to succeed all the
  // same and take it out of the store, where one of the two stays.
  await stickers.deleteStickerPack(id);
  expect(stickers.store.getState().packs).toHaveLength(1);
});

test('a sticker is added once, and is not taken for another one that came after it', async () => {
  const stickers = stickersOf(anna);
  const { id } = await stickers.createStickerPack('Собаки');
  // The name is appended to the picture's bytes, so stickers of one name are equal byte for byte,
  // and those of different names are not.
  const add = (name: string) => stickers.uploadStickerToPack(id, new Blob([STICKER_FILES.png, name]), false);
  const fail = async (failure: Failure) => {
    anna.line.fail('POST /api/stickers/packs/*/stickers', failure);
    await expect(add('пёс')).rejects.toThrow();
  };
  const countStickers = async () =>
    (await stickers.fetchStickerPacks(true)).find((pack) => pack.id === id)?.stickers.length;
  // The server has not kept this one. The sticker added next must not pass for it, so the third
  // upload really has to happen, and the count is 2.
  await fail({ status: 502 });
  await add('щенок');
  await add('пёс');
  expect(await countStickers()).toBe(2);
  // This time the server has kept it, which makes 3. The repetition has to recognise it and not
  // make it 4.
  await fail('no answer');
  await add('пёс');
  // It was there before, and somebody may want it twice.
  expect(await countStickers()).toBe(3);
});

test("a picture stands in the profile's gallery once, though its answer was lost", async () => {
  const upload = (slot?: number) => ownProfileOf(anna.session).uploadGalleryMedia(new Blob([STICKER_FILES.png]), slot);
  const slots = () => anna.state.user?.profileMedia.map(Boolean);
  anna.line.fail('POST /api/users/*/gallery', { status: 502 });
  await expect(upload()).rejects.toThrow('Ошибка загрузки фото (502)');
  // Unlike after the 502, the upload itself resolves here, without a second call. Without a slot
  // the picture takes the first place, and slot 2 is the third; the empty place between them shows
  // that neither went in twice.
  for (const slot of [undefined, 2]) {
    anna.line.fail('POST /api/users/*/gallery', 'no answer');
    await upload(slot);
  }
  expect(slots()).toEqual([true, false, true]);
});

test('an import that runs already is not started again', async () => {
  // Uses boris, who has no packs yet, so the counts below start from zero. Anna has some from the
  // tests before.
  const stickers = stickersOf(boris);
  const start = () => stickers.startTelegramStickerImport({ packInput: 'cats', isPublic: false });
  const countPacks = async () => (await stickers.fetchStickerPacks(true)).length;
  boris.line.fail('POST /api/stickers/import/telegram', 'no answer');
  await expect(start()).rejects.toThrow('Нет связи с сервером');
  // The import goes on in the server without its answer, so the pack shows up after a while.
  await expect.poll(countPacks, PATIENCE).toBe(1);

  // Leads to the import that the lost call has started: its job ends as done, and there is still
  // one pack.
  const { id } = await start();
  await expect.poll(async () => (await stickers.pollTelegramImportJob(id)).status, PATIENCE).toBe('done');
  expect(await countPacks()).toBe(1);
  // Somebody may want it twice.
  await start();
  await expect.poll(countPacks, PATIENCE).toBe(2);
});

test('a watch party is opened once', async () => {
  const viewer = createViewer(anna);
  const create = () => {
    // The name is set before each try, because `createParty` takes it from the view and not as an
    // argument.
    viewer.setView({ newPartyName: 'Кино' });
    return viewer.createParty();
  };
  anna.line.fail('POST /api/watch-party/rooms', 'no answer');
  // Does not reject, unlike the calls in the tests above. The missing party is the sign that it
  // failed.
  await create();
  expect(viewer.state().party).toBeNull();
  await create();
  expect(viewer.state().party?.name).toBe('Кино');
  await expect.poll(() => viewer.status().rooms, PATIENCE).toHaveLength(1);
});

test('an account that is deleted already leaves the list', async () => {
  const clara = await register(server, 'clara');
  lines.push(clara);
  const administration = administrationOf(anna.session);
  await administration.activateDev('code');
  anna.line.fail('DELETE /api/dev/users/*', 'no answer');
  await expect(administration.deleteDevUser(clara.id)).rejects.toThrow('Нет связи с сервером');
  // The account went with the first call. That there is nothing left to delete must not count as a
  // failure, or the entry could never leave the list.
  await administration.deleteDevUser(clara.id);
});

test('a bot is added once', async () => {
  const { room } = await anna.session.createRoom('С ботом', 'text', []);
  const bots = createRoomBotClient(anna.session, room.id);
  const persona = { name: 'Кекс', traits: 'шутит', initiative: 'low', personaMode: 'companion' } as const;
  const create = () => bots.createAndBindRoomBot({ ...persona, characterSource: '', characterCard: '' });
  anna.line.fail('POST /api/rooms/*/bots', 'no answer');
  await expect(create()).rejects.toThrow('Нет связи с сервером');
  // `hasRoomKey` matters as much as the name: the bot that is found again must also have been
  // given the key of the room.
  expect(await create()).toMatchObject({ name: 'Кекс', hasRoomKey: true });
  expect((await bots.fetchRoomBots()).bots).toHaveLength(1);
});

/** Somebody at the sign-in screen, who registers whenever the function is called. */
async function newcomer(username: string, policy = compact) {
  const { environment, line } = await createDevice(server);
  const session = createSession(environment, policy);
  // The session is disposed before its line closes, so that it doesn't take the closing for a
  // break and try to connect again.
  lines.push({
    close() {
      session.dispose();
      line.close();
    },
  });
  // The name stays the same through all tries of one newcomer; a test varies the password or the
  // display name.
  const registerAs = (password = PASSWORD, displayName = 'Дарья') =>
    session.auth({ mode: 'register', username, password, displayName });
  return { session, line, registerAs };
}

test.each([compact, wide])('registering again leads into the own new account: $layout', async (policy) => {
  // Both runs share the server, where a username can be taken once, so each layout gets its own.
  const username = `dasha_${policy.layout}`;
  const { session, line, registerAs } = await newcomer(username, policy);
  line.fail('POST /api/auth/register', 'no answer');
  await expect(registerAs(PASSWORD, 'Даша')).rejects.toThrow();
  // The name alone proves nothing: with another password the account counts as somebody else's.
  await expect(registerAs('another password')).rejects.toThrow('Этот username уже занят');
  // The right password leads into the account from the lost try. The display name is that of the
  // latest try, 'Дарья' instead of 'Даша', in the client as well as in the server's table.
  await registerAs();
  expect(session.store.getState().user).toMatchObject({ username, displayName: 'Дарья' });
  expect(server.rows('SELECT displayName FROM users WHERE username = ?', username)).toEqual([{ displayName: 'Дарья' }]);
  // Its keys fit.
  await session.createRoom('Заметки', 'text', []);
});

test('whoever waits for an answer that got lost is not told to wait on, and gets in with another try', async () => {
  const { session, line, registerAs } = await newcomer('eva');
  const lost = line.hold('POST /api/auth/register');
  const onStatus = vi.fn();
  const request = { mode: 'register', username: 'eva', password: PASSWORD, displayName: 'Ева', onStatus } as const;
  // Not awaited, as it hangs until the second try. The `catch` turns the rejection into a plain
  // value, so it can't surface as an unhandled one meanwhile.
  const first = session.auth(request).catch((error) => error.name);
  // From here on the account exists, and just the answer is on its way.
  await expect.poll(() => server.rows("SELECT 1 FROM users WHERE username = 'eva'").length, PATIENCE).toBe(1);
  // By then it has asked whether the server still works on it.
  await new Promise((resolve) => setTimeout(resolve, 4000));
  expect(onStatus).toHaveBeenLastCalledWith('Подключение к серверу…');
  await registerAs();
  expect(session.store.getState().user).toMatchObject({ username: 'eva' });
  // The late answer comes after eva is in. It must neither sign her out nor replace her session,
  // and the first call ends as aborted.
  lost.release();
  expect(await first).toBe('AbortError');
  expect(session.store.getState().user).toMatchObject({ username: 'eva' });
});

test("nobody gets into somebody else's account that has the same name and password", async () => {
  const { session, line, registerAs } = await newcomer('boris');
  // Makes it possible, from the client's view, that the account was made by its own lost try. Here
  // it is boris's, from `beforeAll`, so the second try has to tell the two cases apart.
  line.fail('POST /api/auth/register', { status: 502 });
  await expect(registerAs()).rejects.toThrow();
  await expect(registerAs()).rejects.toThrow('Этот username уже занят');
  expect(session.store.getState().user).toBeNull();
  // The session that proved it is over.
  const countSessions = () => server.rows('SELECT 1 FROM sessions WHERE userId = ?', boris.id).length;
  // The one that is left is boris's own. Ending the other may take the server a moment, hence the
  // poll.
  await expect.poll(countSessions, PATIENCE).toBe(1);
});
