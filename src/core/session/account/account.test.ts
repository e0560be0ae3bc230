import { beforeEach, describe, expect, it, vi } from 'vitest';
import { deriveLegacyAuthPassword, deriveMasterKey } from '../../../../protocol/crypto/derive';
import { generateUserEcdhKeyPair } from '../../../../protocol/crypto/keyPair';
import { generateGroupRoomSecret } from '../../../../protocol/crypto/secrets';
import { encryptString } from '../../../../protocol/crypto/texts';
import type { OwnUser } from '../../../../protocol/records';
import { createMemoryVault } from '../../crypto/testing/memoryVault';
import type { KeyVault } from '../../crypto/vault';
import { createMemoryStorage } from '../../native/testing/memoryStorage';
import { compact, wide } from '../layoutPolicy';
import { createAccountServer } from '../testing/accountServer';
import { type AccountServer, type Device, openDevice } from '../testing/device';

// Stretching a password for real takes most of a second each time, and has tests of its own.
vi.mock('../../../../protocol/crypto/derive', async (load) => {
  const derive = await load<typeof import('../../../../protocol/crypto/derive')>();
  const deriveMasterKeyV4 = (password: string, kdfSalt: string) => derive.deriveGroupRoomKey(`${password} ${kdfSalt}`);
  return {
    ...derive,
    deriveMasterKeyV4,
    deriveMasterKeyForVersion: (password: string, { kdfVersion, kdfSalt = '' }: Partial<OwnUser>) =>
      kdfVersion === 4 ? deriveMasterKeyV4(password, kdfSalt) : derive.deriveMasterKey(password),
  };
});

const PASSWORD = 'верный пароль';

let server: AccountServer;
beforeEach(() => {
  server = createAccountServer();
});

const credentials = { username: 'anna', password: PASSWORD, displayName: '' };
const register = (device: Device) => device.account.auth({ ...credentials, mode: 'register' });
const signIn = (device: Device, change = {}) => device.account.auth({ ...credentials, mode: 'login', ...change });

/** What outlives a page of a browser. */
const openBrowser = () => ({ storage: createMemoryStorage(), vault: createMemoryVault() });

async function registered(browser = openBrowser()): Promise<Device> {
  const device = openDevice(server, browser);
  await register(device);
  return device;
}

async function openGroup(device: Device): Promise<string> {
  const copy = await device.keyring.withMasterKey((key) => encryptString(key, generateGroupRoomSecret()));
  const roomId = server.createGroup(device.userId, copy);
  await device.context.reloadRooms();
  return roomId;
}

async function signedInAndLoaded(password: string): Promise<Device> {
  const device = openDevice(server);
  await signIn(device, { password });
  await device.context.reloadRooms();
  return device;
}

