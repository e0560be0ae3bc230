/*
 * Runs client sessions against a test server and checks that messages stay readable while
 * passwords, group keys or the version of the key derivation change. Each test puts its own server
 * into the shared `server` before anybody registers or signs in, because the helpers read that
 * variable. Whoever they bring in is collected in `people`, and the hook after each test closes
 * them and then the server. Accounts of older clients and rooms with gaps in their keys are not
 * played through but encrypted here and handed to the server at its start.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import {
  deriveAuthPassword,
  deriveGroupRoomKey,
  deriveLegacyV1AuthHash,
  deriveMasterKeyForVersion,
} from '../../protocol/crypto/derive';
import { generateUserEcdhKeyPair } from '../../protocol/crypto/keyPair';
import { encryptString } from '../../protocol/crypto/texts';
import { type PreparedAccount, startTestServer, type TestServer } from '../../server/testing/testServer';
import { createInterceptor, type Interceptor } from '../testing/session/interceptor';
import { befriend, Person, register } from '../testing/session/person';

/**
 * Has to be the password that `register` gives when none is named: people from `arrive` later pass
 * it to `changePassword` as their current one.
 */
const OLD = 'correct horse';
const NEW = 'battery staple';

let server: TestServer;
const people: Person[] = [];

afterEach(async () => {
  // `splice(0)` empties the shared list while handing over its content, so the next test does not
  // close the same people again.
  for (const person of people.splice(0)) person.close();
  await server.close();
});

async function arrive(...usernames: string[]): Promise<Person[]> {
  // Registration runs in parallel, yet `Promise.all` keeps the order of the names, so callers may
  // destructure the result by position.
  const arrived = await Promise.all(usernames.map((username) => register(server, username)));
  people.push(...arrived);
  return arrived;
}

async function signIn(username: string, password: string, transport?: Interceptor): Promise<Person> {
  // A refused login rejects here, before anything is added to `people`, which lets a test expect
  // the refusal directly.
  const person = await Person.arrive(server, 'login', username, { password, transport });
  people.push(person);
  return person;
}

/** An account as an older client left it, with its master key. */
async function prepareAccount(username: string, kdf: Pick<PreparedAccount, 'kdfVersion' | 'kdfSalt'>) {
  const masterKey = await deriveMasterKeyForVersion(OLD, kdf);
  // Any version but 4 counts as old and gets the legacy hash as its verifier. Version 3 leads to
  // `legacyV1Hash`, version 4 to `authHash`.
  const isOld = kdf.kdfVersion !== 4;
  const verifier = isOld
    ? { legacyV1Hash: await deriveLegacyV1AuthHash(OLD) }
    : { authHash: await deriveAuthPassword(OLD) };
  // The master key goes back next to the account, so that a test can encrypt room secrets which
  // this account will be able to open.
  return { masterKey, account: { username, ...kdf, ...verifier, ...(await generateUserEcdhKeyPair(masterKey)) } };
}

test('a new password opens direct chats, and groups whose key has changed', async () => {
  server = await startTestServer();
  const [anna, boris, vera] = (await arrive('anna', 'boris', 'vera')) as [Person, Person, Person];
  await Promise.all([befriend(anna, boris), befriend(anna, vera)]);
  const chat = await anna.session.openDM(boris.id);
  await anna.session.sendText(chat.id, 'Наедине');
  // Vera is invited only to be removed again: her leaving changes the group's key, so «Раз» and
  // «Два» lie under different keys.
  const { room } = await anna.session.createRoom('Поход', 'text', [boris.id, vera.id]);
  await boris.findsRoom('Поход');
  await boris.session.sendText(room.id, 'Раз');
  await anna.session.kickMember(room.id, vera.id);
  await anna.session.sendText(room.id, 'Два');

  await boris.session.changePassword(OLD, NEW);
  await expect(signIn('boris', OLD)).rejects.toThrow('Неверный логин или пароль');
  // Covers both the device that changed the password and one that knows nothing but the new
  // password and what the server holds.
  for (const device of [boris, await signIn('boris', NEW)]) {
    await device.opens(room.id);
    await device.sees('Раз', 'Два');
    await device.opens(chat.id);
    await device.sees('Наедине');
  }
  // Reading the past is not enough: Boris must also still hold the current group key, or Anna
  // could not read this.
  await boris.session.sendText(room.id, 'Три');
  await anna.opens(room.id);
  await anna.sees('Раз', 'Два', 'Три');
});

