/*
 * Drives a whole session through changes of server address and checks which addresses get to see a
 * token and what becomes of drafts and unsent messages. Before each test a session with anna
 * signed in is started at OLD. Its requests and its event channel are replaced by recorders that
 * fill `authorised`, while `answers` decides what a request gets back. A test therefore prepares
 * its answers first, then changes the address, and at last compares state, storage and sent
 * messages.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createServerAccess } from '../../server/serverAccess';
import type { Environment } from '../environment';
import { compact } from '../layoutPolicy';
import type { Session } from '../session';
import { createQuietPlace } from '../testing/quietPlace';
import { anna, makeRoom } from '../testing/testRecords';
import { createSession } from './createSession';

const [OLD, NEW] = ['https://old.example', 'https://new.example'];

let place: Awaited<ReturnType<typeof createQuietPlace>>;
let environment: Environment;
let session: Session;
/** Addresses that were shown a token, by a request or by the event channel. */
let authorised: string[];
/**
 * By address without the query. The values are promises, so a test can hold a request open; an
 * address without an entry gets `{}` at once.
 */
let answers: Map<string, Promise<object>>;

const state = () => session.store.getState();
const addressInEffect = () => session.environment.server.getServerUrl();
const shownToNewServer = () => authorised.filter((address) => address.startsWith(NEW));

/** The returned function answers the request. */
function delay(address: string) {
  // A promise runs its executor immediately, so `answer` is already the real resolver when it is
  // returned.
  let answer = (_: object) => {};
  answers.set(address, new Promise((resolve) => (answer = resolve)));
  return answer;
}

beforeEach(async () => {
  place = await createQuietPlace(anna);
  authorised = [];
  answers = new Map();
  const server = createServerAccess({
    storage: place.storage,
    homeUrl: OLD,
    fetch: async (target, init) => {
      // `Headers` accepts every form of `init.headers` and ignores the case of names, so no
      // spelling of the header slips past the record.
      if (new Headers(init?.headers).has('Authorization')) authorised.push(String(target));
      const [address = ''] = String(target).split('?');
      return Response.json((await answers.get(address)) ?? {});
    },
  });
  const connect = (address: string) => {
    // Opening the channel counts as showing the token, though no header is visible here.
    authorised.push(address);
    return place.channel;
  };
  environment = { ...place.environment, server, connect };
  session = createSession(environment, compact);
  await session.start();
});
afterEach(() => session.dispose());

it.each([
  ['this page', 'token'],
  ['another page', 'a newer token'],
])('another origin ends the session of %s at the old server, and keeps the drafts', async (_, token) => {
  session.drafts.setDraft('group', 'Не забыть палатку', null);
  // Replaces the token under the running session. `signOut` logs out for the user it shows, and
  // once more if a token is still there afterwards; neither may travel to NEW.
  session.environment.server.setAuthToken(token);
  expect(await session.changeServer('new.example')).toBe('signedOut');
  // A probe after the change: it goes to NEW and would add that address to `authorised` if a token
  // were left.
  await session.environment.server.apiFetch('/api/rooms');

  expect([addressInEffect(), shownToNewServer()]).toEqual([NEW, []]);
  expect(authorised).toContain(`${OLD}/api/auth/logout`);
  // Only a draft was left and nothing unsent, so the notice lacks its second sentence.
  expect(state()).toMatchObject({ user: null, authNotice: 'Адрес сервера обновлён. Войдите заново.' });
  expect(
    place.storage
      .names()
      .map((name) => place.storage.getItem(name))
      .join(),
  ).toContain('Не забыть палатку');
});