describe('signing in', () => {
  it('lasts beyond the page, without asking the server first', async () => {
    const browser = openBrowser();
    const device = await registered(browser);
    const roomId = await openGroup(device);
    const message = await device.write(roomId, 'привет');

    const nextPage = openDevice(server, browser);
    const restored = nextPage.account.restore();
    expect(nextPage.userId).toBe('user-anna');
    await restored;
    await nextPage.context.reloadRooms();
    expect(await nextPage.read(message)).toBe('привет');
    expect(server.requestsTo('/login')).toHaveLength(0);
  });

  it.each([
    ['compact', compact, 'Anna'],
    ['wide', wide, ' @Anna '],
  ])('takes a name with blanks and signs around it: %s', async (_, policy, sent) => {
    await registered();
    const device = openDevice(server, { policy });
    await signIn(device, { username: ' @Anna ' });
    expect(device.userId).toBe('user-anna');
    expect(server.requestsTo('/login')[0]?.body).toMatchObject({
      username: sent,
      legacyAuthHash: await deriveLegacyAuthPassword('anna', PASSWORD),
    });
  });

  it.each([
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
    server.intercept = () => trouble;
    const device = openDevice(server, { policy });
    await expect(signIn(device)).rejects.toThrow(text);
    expect([device.userId, device.storage.names(), device.vault.hasVaultKeyHint()]).toEqual(['', [], false]);
  });

  it('stores only what the newest attempt brought', async () => {
    await registered();
    const device = openDevice(server);
    let letGo = () => {};
    server.intercept = async ({ body }) => {
      if (body.username === 'anna') await new Promise<void>((resolve) => (letGo = resolve));
      return undefined;
    };
    const first = signIn(device).catch((error) => error.name);
    await vi.waitFor(() => expect(server.requestsTo('/login')).toHaveLength(1));
    await device.account.auth({ ...credentials, username: 'boris', mode: 'register' });
    const token = device.storage.getItem('qel_auth_token');
    letGo();

    expect(await first).toBe('AbortError');
    expect([device.userId, device.storage.getItem('qel_auth_token')]).toEqual(['user-boris', token]);
    // Nobody will ever use the session that the first attempt opened.
    await vi.waitFor(() => expect([...server.tokens.values()].filter((id) => id === 'user-anna')).toHaveLength(1));
  });

  it('gives an account without keys new ones', async () => {
    await registered();
    Object.assign(server.accounts.get('user-anna')?.user ?? {}, { publicKeyJwk: '', encryptedPrivateKey: '' });
    const device = openDevice(server);
    await signIn(device);
    expect(device.store.getState().user?.publicKeyJwk).toBe(server.accounts.get('user-anna')?.user.publicKeyJwk);
    expect(device.store.getState().user?.encryptedPrivateKey).toMatch(/^e2ee/);
  });

  it('moves an old account to new keys without losing its rooms', async () => {
    const oldKey = await deriveMasterKey(PASSWORD);
    const user = {
      id: 'user-anna',
      username: 'anna',
      kdfVersion: 3,
      kdfSalt: '',
      ...(await generateUserEcdhKeyPair(oldKey)),
    };
    const verifier = await deriveLegacyAuthPassword('anna', PASSWORD);
    server.accounts.set(user.id, { user: user as OwnUser, verifier });
    const roomId = server.createGroup(user.id, await encryptString(oldKey, generateGroupRoomSecret()));

    const device = await signedInAndLoaded(PASSWORD);
    const message = await device.write(roomId, 'давно');
    await vi.waitFor(() => expect(device.store.getState().user?.kdfVersion).toBe(4));
    expect(await (await signedInAndLoaded(PASSWORD)).read(message)).toBe('давно');
    expect(server.requestsTo('/upgrade-kdf')).toHaveLength(1);
  });
});

