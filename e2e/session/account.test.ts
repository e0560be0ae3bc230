/*
 * Puts real sessions through signing in, a change of the password and signing out, against a
 * server that starts anew for each test. An interceptor between a person and the server stages the
 * trouble: undefined lets a request pass, a Response answers in place of the server, 'no
 * connection' keeps the request from the server, and 'no answer' delivers it but loses the reply.
 * Pages opened from one person share that person's browser storage and interceptor, while a
 * sign-in arrives as a new device. Whoever is added to the list of people is closed after the
 * test, before the server is.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { deriveAuthPassword, deriveLegacyAuthPassword } from '../../protocol/crypto/derive';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import type { KeyVault } from '../../src/core/crypto/vault';
import { createSession } from '../../src/core/session/assembly/createSession';
import type { EventChannel } from '../../src/core/session/environment';
import { compact, wide } from '../../src/core/session/layoutPolicy';
import { createManualClock } from '../../src/core/session/testing/manualClock';
import { createDevice } from '../testing/session/device';
import {
  createInterceptor,
  type InterceptedPerson,
  type Request,
  registerIntercepted,
} from '../testing/session/interceptor';
import { Person } from '../testing/session/person';

// Vitest moves this call above the imports, so the quickened derivation reaches the sessions as
// well as the hash computed in this file, and the two agree. For the same reason the helper is
// imported inside the factory: the static imports haven't run yet at that point.
vi.mock('../../protocol/crypto/derive', async (load) =>
  (await import('../testing/session/quickKeys')).quicken(await load()),
);

const OLD = 'correct horse';
const NEW = 'battery staple';
const credentials = { username: 'anna', password: OLD, displayName: '' };

let server: TestServer;
let people: Person[];

beforeEach(async () => {
  people = [];
  const authHash = await deriveAuthPassword(OLD);
  // This account is stored with a name and a hash only. It has no key pair, which the test about
  // an account without keys relies on.
  server = await startTestServer({ accounts: [{ username: 'keyless', authHash }] });
});
afterEach(async () => {
  // People leave first, so that no session is still talking to the server while it closes.
  for (const person of people) person.close();
  await server.close();
});

async function register(): Promise<InterceptedPerson> {
  const anna = await registerIntercepted(server, 'anna');
  people.push(anna);
  return anna;
}

/** Anna on a new device. */
async function signIn(password: string): Promise<Person> {
  const person = await Person.arrive(server, 'login', 'anna', { password });
  people.push(person);
  return person;
}

/** Another page of Anna's browser. */
async function openPage(anna: Person, changes?: Parameters<Person['openPage']>[0]): Promise<Person> {
  const page = await anna.openPage(changes);
  people.push(page);
  return page;
}

/** A group with this text in it. */
async function write(person: Person, text: string): Promise<string> {
  const { room } = await person.session.createRoom(text, 'text', []);
  await person.session.sendText(room.id, text);
  return room.id;
}

async function expectReadable(person: Person, ...texts: string[]) {
  for (const text of texts) {
    await person.opens((await person.findsRoom(text)).id);
    await person.sees(text);
  }
}

/** Only our own server promises that a person's record carries their keys. */
function hideOwnKeys({ state }: Person, { method, path }: Request): Response | undefined {
  // Answers only the request for the person's own record and lets the rest through. The id is read
  // at each request, so after a sign-out the path matches nothing.
  if (method !== 'GET' || path !== `/api/users/${state.user?.id}`) return undefined;
  // The public key stays in the answer, and only what belongs to the private half is blanked. That
  // is the record a session gets from a server that keeps silent about own keys.
  return Response.json({ user: { ...state.user, encryptedPrivateKey: '', kdfSalt: '', kdfVersion: 0 } });
}

/**
 * Borrows the match from the function above: its answer is truthy and is swapped for the 403,
 * while its undefined comes through as it is and lets the request pass.
 */
function refuseOwnRecord(person: Person, request: Request): Response | undefined {
  return hideOwnKeys(person, request) && Response.json({ error: 'Нельзя' }, { status: 403 });
}

const isPasswordChange = ({ path }: Request) => path.endsWith('/change-password');
/**
 * Looks through the values of the browser's storage and returns the names of the entries that hold
 * the text. Tests can thus tell whether a draft survived without knowing where drafts are kept.
 */
