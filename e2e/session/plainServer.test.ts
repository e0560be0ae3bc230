/*
 * Runs client sessions end to end against a server made by `startOtherServer`, from chats and
 * groups to files, password changes and sign-in. Each test first starts its own server with the
 * options it needs, because the helpers read the shared `server` when they are called. Whoever
 * registers, signs in or reloads is added to `people`, and the hook after the test closes them
 * before the server. A test acts through one person's session, then waits for the result in
 * somebody's state or looks it up in the server's list of requests.
 */
import { afterEach, expect, test } from 'vitest';
import { deriveLegacyV1AuthHash, deriveMasterKey } from '../../protocol/crypto/derive';
import { generateUserEcdhKeyPair } from '../../protocol/crypto/keyPair';
import { administrationOf } from '../../src/settings/developer/administration';
import { INSTANT, openLine } from '../testing/line/line';
import { type OtherServer, startOtherServer } from '../testing/otherServer/otherServer';
import { befriend, Person, register } from '../testing/session/person';

/**
 * Has to match the password that `register` gives: Boris changes it from this one, though nobody
 * passes it at registration.
 */
const OLD = 'correct horse';
const NEW = 'battery staple';

let server: OtherServer;
const people: Person[] = [];

afterEach(async () => {
  // `splice(0)` empties the list while handing out its people, so the next test does not close
  // them again.
  for (const person of people.splice(0)) person.close();
  await server.close();
});

/**
 * The mapped tuple type keeps one Person for each name, so `const [anna, boris]` needs no checks
 * for undefined.
 */
async function arrive<Names extends string[]>(...usernames: Names): Promise<{ [Name in keyof Names]: Person }> {
  const arrived = await Promise.all(usernames.map((username) => register(server, username)));
  people.push(...arrived);
  return arrived as { [Name in keyof Names]: Person };
}

async function signIn(username: string, password: string): Promise<Person> {
  const person = await Person.arrive(server, 'login', username, { password });
  people.push(person);
  return person;
}

test('a chat, a group, a removal and a new password need none of the additions of our server', async () => {
  server = await startOtherServer();
  const [anna, boris, vera] = await arrive('anna', 'boris', 'vera');
  await Promise.all([befriend(anna, boris), befriend(anna, vera)]);

  const chat = await anna.session.openDM(boris.id);
  await anna.session.sendText(chat.id, 'Наедине');
  await boris.opens((await boris.findsRoom('anna')).id);
  await boris.sees('Наедине');

  const { room } = await anna.session.createRoom('Поход', 'text', [boris.id, vera.id]);
  await anna.session.sendText(room.id, 'Раз');
  for (const member of [boris, vera]) {
    await member.opens((await member.findsRoom('Поход')).id);
    await member.sees('Раз');
  }
  // The invitations brought the key: nobody had to ask for it.
  expect(server.requests.filter((request) => request.endsWith('/rekey'))).toEqual([]);

  // This server would let a late copy overwrite the next key.
  const countCopies = () =>
    [...(server.rooms.get(room.id)?.members.values() ?? [])].filter(({ encryptedCode }) => encryptedCode).length;
  // Anna, Boris and Vera hold one copy each. A room that the server does not have counts as 0, so
  // the poll simply goes on.
  await expect.poll(countCopies).toBe(3);
  expect(await anna.session.kickMember(room.id, vera.id)).toEqual({ keyRotated: true });
  // The group was Vera's only room, so an empty list means that it is gone. Boris could not be
  // checked this way, since he also has the chat with Anna.
  await vera.until('the end of the group', ({ rooms }) => rooms.length === 0);
  await anna.session.sendText(room.id, 'Два');
  // The two texts lie on either side of the key change, so Boris must still read the old one after
  // it.
  await boris.sees('Раз', 'Два');
  await expect.poll(countCopies).toBe(2);

  const countSaves = () => server.requests.filter((request) => request.endsWith('/save-encrypted-code')).length;
  // Counted before the reload, so neither the reload nor the password change may store a room key
  // again.
  const saves = countSaves();
  const returned = await boris.reload();
  people.push(returned);
  await returned.opens(room.id);
  await returned.sees('Раз', 'Два');

  await returned.session.changePassword(OLD, NEW);
  expect(countSaves()).toBe(saves);
  const restored = await returned.reload();
  people.push(restored);
  const elsewhere = await signIn('boris', NEW);
  await elsewhere.session.sendText(room.id, 'Три');
  await elsewhere.session.sendText(chat.id, 'И потом');
  // Three ways to the same history: another member, the device that changed the password and was
  // then reloaded, and a fresh sign-in that knows only the new password.
  for (const device of [anna, restored, elsewhere]) {
    await device.opens(room.id);
    await device.sees('Раз', 'Два', 'Три');
    await device.opens(chat.id);
    await device.sees('Наедине', 'И потом');
  }
});