describe('a new password', () => {
  const NEW = 'новый пароль';

  it('opens every epoch of every room, on this device and on the next', async () => {
    const device = await registered();
    const roomId = await openGroup(device);
    const messages = [await device.write(roomId, 'раз')];
    await device.rotation.rotateRoomKey(roomId);
    messages.push(await device.write(roomId, 'два'));

    await device.account.changePassword(PASSWORD, NEW);
    await expect(signIn(openDevice(server))).rejects.toThrow('Неверный логин или пароль');
    for (const reader of [device, await signedInAndLoaded(NEW)]) {
      expect(await Promise.all(messages.map(reader.read, reader))).toEqual(['раз', 'два']);
    }
  });

  it('keeps the key pair when the server does not tell the own keys', async () => {
    server.returnsOwnKeys = false;
    const device = await registered();
    const { publicKeyJwk } = device.store.getState().user ?? {};
    await expect(device.account.changePassword('не тот', NEW)).rejects.toThrow('Текущий пароль указан неверно');
    await device.account.changePassword(PASSWORD, NEW);
    expect((await signedInAndLoaded(NEW)).store.getState().user?.publicKeyJwk).toBe(publicKeyJwk);
  });

  it('is refused while only the public half of the key pair is known', async () => {
    server.returnsOwnKeys = false;
    const device = await registered();
    device.context.mergeSessionUser({ encryptedPrivateKey: '' });
    await expect(device.account.changePassword(PASSWORD, NEW)).rejects.toThrow('нет ключа шифрования');
    expect(server.requestsTo('/change-password')).toHaveLength(0);
  });

  it('is asked for when its answer was lost and the server does not tell which key counts', async () => {
    server.returnsOwnKeys = false;
    const device = await registered();
    server.intercept = ({ path }) => (path.endsWith('/change-password') ? 'lose answer' : undefined);
    await expect(device.account.changePassword(PASSWORD, NEW)).rejects.toThrow();
    await vi.waitFor(() => expect(device.store.getState().authNotice).toContain('с новым паролем'));
    expect(device.happened).toContain('drafts kept');
  });

  it('that the server refused leaves no doubt for the next start', async () => {
    server.returnsOwnKeys = false;
    const device = await registered();
    Object.assign(server.accounts.get('user-anna') ?? {}, { verifier: 'another' });
    await expect(device.account.changePassword(PASSWORD, NEW)).rejects.toThrow('Текущий пароль указан неверно');
    expect(await device.vault.hasPendingKey()).toBe(false);
  });

  it('loses no room when this browser cannot read its vault', async () => {
    const browser = openBrowser();
    const roomId = await openGroup(await registered(browser));
    const vault: KeyVault = { ...browser.vault, loadMasterKeyFromVault: async () => ({ state: 'unreadable' }) };
    const page = openDevice(server, { ...browser, vault });
    await page.account.restore();
    await page.account.changePassword(PASSWORD, NEW);
    expect(await (await signedInAndLoaded(NEW)).read(await page.write(roomId, 'цело'))).toBe('цело');
  });

  it('keeps the past of a room whose newest key this person is still waiting for', async () => {
    const device = await registered();
    const roomId = await openGroup(device);
    const message = await device.write(roomId, 'раз');
    await device.rotation.rotateRoomKey(roomId);
    const own = server.groups.get(roomId)?.members.get(device.userId);
    if (own) own.encryptedCode = undefined;
    const other = await signedInAndLoaded(PASSWORD);
    await other.account.changePassword(PASSWORD, NEW);
    expect(await (await signedInAndLoaded(NEW)).read(message)).toBe('раз');
  });

  it.each([
    ['the old one is wrong', 'не тот', NEW, 'Текущий пароль указан неверно'],
    ['nothing changes', PASSWORD, PASSWORD, 'Новый пароль совпадает с текущим'],
    ['the old one is missing', '', NEW, 'Введите текущий пароль'],
  ])('is refused before anything is sent when %s', async (_, old, next, text) => {
    const device = await registered();
    await expect(device.account.changePassword(old, next)).rejects.toThrow(text);
    expect(server.requestsTo('/change-password')).toHaveLength(0);
  });

  it('is not sent while the rooms cannot be loaded, and again when a room got a new key meanwhile', async () => {
    const device = await registered();
    const roomId = await openGroup(device);
    server.intercept = ({ path }) => (path === '/api/rooms' ? 'no connection' : undefined);
    await expect(device.account.changePassword(PASSWORD, NEW)).rejects.toThrow('Нет связи с сервером');
    expect(server.requestsTo('/change-password')).toHaveLength(0);

    server.intercept = () => undefined;
    const otherDevice = await signedInAndLoaded(PASSWORD);
    server.intercept = async ({ path }) => {
      if (path.endsWith('/change-password')) {
        server.intercept = () => undefined;
        await otherDevice.rotation.rotateRoomKey(roomId);
      }
      return undefined;
    };
    await device.account.changePassword(PASSWORD, NEW);
    expect(server.requestsTo('/change-password')).toHaveLength(2);
    const message = await device.write(roomId, 'после');
    expect(await (await signedInAndLoaded(NEW)).read(message)).toBe('после');
  });

  it('counts when only its answer was lost', async () => {
    const browser = openBrowser();
    const device = await registered(browser);
    const roomId = await openGroup(device);
    const message = await device.write(roomId, 'привет');
    server.intercept = ({ path }) => (path.endsWith('/change-password') ? 'lose answer' : undefined);
    await device.account.changePassword(PASSWORD, NEW);

    const nextPage = openDevice(server, browser);
    await nextPage.account.restore();
    await nextPage.context.reloadRooms();
    expect(await nextPage.read(message)).toBe('привет');
  });

  it.each(['the page stays open', 'the page is closed'])(
    'is found out later when the server was gone, and %s',
    async (how) => {
      const browser = openBrowser();
      const device = await registered(browser);
      const roomId = await openGroup(device);
      const message = await device.write(roomId, 'привет');
      let isGone = false;
      server.intercept = ({ path }) => {
        if (isGone) return 'no connection';
        isGone = path.endsWith('/change-password');
        return isGone ? 'lose answer' : undefined;
      };
      await expect(device.account.changePassword(PASSWORD, NEW)).rejects.toThrow('Сервер не ответил');
      server.intercept = () => undefined;
      // Its secret is stored under a key that is dead by now.
      const early = await openGroup(device);
      const earlyMessage = await device.write(early, 'не дожидаясь');

      let page = device;
      if (how === 'the page is closed') {
        device.account.dispose();
        page = openDevice(server, browser);
        await page.account.restore();
      } else {
        await vi.waitFor(() => expect(device.timers).toHaveLength(1));
        device.timers[0]?.run();
      }
      const salt = server.accounts.get('user-anna')?.user.kdfSalt;
      await vi.waitFor(() => expect(page.store.getState().user?.kdfSalt).toBe(salt));
      await page.context.reloadRooms();
      expect(await page.read(message)).toBe('привет');
      // All that was stored since opens with the new password.
      const newRoom = await openGroup(page);
      await vi.waitFor(async () =>
        expect(await (await signedInAndLoaded(NEW)).read(earlyMessage)).toBe('не дожидаясь'),
      );
      expect(await (await signedInAndLoaded(NEW)).read(await page.write(newRoom, 'и здесь'))).toBe('и здесь');
    },
  );
});