it('what was written for one server waits for it, though another one gives the same ids', async () => {
  const goTo = async (address: string) => {
    await session.changeServer(address);
    const { authNotice } = state();
    await session.auth({ mode: 'login', username: 'anna', password: 'пароль', displayName: '' });
    place.connect();
    await session.refresh();
    return authNotice;
  };
  // Both servers know the same user id and the same room id. Only keeping records apart by server
  // can stop the texts from mixing.
  for (const address of [OLD, NEW]) {
    answers.set(`${address}/api/auth/login`, Promise.resolve({ user: anna, token: `token of ${address}` }));
    answers.set(`${address}/api/rooms`, Promise.resolve({ rooms: [{ ...makeRoom('group'), code: 'a secret' }] }));
  }
  const texts = () => Object.values(session.drafts.store.getState()).map(({ text }) => text);
  await session.refresh();
  session.drafts.setDraft('group', 'Не забыть палатку', null);
  // `place.connect()` has not been called yet, so this message stays unsent.
  await session.sendText('group', 'Ау');
  const window = place.openPage();
  // The second window gets a channel of its own that is never connected here, so its message has
  // to wait in storage too.
  const { channel } = await createQuietPlace(anna);
  const other = createSession({ ...environment, ...window, connect: () => channel }, compact);
  await other.start();
  await other.refresh();

  expect(await goTo(NEW)).toContain('Неотправленные сообщения ждут возвращения на прежний адрес.');
  await session.sendText('group', 'Привет');
  // Another window, which still stands at the old server, is closed only now.
  await other.sendText('group', 'Ты где?');
  other.dispose();
  window.close();
  await place.settle();
  // At NEW the draft of the same room is not shown, and only 'Привет' has gone out.
  expect([texts(), place.sentMessages().length]).toEqual([[], 1]);

  await goTo(OLD);
  // 'Привет' went out at NEW; 'Ау' and 'Ты где?' follow after the return, the latter written while
  // the first window stood elsewhere.
  await expect.poll(() => place.sentMessages().length).toBe(3);
  expect(texts()).toEqual(['Не забыть палатку']);
});

it.each([
  ['an earlier version left', ''],
  ['was put under the name of the server in effect', 'qel_of_new.example/'],
])('what %s comes back as a draft, and goes out only when it is sent', async (_, folder) => {
  session.logout();
  const { storage } = place;
  for (const name of storage.names()) storage.removeItem(name);
  storage.setItem('qel_server_url', NEW);
  storage.setItem(`${folder}qel_drafts_${anna.id}`, JSON.stringify({ group: 'Не забыть палатку', other: 'И котелок' }));
  const unsent = { roomId: 'group', text: 'Ау', writtenAt: 1, after: 0 };
  storage.setItem(`${folder}qel_unsent_${anna.id}`, JSON.stringify([unsent]));

  answers.set(`${OLD}/api/auth/login`, Promise.resolve({ user: anna, token: 'token' }));
  answers.set(`${OLD}/api/rooms`, Promise.resolve({ rooms: [{ ...makeRoom('group'), code: 'a secret' }] }));
  await session.changeServer(OLD);
  await session.auth({ mode: 'login', username: 'anna', password: 'пароль', displayName: '' });
  place.connect();
  await session.refresh();
  await place.settle();
  const drafts = session.drafts.store.getState();
  // The unsent 'Ау' goes before the draft of its room on a line of its own; room `other` had
  // nothing unsent and keeps its text as it was.
  expect([drafts.group?.text, drafts.other?.text]).toEqual(['Ау\nНе забыть палатку', 'И котелок']);
  expect(place.sentMessages()).toEqual([]);
});

it.each([
  [OLD, `${OLD}/`, 'unchanged'],
  [OLD, '', 'unchanged'],
  [`${OLD}/messenger`, OLD, 'reconnecting'],
])('going from %s to %j keeps the session', async (stored, text, outcome) => {
  // Stores the address directly, without the session's sign-out. In the last case only the path
  // differs, so the origin is the same and the channel is merely reopened.
  session.environment.server.setServerUrl(stored);
  expect(await session.changeServer(text)).toBe(outcome);
  expect([state().user?.id, addressInEffect()]).toEqual([anna.id, OLD]);
});

it('the token of a sign-in that is still running stays with its server', async () => {
  session.logout();
  const answerLogin = delay(`${OLD}/api/auth/login`);
  const signIn = session.auth({ mode: 'login', username: 'anna', password: 'пароль', displayName: '' });
  // Attached before the change aborts the sign-in, otherwise the rejection would have no handler
  // when it comes.
  const isCancelled = expect(signIn).rejects.toThrow('Операция отменена');
  const change = session.changeServer(NEW);
  // Lets the change get as far as aborting the sign-in, so that the token really arrives too late.
  await place.settle();
  answerLogin({ user: anna, token: 'late token' });
  await Promise.all([isCancelled, change]);
  expect([addressInEffect(), state().user, shownToNewServer()]).toEqual([NEW, null, []]);
});

it('the newest choice holds when an older one is still being checked', async () => {
  const answerOlder = delay('https://first.example/api/health');
  const older = session.changeServer('first.example');
  await session.changeServer(NEW);
  // The older check ends only now. It is no longer the latest, so it has to return before it
  // stores its address.
  answerOlder({});
  await older;
  expect(addressInEffect()).toBe(NEW);
});
