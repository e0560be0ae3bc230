/*
 * Takes accounts through registering, signing in and signing out on browser pages in both layouts,
 * and through failures on the way: wrong passwords, a stopped server, a broken connection, lost or
 * refused storage. beforeAll plants three accounts in different stored forms, and newcomers
 * register under names of their own. Results are read from the screen, from the storage of the
 * page and from the server. The tests share one town, so one that stops the server has to start it
 * again.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import {
  deriveAuthPassword,
  deriveLegacyAuthPassword,
  deriveLegacyV1AuthHash,
  deriveMasterKey,
  deriveMasterKeyV4,
} from '../protocol/crypto/derive';
import { generateUserEcdhKeyPair } from '../protocol/crypto/keyPair';
import * as compact from './testing/compact';
import { openTown, PASSWORD, register, signIn, submit, type Town } from './testing/people';
import * as wide from './testing/wide';

/** For what the client does after the screen has changed. */
const PATIENCE = { timeout: 20_000 };

let town: Town;
beforeAll(async () => {
  town = await openTown({ accounts: await olderAccounts() });
});
afterAll(() => town?.close());

/** As earlier versions of the client left them: each with its form of the verifier and of the master key. */
async function olderAccounts() {
  // This key comes from the password alone, so the two older accounts can share it; the current
  // one takes a salt as well.
  const legacyKey = await deriveMasterKey(PASSWORD);
  const kdfSalt = 'a'.repeat(32);
  // Some values have to agree within a record: kdfSalt is both stored and used for the master key,
  // and 'legacy' is both the username and an ingredient of its verifier. If they differed, the
  // password would no longer lead to the same values.
  return [
    {
      username: 'current',
      authHash: await deriveAuthPassword(PASSWORD),
      kdfSalt,
      ...(await generateUserEcdhKeyPair(await deriveMasterKeyV4(PASSWORD, kdfSalt))),
    },
    {
      username: 'legacy',
      legacyAuthHash: await deriveLegacyAuthPassword('legacy', PASSWORD),
      kdfVersion: 3,
      ...(await generateUserEcdhKeyPair(legacyKey)),
    },
    {
      username: 'oldest',
      legacyV1Hash: await deriveLegacyV1AuthHash(PASSWORD),
      kdfVersion: 1,
      ...(await generateUserEcdhKeyPair(legacyKey)),
    },
  ];
}

/** Everything that the page keeps: texts of the local storage, and the keys in its databases. */
function readDevice(page: Page) {
  // The function runs inside the page, so its helpers are declared within it and only plain data
  // can come back. That is why a key is reported as two booleans and not handed over.
  return page.evaluate(async () => {
    const keys: { extractable: boolean; exported: boolean }[] = [];
    // Goes down through arrays and objects until it meets a CryptoKey, so a key nested in a record
    // is found too.
    const collect = async (value: unknown): Promise<void> => {
      if (value instanceof CryptoKey) {
        // The flag is backed by a real attempt: exportKey rejects for a key that isn't
        // extractable, and the second handler turns that into false.
        const exported = await crypto.subtle.exportKey('raw', value).then(
          () => true,
          () => false,
        );
        keys.push({ extractable: value.extractable, exported });
      } else if (value && typeof value === 'object') {
        for (const part of Object.values(value)) await collect(part);
      }
    };
    const settle = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await settle(indexedDB.open(name));
      // Each store gets a transaction of its own, because a transaction ends by itself while
      // collect is awaiting something else.
      for (const store of database.objectStoreNames)
        await collect(await settle(database.transaction(store).objectStore(store).getAll()));
      // A connection left open would hold up any deletion of the database.
      database.close();
    }
    // The spread copies the stored entries into a plain object, which can leave the page.
    return { texts: { ...localStorage } as Record<string, string>, keys };
  });
}