describe('signing out', () => {
  it('stops what runs, then clears the device and tells the server', async () => {
    const device = await registered();
    device.storage.setItem('qel_recent_emojis_user-anna', '[]');
    device.storage.setItem('qel_theme', 'glass');
    device.account.logout('Пароль аккаунта был изменён. Войдите с новым паролем.');

    expect(device.happened).toEqual(['stopped', 'shell cleared', 'drafts erased']);
    expect(device.storage.names()).toEqual(['qel_theme']);
    expect(device.store.getState()).toMatchObject({ user: null, authNotice: expect.stringContaining('новым паролем') });
    expect(await device.keyring.getMasterKey()).toBeNull();
    await vi.waitFor(() => expect(server.tokens.size).toBe(0));
  });

  it.each([
    ['', ({ account }: Device) => account.logout()],
    [', as closing the page does', ({ account }: Device) => account.dispose()],
  ])('ends the search for an answer that was lost%s', async (_, end) => {
    const device = await registered();
    server.intercept = ({ path }) => {
      if (!path.endsWith('/change-password')) return undefined;
      end(device);
      server.intercept = () => 'no connection';
      return 'lose answer';
    };
    await expect(device.account.changePassword(PASSWORD, 'battery staple')).rejects.toThrow();
    await new Promise((resolve) => setTimeout(resolve, 0));
    expect(device.timers).toEqual([]);
  });

  it('happens by itself when the key is gone from the browser, and keeps the drafts', async () => {
    const browser = openBrowser();
    await registered(browser);
    const vault: KeyVault = { ...browser.vault, loadMasterKeyFromVault: async () => ({ state: 'empty' }) };
    const nextPage = openDevice(server, { ...browser, vault });
    await nextPage.account.restore();
    expect(nextPage.store.getState()).toMatchObject({
      user: null,
      authNotice: 'На этом устройстве нет ключа шифрования. Войдите с паролем ещё раз.',
    });
    expect(nextPage.happened).toContain('drafts kept');
  });
});

describe('two pages of one browser', () => {
  /** The second page hears of keys that the first one stores. */
  async function openTwoPages() {
    const browser = openBrowser();
    let hear = () => {};
    const onKeyReplaced = (listener: () => void) => {
      hear = listener;
      return () => undefined;
    };
    const first = await registered(browser);
    const second = openDevice(server, { ...browser, vault: { ...browser.vault, onKeyReplaced } });
    await second.account.restore();
    await second.context.reloadRooms();
    return { first, second, hear: () => hear() };
  }

  it.each([true, false])('both go on after a change of the password (server tells own keys: %s)', async (tells) => {
    server.returnsOwnKeys = tells;
    const { first, second, hear } = await openTwoPages();
    const oldRoom = await openGroup(second);
    const message = await second.write(oldRoom, 'давно');
    await first.account.changePassword(PASSWORD, 'новый пароль');

    // With its old key the second page reads on, but stores nothing that the new one couldn't open.
    const questions = () => server.requestsTo('/users/user-anna').length;
    const before = questions();
    await second.context.reloadRooms();
    await vi.waitFor(() => expect(questions()).toBeGreaterThan(before));
    expect(await second.read(message)).toBe('давно');
    expect(await (await signedInAndLoaded('новый пароль')).read(message)).toBe('давно');

    hear();
    await vi.waitFor(() => expect(second.store.getState().user).toEqual(first.store.getState().user));
    const roomId = await openGroup(second);
    expect(await (await signedInAndLoaded('новый пароль')).read(await second.write(roomId, 'да'))).toBe('да');
  });

  it('both belong to whoever signed in last, and the older page erases nothing of theirs', async () => {
    const { first, second, hear } = await openTwoPages();
    first.account.logout();
    await first.account.auth({ ...credentials, username: 'boris', mode: 'register' });
    hear();
    await vi.waitFor(() => expect(second.userId).toBe('user-boris'));
    expect(JSON.parse(first.storage.getItem('qel_user') ?? '')).toMatchObject({ id: 'user-boris' });
    expect(await second.keyring.getMasterKey()).toBe(await first.keyring.getMasterKey());
  });
});