test('somebody who was away while the key changed twice reads everything, on a new device too', async () => {
  server = await startTestServer();
  const [anna, boris, vera, gleb] = (await arrive('anna', 'boris', 'vera', 'gleb')) as [Person, Person, Person, Person];
  for (const friend of [boris, vera, gleb]) await befriend(anna, friend);
  const { room } = await anna.session.createRoom('Поход', 'text', [boris.id, vera.id, gleb.id]);
  await boris.findsRoom('Поход');
  // Ends his session before the first message, so both key changes below happen without him.
  boris.session.dispose();
  await anna.session.sendText(room.id, 'Раз');
  expect(await anna.session.kickMember(room.id, vera.id)).toEqual({ keyRotated: true });
  await anna.session.sendText(room.id, 'Два');
  expect(await anna.session.kickMember(room.id, gleb.id)).toEqual({ keyRotated: true });
  await anna.session.sendText(room.id, 'Три');

  for (const device of [await boris.reload(), await boris.signInElsewhere()]) {
    // These devices come from neither `arrive` nor `signIn`, so they must be added by hand to be
    // closed after the test.
    people.push(device);
    await device.opens(room.id);
    await device.sees('Раз', 'Два', 'Три');
  }

  // His own copy and history lie on the server now, in place of what was put aside for him.
  const waiting = `SELECT 1 FROM earlierCodes WHERE userId = ?1
    UNION ALL SELECT 1 FROM members WHERE userId = ?1 AND invitedEncryptedCode <> ''`;
  // Polled, because the tidying up may end later than the reading. An empty result means that both
  // halves of the query found nothing: no earlier codes and no invitation code that is still
  // filled.
  await expect.poll(() => server.rows(waiting, boris.id)).toEqual([]);
  // With the rows put aside gone, a fresh device of Boris can rely only on his own stored copy.
  // Anna, who removed the others, is checked in the same way.
  for (const device of [await boris.signInElsewhere(), await anna.signInElsewhere()]) {
    people.push(device);
    await device.opens(room.id);
    await device.sees('Раз', 'Два', 'Три');
  }
});

test('an old message is edited under the key that it names', async () => {
  server = await startTestServer();
  const [anna, boris, vera] = (await arrive('anna', 'boris', 'vera')) as [Person, Person, Person];
  await Promise.all([befriend(anna, boris), befriend(anna, vera)]);
  const { room } = await anna.session.createRoom('Поход', 'text', [boris.id, vera.id]);
  await anna.opens(room.id);
  await anna.session.sendText(room.id, 'Раз');
  // `message` looks the text up among those shown, so it has to be on the screen before its id can
  // be taken.
  await anna.sees('Раз');
  await anna.session.kickMember(room.id, vera.id);
  await anna.session.editMessage(room.id, anna.message('Раз').id, 'Раз!');
  await boris.findsRoom('Поход');
  await boris.opens(room.id);
  await boris.sees('Раз!');
  // The edit came after the kick had changed the key, but the message still names epoch 1, under
  // which it was first written.
  expect(boris.message('Раз!').keyEpoch).toBe(1);
});

test('an account of an older client reads its old rooms, before and after its keys are renewed', async () => {
  const { masterKey, account } = await prepareAccount('anna', { kdfVersion: 3 });
  const secret = 'a secret of long ago';
  // The room secret is used twice: the message is encrypted with a key derived from it, and the
  // secret itself is stored for Anna under her master key. Reading needs both steps in reverse.
  const text = await encryptString(await deriveGroupRoomKey(secret), 'Давно');
  const members = { anna: { encryptedCode: await encryptString(masterKey, secret) } };
  server = await startTestServer({
    accounts: [account],
    rooms: [{ name: 'Архив', members, messages: [{ from: 'anna', text }] }],
  });

  const transport = createInterceptor();
  const anna = await signIn('anna', OLD, transport);
  await anna.until('the new keys', ({ user }) => user?.kdfVersion === 4);
  for (const device of [anna, await signIn('anna', OLD, transport)]) {
    await device.opens((await device.findsRoom('Архив')).id);
    await device.sees('Давно');
  }
  // Both logins went through the same interceptor, so this counts them together: the first renews
  // the keys, the second finds version 4 and asks for nothing.
  expect(transport.sentTo('/upgrade-kdf')).toHaveLength(1);
});