describe.each(['phone', 'desktop'] as const)('on a %s', (device) => {
  it('a newcomer registers, stays signed in, and leaves nothing behind after signing out', async () => {
    const page = await town[device]();
    await register(page, `anna-${device}`, { displayName: 'Анна Морозова' });
    await page.reload();
    await page.getByRole('heading', { name: 'Чаты' }).waitFor();

    const kept = await readDevice(page);
    const token = kept.texts.qel_auth_token ?? '';
    expect(kept.keys).toEqual([{ extractable: false, exported: false }]);
    for (const secret of [PASSWORD, await deriveAuthPassword(PASSWORD), '"d":']) {
      expect(JSON.stringify(kept.texts)).not.toContain(secret);
    }
    // Asks from outside the browser with the copied token. First 200 and later 401 show that
    // signing out ends the token at the server and not just on the device.
    const ask = () => fetch(`${town.server.url}/api/friends`, { headers: { Authorization: `Bearer ${token}` } });
    expect((await ask()).status).toBe(200);

    await (device === 'phone' ? compact : wide).signOut(page);
    await expect.poll(async () => (await ask()).status, PATIENCE).toBe(401);
    await expect.poll(async () => (await readDevice(page)).keys, PATIENCE).toEqual([]);
    const left = Object.keys((await readDevice(page)).texts);
    // Other entries may stay; names with one of these four words must be gone, qel_auth_token
    // among them.
    expect(left.filter((name) => /token|user|draft|vault/.test(name))).toEqual([]);
  });
});

it.each([
  ['current', 'desktop'],
  ['legacy', 'phone'],
  ['oldest', 'desktop'],
] as const)('the %s form of an account signs in on a %s, however its name is typed', async (name, device) => {
  const page = await town[device]();
  await signIn(page, ` @${name.toUpperCase()} `);
  await page.getByRole('heading', { name: 'Чаты' }).waitFor();
  // Signing in has to bring the account to version 4, from 3 for legacy and from 1 for oldest. The
  // row is looked up under the lower-case name.
  await expect
    .poll(() => town.server.rows('SELECT kdfVersion FROM users WHERE username = ?', name), PATIENCE)
    .toEqual([{ kdfVersion: 4 }]);
});

describe('what goes wrong', () => {
  it('is said on the phone, and the typed text stays', async () => {
    const page = await town.phone();
    const alert = page.getByRole('alert');

    await submit(page, '', '');
    expect(await alert.textContent()).toBe('Введите @username и пароль');
    await submit(page, 'current', 'не тот');
    await alert.getByText('Неверный логин или пароль').waitFor();
    await town.server.stop();
    await submit(page, 'current', PASSWORD);
    await alert.getByText('Нет связи с сервером. Проверьте адрес сервера и подключение к интернету.').waitFor();

    await town.server.start();
    // Only the button is pressed: name and password have to be in the fields still, left from the
    // failed try.
    await page.getByRole('button', { name: 'Войти', exact: true }).click();
    await page.getByRole('heading', { name: 'Чаты' }).waitFor();
  });

  it('is said in the wide window', async () => {
    const page = await town.desktop();
    await submit(page, 'current', 'не тот');
    await page.getByRole('alert').getByText('Неверный логин или пароль').waitFor();
    await town.server.stop();
    await submit(page, 'current', PASSWORD);
    await page.getByRole('alert').getByText('Ошибка соединения с сервером').waitFor();
    // Tests after this one sign in on the same server.
    await town.server.start();
  });

  it('a connection that breaks during the registration leads into the new account all the same', async () => {
    const page = await town.phone();
    const answer = page.line.hold('POST /api/auth/register');
    // Not awaited yet, since it can't finish while the request is held. Nothing releases the hold;
    // the break below takes its place.
    const registration = register(page, 'vera');
    await answer.given;
    // The browser sends the request once more by itself.
    page.line.cut();
    page.line.mend();
    await registration;
    await page.getByRole('heading', { name: 'Чаты' }).waitFor();
  });

  it('a device that lost its key asks for the password again', async () => {
    const page = await town.phone();
    await signIn(page, 'current');
    await page.goto('/qel-icon.svg'); // the messenger would hold on to its databases
    await page.evaluate(async () => {
      // The local storage is left alone, so this differs from a new device: the page has to say
      // that the key is missing. A deletion succeeds only after the last open connection to the
      // database has closed.
      for (const { name = '' } of await indexedDB.databases()) {
        await new Promise((resolve) => {
          indexedDB.deleteDatabase(name).onsuccess = resolve;
        });
      }
    });
    await page.goto('/?layout=mobile');
    await page.getByText('На этом устройстве нет ключа шифрования. Войдите с паролем ещё раз.').waitFor();
    await signIn(page, 'current');
  });

  it.each(['phone', 'desktop'] as const)(
    'a browser on a %s that stores nothing keeps a newcomer until the page closes',
    async (device) => {
      const page = await town[device]();
      // As Chromium does when the site may store no data.
      await page.addInitScript(() => {
        // Throws at once where it is called directly. Inside the async functions below the same
        // throw becomes a rejected promise, which is how locks and directories report a refusal.
        const refuse = () => {
          throw new DOMException('Access is denied for this document.', 'SecurityError');
        };
        // With a getter that throws, even reading window.localStorage fails, before any getItem.
        for (const name of ['localStorage', 'sessionStorage']) Object.defineProperty(window, name, { get: refuse });
        IDBFactory.prototype.open = refuse;
        LockManager.prototype.request = async () => refuse();
        StorageManager.prototype.getDirectory = async () => refuse();
      });
      // Init scripts run from the next load on, and this page was already loaded.
      await page.reload();
      await register(page, `vera-${device}`);
      await page.getByRole('button', { name: 'Избранное' }).click();
      await page.getByText('Личные заметки и файлы').waitFor();
      await page.getByRole('textbox', { name: /сообщение/i }).fill('хлеб');
      await page.keyboard.press('Enter');
      await page.getByText('хлеб').first().waitFor();
      // Nothing could be stored, so the reload ends the session and the password field is back.
      await page.reload();
      await page.locator('[name=password]').waitFor();
    },
  );

  it('a wrong server address is refused before anything is sent there', async () => {
    const page = await town.phone();
    await page.getByRole('button', { name: 'Настроить сервер' }).click();
    const address = page.getByLabel('Адрес сервера');
    // 'qel' has no scheme, so it isn't a full address.
    await address.fill('qel');
    await address.press('Enter');
    await page.getByText('Нужен полный адрес сервера, например https://qel.example').waitFor();
    await page.getByRole('button', { name: 'Сбросить по умолчанию' }).click();
    // The reset has to bring back the address of the page's own line, with which the sign-in below
    // then works.
    await expect.poll(() => address.inputValue(), PATIENCE).toBe(page.line.url);
    await signIn(page, 'current');
  });
});

