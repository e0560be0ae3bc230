/*
 * Follows messages that are written while the connection is down, or get stuck on it, until they
 * arrive after all. A fresh server with anna, boris and their direct chat is set up for each test.
 * Boris loses his line, writes, and gets it mended; in between, his session ends, anna's keys
 * change, or the chat fills up. Success is read at anna's end, since that is where a lost text
 * would be missed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import { compact, wide } from '../../src/core/session/layoutPolicy';
import { administrationOf } from '../../src/settings/developer/administration';
import { befriend, type Person, prepare, register } from '../testing/session/person';

vi.mock('../../protocol/crypto/derive', async (load) =>
  (await import('../testing/session/quickKeys')).quicken(await load()),
);

const NEW_PASSWORD = 'battery staple';
let server: TestServer;
let anna: Person;
let boris: Person;
let chatId: string;

beforeEach(async () => {
  server = await startTestServer({ devCode: 'code' });
  [anna, boris] = await Promise.all([register(server, 'anna'), register(server, 'boris')]);
  await befriend(anna, boris);
  // The parentheses are needed: without them the line would start a block instead of an
  // assignment. Boris then has to learn of the chat, too, before he can write in it.
  ({ id: chatId } = await anna.session.openDM(boris.id));
  await boris.findsRoom('anna');
});
afterEach(async () => {
  for (const person of [anna, boris]) person.close();
  await server.close();
});

async function loseConnection(person: Person): Promise<void> {
  person.line.cut();
  // Cutting the line is not enough. Until the client has noticed, a text would still be sent the
  // ordinary way instead of waiting for the connection.
  await person.until('the break', ({ connected }) => !connected);
}

test.each([compact, wide])('it outlives a session that the server has ended ($layout)', async (policy) => {
  boris.session.setPolicy(policy);
  const laptop = await boris.signInElsewhere();
  // Nothing gets through any more, and nothing tells.
  boris.line.delayMs = 60_000;
  // Not awaited, because its answer can't come within the test. This text is under way when the
  // line breaks, while the next one is written after the break; both have to survive.
  void boris.session.sendText(chatId, 'раз').catch(() => undefined);
  await loseConnection(boris);
  await boris.session.sendText(chatId, 'два');
  // A new password, set on another device, ends the session that boris has here. He can't hear of
  // it before his line is mended.
  await laptop.session.changePassword('correct horse', NEW_PASSWORD);
  laptop.close();

  boris.line.delayMs = 0;
  boris.line.mend();
  await boris.until('the end of the session', ({ user }) => !user);
  const { storage } = boris.device.environment;
  // The waiting texts outlive the session on this device, but nothing in its storage may show them
  // in plain words while nobody is signed in.
  expect(storage.names().filter((name) => storage.getItem(name)?.includes('раз'))).toEqual([]);
  await boris.session.auth({ mode: 'login', username: 'boris', password: NEW_PASSWORD, displayName: '' });
  await anna.opens(chatId);
  await anna.sees('раз', 'два');
});

test('a page that stays at the sign-in form leaves it to the one where somebody signs in', async () => {
  // Two pages of one device, with one waiting text each.
  const other = await boris.openPage(boris.device.openPage());
  await other.isReady();
  await Promise.all([loseConnection(boris), other.until('the break', ({ connected }) => !connected)]);
  await boris.session.sendText(chatId, 'раз');
  await other.session.sendText(chatId, 'два');
  const laptop = await boris.signInElsewhere();
  await laptop.session.changePassword('correct horse', NEW_PASSWORD);
  laptop.close();

  boris.line.mend();
  for (const page of [boris, other]) await page.until('the end of the session', ({ user }) => !user);
  // Just this page signs in, and the other stays at the form. Still both texts have to arrive,
  // also the one written in the page that does nothing more.
  await other.session.auth({ mode: 'login', username: 'boris', password: NEW_PASSWORD, displayName: '' });
  await anna.opens(chatId);
  await anna.sees('раз', 'два');
  other.session.dispose();
});

test('a direct chat that has new keys since gets it with these', async () => {
  await loseConnection(boris);
  await boris.session.sendText(chatId, 'Ты где?');
  const developer = await register(server, 'gleb');
  const administration = administrationOf(developer.session);
  await administration.activateDev('code');
  // Gives anna new keys, so what boris knows of the chat from before the break is out of date.
  await administration.devResetUserPassword(anna.id, NEW_PASSWORD);
  developer.close();
  const phone = await anna.signInElsewhere({ password: NEW_PASSWORD });
  // Holds back the list of rooms, which keeps boris connected but unaware of the new keys for as
  // long as the test needs.
  const list = boris.line.hold('GET /api/rooms');
  boris.line.mend();
  await boris.until('the connection', ({ connected }) => connected);
  // The new keys aren't known yet.
  void boris.session.sendText(chatId, 'Ау');
  // The server has given its answer, but boris hasn't got it. The voice message is sent in just
  // this gap.
  await list.given;
  void boris.session.sendMedia(chatId, { file: new Blob(['звук']), fileName: 'запись.ogg', type: 'voice' });
  list.release();
  await phone.opens(chatId);
  await phone.sees('Ты где?', 'Ау', '');
  expect(await (await phone.session.openFile(phone.message(''))).blob?.text()).toBe('звук');
  phone.close();
});

test('on a slow line, long letters in the chat hold nothing up', async () => {
  // 25 letters of 20,000 characters, at two bytes each in UTF-8, make about 1 MB before
  // encryption.
  const letter = 'я'.repeat(20_000);
  await prepare([anna], async () => {
    for (let count = 0; count < 25; count += 1) await anna.session.sendText(chatId, letter);
  });
  boris.line.delayMs = 60_000;
  void boris.session.sendText(chatId, 'Ау');
  await loseConnection(boris);
  // All of the letters would take half a minute.
  Object.assign(boris.line, { delayMs: 60, bandwidth: 0.4 });
  boris.line.mend();
  await anna.until('the text', ({ rooms }) => rooms.some(({ lastMessage }) => lastMessage?.text === 'Ау'));
});