test.each([
  ['fails', () => Response.json({ error: 'Сбой' }, { status: 500 })],
  ['is broken behind a proxy', () => new Response('<html>Bad gateway', { status: 502 })],
  ['does not know of renewed keys', () => new Response('<html>Not found', { status: 404 })],
])('an account of an older client stays as it was when another server %s', async (_, refuse) => {
  const { account } = await prepareAccount('anna', { kdfVersion: 3 });
  server = await startTestServer({ accounts: [account] });
  const transport = createInterceptor();
  // A returned `Response` answers in place of the server, while `undefined` lets the request
  // through.
  transport.intercept = ({ method, path }) => {
    if (path.endsWith('/upgrade-kdf')) return refuse();
    // Such a server need not tell the own keys either.
    const id = /^\/api\/users\/([^/]+)$/.exec(path)?.[1];
    // Only a bare user path matches: `/api/users/7` gives the id `7`, but `/api/users/7/x` gives
    // none. The answer holds nothing except that id.
    return method === 'GET' && id ? Response.json({ user: { id } }) : undefined;
  };
  const anna = await signIn('anna', OLD, transport);
  // The attempt must have been made, otherwise an unchanged version 3 below would prove nothing.
  await expect.poll(() => transport.sentTo('/upgrade-kdf')).toHaveLength(1);
  // Waits for whatever still looks for the right key.
  await anna.session.createRoom('Поход', 'text', []);
  expect(anna.state.user).toMatchObject({ username: 'anna', kdfVersion: 3 });
});

test('renewed keys ask the other devices of an older account for the password, and take no draft from them', async () => {
  const { account } = await prepareAccount('anna', { kdfVersion: 3 });
  server = await startTestServer({ accounts: [account] });
  const transport = createInterceptor();
  // Keeps the phone on version 3, so that the other device is the one to renew the keys.
  transport.intercept = ({ path }) => (path.endsWith('/upgrade-kdf') ? 'no connection' : undefined);
  const phone = await signIn('anna', OLD, transport);
  phone.session.drafts.setDraft('room', 'Не забыть палатку', null);
  phone.line.cut();

  // Signs in without the interceptor, so this renewal reaches the server while the phone is cut
  // off.
  const anna = await signIn('anna', OLD);
  await anna.until('the new keys', ({ user }) => user?.kdfVersion === 4);
  phone.line.mend();
  await phone.until('the question', ({ user, authNotice }) => !user && authNotice?.includes('Войдите с паролем'));
  await phone.session.auth({ mode: 'login', username: 'anna', password: OLD, displayName: '' });
  // The draft was set before the forced sign-out and must still be there after the same person has
  // signed in again.
  expect(phone.session.drafts.store.getState().room?.text).toBe('Не забыть палатку');
});

test('a new password keeps the past of a group whose newest key has not arrived yet', async () => {
  const { masterKey, account } = await prepareAccount('boris', { kdfVersion: 4, kdfSalt: 'a salt' });
  const secret = 'the first secret';
  const text = await encryptString(await deriveGroupRoomKey(secret), 'Раньше');
  // The history maps an epoch to its secret. Boris holds epoch 1 only, while the room below
  // already stands at 2, and his member entry has no `encryptedCode`.
  const encryptedKeyHistory = await encryptString(masterKey, JSON.stringify({ 1: secret }));
  server = await startTestServer({
    accounts: [{ username: 'anna' }, account],
    rooms: [
      {
        name: 'Поход',
        keyEpoch: 2,
        members: { anna: { encryptedCode: 'e2ee:v1:unknown:here' }, boris: { encryptedKeyHistory } },
        messages: [{ from: 'anna', text, keyEpoch: 1 }],
      },
    ],
  });

  const boris = await signIn('boris', OLD);
  await boris.session.changePassword(OLD, NEW);
  const later = await signIn('boris', NEW);
  const { id } = await later.findsRoom('Поход');
  await later.opens(id);
  await later.sees('Раньше');
  // Sending needs the key of epoch 2. It must fail rather than fall back on the old secret, which
  // still opens «Раньше».
  await expect(later.session.sendText(id, 'Тайна')).rejects.toThrow('Не найден ключ шифрования');
});

test('after a new password, a server that is restored from an earlier backup asks for the old one', async () => {
  server = await startTestServer();
  const [anna] = (await arrive('anna')) as [Person];
  const backup = mkdtempSync(join(tmpdir(), 'qel-backup-'));
  onTestFinished(() => rmSync(backup, { recursive: true }));
  const copyWhileStopped = async (from: string, to: string) => {
    await server.stop();
    // Waits until the break is noticed, so that a later wait for the connection cannot be met by
    // the old one.
    await anna.until('the break', ({ connected }) => !connected);
    // `cpSync` merges into an existing folder, so the target is removed first. Otherwise files
    // that exist only there would survive the copy.
    rmSync(to, { recursive: true });
    cpSync(from, to, { recursive: true });
    await server.start();
  };
  await copyWhileStopped(server.dataFolder, backup);
  await anna.isReady();
  await anna.session.changePassword(OLD, NEW);
  await copyWhileStopped(backup, server.dataFolder);
  // The device now holds keys for the new password, but the restored data is from before the
  // change, so Anna is signed out and asked. The old password is accepted again.
  await anna.until('the question', ({ user, authNotice }) => !user && authNotice?.includes('Войдите с паролем'));
  await anna.session.auth({ mode: 'login', username: 'anna', password: OLD, displayName: '' });
});