test('messages of one moment keep their order, live, after a break and on every page', async () => {
  const moment = Date.now();
  // The clock stands still, so the 60 messages carry one time and their order cannot come from it.
  server = await startOtherServer({ now: () => moment });
  const [anna, boris] = await arrive('anna', 'boris');
  const { id } = await anna.session.openDM(boris.id);
  const texts = Array.from({ length: 60 }, (_, index) => `${index + 1}`);
  const [first = '', second = '', third = '', ...others] = texts;
  await anna.session.sendText(id, first);
  await boris.findsRoom('anna');
  await boris.opens(id);
  await anna.session.sendText(id, second);
  await anna.session.sendText(id, third);
  await boris.sees(first, second, third);

  boris.line.cut();
  await boris.until('the break', ({ connected }) => !connected);
  anna.line.delayMs = 0; // one after the other
  for (const text of others) await anna.session.sendText(id, text);
  boris.line.mend();
  // A page holds the newest 50 of the 60, '11' to '60'. Even '1' to '3', which Boris saw live,
  // come back only with the older page.
  await boris.sees(...texts.slice(10));
  await boris.session.loadOlderMessages();
  await boris.sees(...texts);
  await anna.opens(id);
  await anna.session.loadOlderMessages();
  await anna.sees(...texts);
});

test('a direct chat whose id holds a colon is a chat like any other', async () => {
  // The id has two colons of its own, so code that splits a string at colons to find a room id
  // would cut it apart.
  server = await startOtherServer({ nameDirectChat: (one, other) => `dm:${one}:${other}` });
  const [anna, boris] = await arrive('anna', 'boris');
  const { id } = await anna.session.openDM(boris.id);
  await anna.opens(id);
  await anna.session.sendText(id, 'В субботу?');
  await boris.opens((await boris.findsRoom('anna')).id);
  await boris.sees('В субботу?');

  await anna.session.editMessage(id, anna.message('В субботу?').id, 'В воскресенье?');
  await boris.sees('В воскресенье?');
  await boris.session.toggleReaction(boris.message('В воскресенье?').id, '👍');
  await anna.until('the reaction', ({ open }) => open?.messages[0]?.reactions[0]?.emoji === '👍');
  for (const size of [1000, 3_000_000]) {
    const bytes = new Uint8Array(size).fill(7);
    await boris.session.sendMedia(id, {
      file: new Blob([bytes]),
      fileName: 'План.pdf',
      type: 'file',
      caption: `${size}`,
    });
    // The caption arrives as the text of the message. It differs for each size, so the second
    // round cannot pick up the first file.
    const message = await anna.until('the file', ({ open }) => open?.messages.find(({ text }) => text === `${size}`));
    const lease = await anna.session.openFile(message);
    expect(Buffer.from(await (lease.blob as Blob).arrayBuffer()).equals(bytes)).toBe(true);
    lease.release();
  }
  // The message id comes first here and the chat second, the reverse of `editMessage`.
  await anna.session.deleteMessage(anna.message('В воскресенье?').id, id);
  await boris.sees('1000', '3000000');
  await boris.session.deleteRoom(id);
  await anna.until('the end of the chat', ({ rooms }) => rooms.length === 0);
});