const placesOf = (text: string, { device }: Person) => {
  const { storage } = device.environment;
  return storage.names().filter((name) => storage.getItem(name)?.includes(text));
};

describe('signing in', () => {
  test('lasts beyond the page, without asking the server first', async () => {
    const anna = await register();
    await write(anna, 'привет');
    // From here on the page can start only from what the browser has stored. Disposing of the
    // session closes the page without signing out, so the stored sign-in remains.
    anna.transport.intercept = () => 'no connection';
    anna.session.dispose();
    const page = await openPage(anna);
    expect(page.id).toBe(anna.id);
    anna.transport.intercept = () => undefined;
    page.session.refresh();
    await expectReadable(page, 'привет');
    // Neither the registration nor the second page has signed in with the password.
    expect(anna.transport.sentTo('/login')).toEqual([]);
  });

  test.each([
    { policy: compact, sent: 'Anna' },
    { policy: wide, sent: ' @Anna ' },
  ])('takes a name with blanks and signs around it: $policy.layout', async ({ policy, sent }) => {
    // The compact layout sends the bare name and the wide one sends it as typed, and the server
    // finds the same account both times. The legacy hash is made from 'anna' in either case,
    // without the blanks, the sign and the capital letter.
    const { id } = await register();
    const transport = createInterceptor();
    const person = await Person.arrive(server, 'login', ' @Anna ', { policy, transport });
    people.push(person);
    expect(person.id).toBe(id);
    expect(transport.sentTo('/login')[0]).toMatchObject({
      username: sent,
      legacyAuthHash: await deriveLegacyAuthPassword('anna', OLD),
    });
  });

  test.each([
    ['compact, wrong password', compact, undefined, 'Неверный логин или пароль'],
    ['wide, wrong password', wide, undefined, 'Неверный логин или пароль'],
    [
      'compact, no server',
      compact,
      'no connection',
      'Нет связи с сервером. Проверьте адрес сервера и подключение к интернету.',
    ],
    ['wide, no server', wide, 'no connection', 'Ошибка соединения с сервером'],
  ] as const)('says what is wrong: %s', async (_, policy, trouble, text) => {
    const transport = createInterceptor();
    // Nobody has registered anna on this server, so with undefined the request gets there and is
    // refused like a wrong password. With 'no connection' it doesn't get that far.
    transport.intercept = () => trouble;
    const { environment, line } = await createDevice(server, { transport });
    const session = createSession(environment, policy);
    await expect(session.auth({ ...credentials, mode: 'login' })).rejects.toThrow(text);
    const { storage, vault } = environment;
    // A failed attempt leaves nothing behind: no user in the state, no entry in the storage and no
    // hint that the vault holds a key.
    expect([session.store.getState().user, storage.names(), vault.hasVaultKeyHint()]).toEqual([null, [], false]);
    line.close();
  });

  test('stores only what the newest attempt brought', async () => {
    const anna = await register();
    const countSessions = () => server.rows('SELECT 1 FROM sessions WHERE userId = ?', anna.id).length;
    const transport = createInterceptor();
    const { environment, line } = await createDevice(server, { transport });
    const session = createSession(environment, compact);
    // Does nothing until the login request is held below, and then becomes the function that
    // releases it.
    let letGo = () => {};
    transport.intercept = async ({ path }) => {
      // Holds only the login, so the registration of boris can overtake it.
      if (path.endsWith('/login')) await new Promise<void>((resolve) => (letGo = resolve));
      return undefined;
    };
    // The rejection is turned into its name at once. It comes while the test is waiting for other
    // things, and would count as unhandled without a handler.
    const first = session.auth({ ...credentials, mode: 'login' }).catch((error) => error.name);
    // The first attempt has to be under way before the second starts, or there would be no late
    // answer to ignore.
    await expect.poll(() => transport.sentTo('/login')).toHaveLength(1);
    await session.auth({ ...credentials, username: 'boris', mode: 'register' });
    // This is the token of boris. The late answer to anna's login must not replace it.
    const token = environment.storage.getItem('qel_auth_token');
    letGo();

    expect(await first).toBe('AbortError');
    expect(session.store.getState().user?.username).toBe('boris');
    expect(environment.storage.getItem('qel_auth_token')).toBe(token);
    // Nobody will ever use the session that the first attempt opened.
    await expect.poll(countSessions).toBe(1);
    session.dispose();
    line.close();
  });

  test('gives an account without keys new ones', async () => {
    const person = await Person.arrive(server, 'login', 'keyless');
    people.push(person);
    const { publicKeyJwk, encryptedPrivateKey } = person.state.user ?? {};
    // The new public key has to be the same on the server and in the session, since others encrypt
    // for the one that the server hands out.
    expect(server.rows('SELECT publicKeyJwk FROM users WHERE id = ?', person.id)).toEqual([{ publicKeyJwk }]);
    expect([publicKeyJwk, encryptedPrivateKey]).toEqual([
      expect.stringContaining('P-256'),
      expect.stringMatching(/^e2ee/),
    ]);
  });
});