describe('the layout', () => {
  // The border lies between 767 and 768 px, and a layout named in the address wins over the width
  // in both directions.
  it.each([
    [767, '', 'С возвращением'],
    [768, '', 'QEL Мессенджер'],
    [1280, '?layout=mobile', 'С возвращением'],
    [390, '?layout=desktop', 'QEL Мессенджер'],
  ])('at %i px with "%s" greets with "%s"', async (width, query, greeting) => {
    const page = await town.arrive({ viewport: { width, height: 800 } }, `/${query}`);
    await page.getByRole('heading', { name: greeting }).waitFor();
  });

  it('follows the window, and who is signed in stays', async () => {
    const page = await town.arrive({ viewport: { width: 1000, height: 800 } }, '/');
    await page.setViewportSize({ width: 500, height: 800 });
    await page.getByRole('heading', { name: 'С возвращением' }).waitFor();
    await signIn(page, 'current');
    // From 500 to 1000 px the border is crossed again, now with somebody signed in, and the chats
    // have to show without a second sign-in.
    await page.setViewportSize({ width: 1000, height: 800 });
    await page.getByRole('heading', { name: 'Чаты' }).waitFor();
  });
});

it('a tablet that is turned keeps what was typed, and takes the layout that fits once somebody is in', async () => {
  // 744 px is below the border of 768 and 1133 is above it, so turning the tablet could swap the
  // layout and lose the half-filled form.
  const upright = { width: 744, height: 1133 };
  const page = await town.arrive({ viewport: upright, screen: upright, hasTouch: true, isMobile: true }, '/');
  await page.getByRole('button', { name: 'Нет аккаунта? Зарегистрироваться' }).click();
  await page.getByLabel(/имя/i).fill('Таня');
  await page.setViewportSize({ width: 1133, height: 744 });
  // The registration form has to be open still, so this fills in the rest and creates the account.
  // Had the form been lost, the name Таня could not show up in the sidebar.
  await signIn(page, 'tanya');
  await wide.sidebar(page).getByText('Таня').waitFor();
});