test('somebody who was given a new password gets the key of a group from its other members', async () => {
  server = await startOtherServer();
  const [anna, boris] = await arrive('anna', 'boris');
  await befriend(anna, boris);
  const { room } = await anna.session.createRoom('Поход', 'text', [boris.id]);
  await anna.session.sendText(room.id, 'Раз');
  await administrationOf(anna.session).devResetUserPassword(boris.id, NEW);
  // The reset ends Boris's running session, so he has to come back through a new sign-in.
  await boris.until('the end of the session', ({ user }) => !user);
  const returned = await signIn('boris', NEW);
  await returned.opens(room.id);
  // This text is older than the reset. Anna, still connected, is the only other member who can
  // pass on its key.
  await returned.sees('Раз');
  await returned.session.sendText(room.id, 'Два');
  await anna.opens(room.id);
  await anna.sees('Раз', 'Два');
});

// Each row gives the end of the title, the status with which the server answers the renewal, and
// the version the account should have afterwards.
test.each([
  ['stays signed in when the server fails to renew its keys', 502, 3],
  ['loses nothing but its session when the answer to their renewal is lost', undefined, 4],
])('an account of an older client %s', async (_, upgradeStatus, kdfVersion) => {
  const keys = await generateUserEcdhKeyPair(await deriveMasterKey(OLD));
  const account = { username: 'anna', displayName: 'Анна', kdfVersion: 3, kdfSalt: '', ...keys };
  const verifiers = { legacyV1Hash: await deriveLegacyV1AuthHash(OLD) };
  server = await startOtherServer({ upgradeStatus, accounts: [{ ...account, verifiers }] });
  const line = await openLine(server, INSTANT);
  // Without a status the server does its work and only the answer is lost on the line. With 502
  // the server itself refuses.
  if (!upgradeStatus) line.fail('POST /api/auth/upgrade-kdf', 'no answer');
  // The renewal begins with this question, and may end the session: first she has to be there.
  const ownRecord = line.hold('GET /api/users/*');
  const anna = await Person.arrive(line, 'login', 'anna', { password: OLD });
  people.push(anna);
  ownRecord.release();
  // The server's own list is polled, so the request is known to have arrived even when its answer
  // did not.
  await expect.poll(() => server.requests).toContain('POST /api/auth/upgrade-kdf');
  if (!upgradeStatus) {
    // Only a second sign-in makes this server tell which keys it has.
    await anna.until('the question', ({ user, authNotice }) => !user && authNotice?.includes('Войдите ещё раз'));
    await anna.session.auth({ mode: 'login', username: 'anna', password: OLD, displayName: '' });
    await anna.isReady();
  }

  const { id } = await anna.session.openSavedMessages();
  await anna.session.sendText(id, 'Ключ под ковриком');
  // A refused renewal leaves version 3. When only the answer is lost, the server has already moved
  // the account to 4.
  expect(anna.state.user?.kdfVersion).toBe(kdfVersion);
  const returned = await anna.reload();
  people.push(returned);
  // The reloaded device relies on what it kept, the new one only on the password, and both must
  // read the saved text.
  for (const device of [returned, await signIn('anna', OLD)]) {
    await device.opens(id);
    await device.sees('Ключ под ковриком');
  }
  line.close();
});

test.each(['OK', 'true', ''])('people may move to a server whose health answer is "%s"', async (health) => {
  server = await startOtherServer({ health });
  const [anna] = await arrive('anna');
  const { environment } = anna.session;
  // The address comes back unchanged, whatever the body says, even if it is empty.
  expect(await environment.server.checkServerUrl(server.url)).toBe(server.url);
});

test('a server that is busy for a moment is asked again', async () => {
  server = await startOtherServer({ busyTimes: 2 });
  // Nothing here tries again, so the session itself has to get past the busy answers.
  const [anna] = await arrive('anna');
  expect(anna.state.connected).toBe(true);
});