describe('a new password', () => {
  test.each([
    ['tells a record without them', hideOwnKeys],
    ['refuses to tell the record', refuseOwnRecord],
  ])('keeps the key pair when the server does not tell the own keys: it %s', async (_, hide) => {
    const anna = await register();
    anna.transport.intercept = (request) => hide(anna, request);
    // Remembered before the change. A new device that signs in with the new password must get this
    // very key, which shows that the pair was kept and not replaced by a new one.
    const publicKeyJwk = anna.state.user?.publicKeyJwk;
    // A wrong old password has to be noticed even though the server's record can't help to check
    // it.
    await expect(anna.session.changePassword('не тот', NEW)).rejects.toThrow('Текущий пароль указан неверно');
    await anna.session.changePassword(OLD, NEW);
    expect((await signIn(NEW)).state.user?.publicKeyJwk).toBe(publicKeyJwk);
  });

  test('is refused while only the public half of the key pair is known', async () => {
    const anna = await register();
    anna.transport.intercept = (request) => hideOwnKeys(anna, request);
    anna.session.dispose();
    // The stored record is changed between two pages, and the next page starts from it. As the
    // server hides the private half too, the page learns it from neither side.
    const halfKnown = { ...anna.state.user, encryptedPrivateKey: '' };
    anna.device.environment.storage.setItem('qel_user', JSON.stringify(halfKnown));
    const page = await openPage(anna);
    await expect(page.session.changePassword(OLD, NEW)).rejects.toThrow('нет ключа шифрования');
    expect(anna.transport.sentTo('/change-password')).toEqual([]);
  });

  test('is asked for when its answer was lost and the server does not tell which key counts', async () => {
    const anna = await register();
    anna.session.drafts.setDraft('room', 'Не забыть палатку', null);
    // The server does change the password, but the page sees no reply, and the record it may ask
    // for afterwards doesn't say which key is valid. Only the person can settle that, by signing
    // in.
    anna.transport.intercept = (request) => (isPasswordChange(request) ? 'no answer' : hideOwnKeys(anna, request));
    await expect(anna.session.changePassword(OLD, NEW)).rejects.toThrow();
    await anna.until('the question', ({ authNotice }) => authNotice?.includes('с новым паролем'));
    // This end of the session was not the person's wish, so the draft stays in the storage, unlike
    // after a sign-out.
    expect(placesOf('Не забыть палатку', anna)).toHaveLength(1);
  });

  test.each([403, 500])('that the server refused with %i leaves no doubt, now or at the next start', async (status) => {
    const anna = await register();
    const refusal = { error: 'Не вышло' };
    // Here the answer does arrive, though it is a refusal. So the page knows that the old password
    // still counts, even while the record of the own keys is hidden.
    anna.transport.intercept = (request) =>
      isPasswordChange(request) ? Response.json(refusal, { status }) : hideOwnKeys(anna, request);
    await expect(anna.session.changePassword(OLD, NEW)).rejects.toThrow(refusal.error);
    // The new key was set aside for the change. If it were still pending, the next start would
    // have to find out again which of the two is right.
    expect(await anna.device.environment.vault.hasPendingKey()).toBe(false);
    // Waits for whatever still looks for the right key.
    await write(anna, 'привет');
    expect(anna.state.user?.id).toBe(anna.id);
  });

  test('loses no room when this browser cannot read its vault', async () => {
    const anna = await register();
    const roomId = await write(anna, 'цело');
    anna.session.dispose();
    const { vault } = anna.device.environment;
    // Only the reading of the master key is replaced, and the rest of the vault works as before.
    // An unreadable vault differs from an empty one, which ends the session in a later test.
    const page = await openPage(anna, {
      vault: { ...vault, loadMasterKeyFromVault: async () => ({ state: 'unreadable' }) },
    });
    await page.session.changePassword(OLD, NEW);
    await page.session.sendText(roomId, 'и дальше');
    // A new device has nothing but the password and the server. If it reads both texts, the secret
    // of the room was carried over to the new key.
    const device = await signIn(NEW);
    await device.opens(roomId);
    await device.sees('цело', 'и дальше');
  });

  test.each([
    ['the old one is wrong', 'не тот', NEW, 'Текущий пароль указан неверно'],
    ['nothing changes', OLD, OLD, 'Новый пароль совпадает с текущим'],
    ['the old one is missing', '', NEW, 'Введите текущий пароль'],
  ])('is refused before anything is sent when %s', async (_, old, next, text) => {
    const anna = await register();
    await expect(anna.session.changePassword(old, next)).rejects.toThrow(text);
    // Even the wrong old password is found out without a request to change it.
    expect(anna.transport.sentTo('/change-password')).toEqual([]);
  });

  test('ends with the sign-out', async () => {
    const anna = await register();
    // Not awaited, so that the sign-out comes while the change is still running.
    const changing = anna.session.changePassword(OLD, NEW);
    anna.session.logout();
    await expect(changing).rejects.toThrow('Операция отменена');
  });

  test('is not sent while the rooms cannot be loaded, and again when a room got a new key meanwhile', async () => {
    const anna = await register();
    const roomId = await write(anna, 'раньше');
    // Only the list of rooms is out of reach. The change needs it, so the request to change the
    // password must not go out at all.
    anna.transport.intercept = ({ path }) => (path === '/api/rooms' ? 'no connection' : undefined);
    await expect(anna.session.changePassword(OLD, NEW)).rejects.toThrow('Нет связи с сервером');
    expect(anna.transport.sentTo('/change-password')).toEqual([]);

    const otherDevice = await signIn(OLD);
    anna.transport.intercept = async (request) => {
      if (!isPasswordChange(request)) return undefined;
      // Switches itself off before the key changes. Otherwise the second attempt would be caught
      // too, change the key once more and be outdated again.
      anna.transport.intercept = () => undefined;
      // The removal handed over does nothing, so the room gets a new key while its members stay
      // the same.
      await otherDevice.session.rotateAfterRemoval(roomId, async () => undefined);
      return undefined;
    };
    await anna.session.changePassword(OLD, NEW);
    // The first request was overtaken by the new key of the room, and the second one was made
    // after it.
    expect(anna.transport.sentTo('/change-password')).toHaveLength(2);
    await anna.session.sendText(roomId, 'после');
    const device = await signIn(NEW);
    await device.opens(roomId);
    await device.sees('раньше', 'после');
  });

  test('counts when only its answer was lost', async () => {
    const anna = await register();
    await write(anna, 'привет');
    anna.transport.intercept = (request) => (isPasswordChange(request) ? 'no answer' : undefined);
    // Resolves although the reply was lost: other requests still pass, so the page can find out
    // how the change ended. In the next test they fail as well.
    await anna.session.changePassword(OLD, NEW);
    anna.session.dispose();
    await expectReadable(await openPage(anna), 'привет');
  });

  test.each(['the page stays open', 'the page is closed'])(
    'is found out later when the server was gone, and %s',
    async (how) => {
      const anna = await register();
      await write(anna, 'привет');
      anna.session.dispose();
      const clock = createManualClock();
      let page = await openPage(anna, { clock });
      await page.isReady();
      let isGone = false;
      // The first requests pass. The change of the password sets the flag and loses its answer,
      // and from the next request on nothing gets through. So the server has the new password, and
      // the page can't ask about it.
      anna.transport.intercept = (request) => {
        if (isGone) return 'no connection';
        isGone = isPasswordChange(request);
        return isGone ? 'no answer' : undefined;
      };
      await expect(page.session.changePassword(OLD, NEW)).rejects.toThrow('Сервер не ответил');
      anna.transport.intercept = () => undefined;
      // Its secret is stored under a key that is dead by now.
      const early = await write(page, 'не дожидаясь');
      const copy = () => server.rows('SELECT encryptedCode FROM members WHERE roomId = ?', early);
      // This copy of the room's secret is sealed with the old key, which the new password doesn't
      // open. It has to be replaced once the page knows better.
      const deadCopy = copy();

      if (how === 'the page is closed') {
        page.session.dispose();
        // The new page goes on with the same manual clock, so the loop below drives its waiting
        // too.
        page = await openPage(anna, { clock });
      }
      // The server holds the salt of the new password by now. The page has found out the truth
      // when its own user shows the same one.
      const [account] = server.rows<{ kdfSalt: string }>('SELECT kdfSalt FROM users WHERE id = ?', anna.id);
      await expect
        .poll(() => {
          // Each look moves the clock on by three seconds, so the page's next question falls due
          // without real waiting.
          clock.pass(3000);
          return page.state.user?.kdfSalt;
        })
        .toBe(account?.kdfSalt);
      await expectReadable(page, 'привет');
      // All that was stored since opens with the new password.
      await expect.poll(copy).not.toEqual(deadCopy);
      await write(page, 'и здесь');
      // The three texts were stored before the change, during the doubt and after it, and a new
      // device with the new password must open them all.
      await expectReadable(await signIn(NEW), 'привет', 'не дожидаясь', 'и здесь');
    },
  );
});

describe('signing out', () => {
  test('stops what runs, then clears the device and tells the server', async () => {
    const anna = await register();
    anna.session.dispose();
    const { storage, vault, shell } = anna.device.environment;
    const happened: string[] = [];
    // The shell's own clean-up is replaced by a note in the list, so its place among the other
    // steps can be checked.
    const page = await openPage(anna, {
      shell: { ...shell, clearSession: () => void happened.push('shell cleared') },
    });
    page.session.registerAbility({ onEnd: () => void happened.push('stopped') });
    page.session.drafts.setDraft('room', 'Не забыть палатку', null);
    // Subscribed after the draft is set, or setting it would already count as erasing.
    page.session.drafts.store.subscribe(() => happened.push('drafts erased'));
    // An entry that carries the person's id has to go at the sign-out, while the theme belongs to
    // the device and stays.
    storage.setItem(`qel_recent_emojis_${anna.id}`, '[]');
    storage.setItem('qel_theme', 'glass');
    page.session.logout();

    // A set keeps the order in which things first happened and drops repetitions, so it doesn't
    // matter how often the drafts report a change.
    expect([...new Set(happened)]).toEqual(['stopped', 'shell cleared', 'drafts erased']);
    expect(storage.names()).toEqual(['qel_theme']);
    expect(page.state.user).toBeNull();
    expect(await vault.loadMasterKeyFromVault()).toEqual({ state: 'empty' });
    // The server is told in the background, after the device has been cleared, hence the wait.
    await expect.poll(() => server.rows('SELECT 1 FROM sessions WHERE userId = ?', anna.id)).toEqual([]);
  });

  test.each([
    ['', (page: Person) => page.session.logout()],
    [', as closing the page does', (page: Person) => page.session.dispose()],
  ])('ends the search for an answer that was lost%s', async (_, end) => {
    const anna = await register();
    anna.session.dispose();
    const clock = createManualClock();
    const page = await openPage(anna, { clock });
    // The page ends while its change is on the way, and only then is the answer lost. Later
    // requests fail, but the transport still records them, so a search that goes on would show up
    // in the count.
    anna.transport.intercept = (request) => {
      if (!isPasswordChange(request)) return undefined;
      end(page);
      anna.transport.intercept = () => 'no connection';
      return 'no answer';
    };
    await expect(page.session.changePassword(OLD, NEW)).rejects.toThrow();
    // Something else that the page had asked for may still bring about a request.
    const countQuestions = () => anna.transport.sentTo(`/users/${anna.id}`).length;
    const before = countQuestions();
    // Five rounds of 15 seconds make 75 on the manual clock. The empty timeout after each lets
    // waiting promises run, so a question that fell due would have been sent by the end.
    for (let waited = 0; waited < 5; waited += 1) {
      clock.pass(15_000);
      await new Promise((resolve) => setTimeout(resolve));
    }
    expect(countQuestions()).toBe(before);
  });

  test('happens by itself when the key is gone from the browser, and keeps the drafts', async () => {
    const anna = await register();
    anna.session.drafts.setDraft('room', 'Не забыть палатку', null);
    anna.session.dispose();
    const { vault } = anna.device.environment;
    // An empty vault means that the key is gone for good, so the page can't go on without the
    // password. It signs out by itself, but nobody asked it to erase the drafts.
    const page = await openPage(anna, {
      vault: { ...vault, loadMasterKeyFromVault: async () => ({ state: 'empty' }) },
    });
    expect(page.state).toMatchObject({
      user: null,
      authNotice: 'На этом устройстве нет ключа шифрования. Войдите с паролем ещё раз.',
    });
    expect(placesOf('Не забыть палатку', anna)).toHaveLength(1);
  });
});

describe('two pages of one browser', () => {
  /** The second page hears of keys that the first one stores. */
  async function openTwoPages() {
    const first = await register();
    const { vault, connect } = first.device.environment;
    // The test decides when the second page learns of a new key. This does nothing until that page
    // has registered its listener.
    let hear = () => {};
    let channel: EventChannel | undefined;
    const onKeyReplaced: KeyVault['onKeyReplaced'] = (listener) => {
      hear = listener;
      return () => undefined;
    };
    const second = await openPage(first, {
      vault: { ...vault, onKeyReplaced },
      connect: (url) => {
        // Keeps hold of the channel, so that a test can cut off the second page alone.
        channel = connect(url);
        return channel;
      },
    });
    await second.isReady();
    // Both functions look up the listener and the channel when they are called, so they reach
    // whatever the second page has set by then.
    return { first, second, hear: () => hear(), sleep: () => channel?.disconnect() };
  }

  test.each([true, false])('both go on after a change of the password (server tells own keys: %s)', async (tells) => {
    const { first, second, hear } = await openTwoPages();
    if (!tells) first.transport.intercept = (request) => hideOwnKeys(first, request);
    await write(second, 'давно');
    await first.session.changePassword(OLD, NEW);

    // With its old key the second page reads on, but stores nothing that the new one couldn't open.
    const countQuestions = () => first.transport.sentTo(`/users/${first.id}`).length;
    // Both pages use one transport, so the count covers them both. Once it has grown after the
    // refresh, the second page has asked for its own record again, with the new password already
    // valid on the server.
    const before = countQuestions();
    second.session.refresh();
    await expect.poll(countQuestions).toBeGreaterThan(before);
    await expectReadable(second, 'давно');
    await expectReadable(await signIn(NEW), 'давно');

    hear();
    // After the news the second page holds the same user as the first, keys included, and may
    // store things again.
    await expect.poll(() => second.state.user).toEqual(first.state.user);
    await write(second, 'да');
    await expectReadable(await signIn(NEW), 'да');
  });

  test('signing out in one of them ends the other, though no server tells it', async () => {
    const first = await register();
    // Opened without the helper above, so this page isn't in the list of people and has to be
    // closed at the end of the test.
    const second = await first.openPage(first.device.openPage());
    await second.isReady();
    second.session.drafts.setDraft('room', 'Не забыть палатку', null);
    // Without a connection the news can't come from the server, only from one page to the other.
    // The test waits until the second page has noticed the break.
    first.line.cut();
    await second.until('the break', ({ connected }) => !connected);
    first.session.logout();
    await second.until('the end of the session', ({ user }) => !user);
    expect(placesOf('Не забыть палатку', first)).toEqual([]);
    second.session.dispose();
  });

  test('both belong to whoever signed in last, and the older page erases nothing of theirs', async () => {
    const { first, second, hear, sleep } = await openTwoPages();
    // Otherwise it would be signed out with the first one.
    sleep();
    first.session.logout();
    // The first page now belongs to boris, in the same browser and the same storage, while the
    // second one still shows anna.
    await first.session.auth({ ...credentials, username: 'boris', mode: 'register' });
    hear();
    await second.until('the newer session', ({ user }) => user?.username === 'boris');
    // The second page has left anna's session by now. The stored user must still be boris, or its
    // clean-up has hit the newer sign-in.
    const stored = JSON.parse(first.device.environment.storage.getItem('qel_user') ?? '');
    expect(stored).toMatchObject({ username: 'boris' });
    await Promise.all([first, second].map((page) => page.isReady()));
    await write(first, 'привет');
    await expectReadable(second, 'привет');
  });
});
