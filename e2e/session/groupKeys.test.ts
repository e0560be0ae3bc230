/*
 * Follows the key of a group through removals, lost answers, invitations and members who cheat.
 * Each change of the key raises the group's epoch by one, and messages and wrapped secrets carry
 * the epoch they belong to. The tests play people against a new server each time and use
 * interceptors to delay, lose or forge single requests. To act as a cheating member they go past
 * the session, straight to the channel or the server's API. Whether a key really arrived is often
 * checked from a new device, which has only what the server stores.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { deriveAuthPassword, deriveGroupRoomKey } from '../../protocol/crypto/derive';
import { encryptString } from '../../protocol/crypto/texts';
import type { KeyRequest, User } from '../../protocol/records';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import { Failure, ServerRefusal } from '../../src/core/failure';
import { wrapSecret } from '../../src/core/session/keys/wraps';
import { type InterceptedPerson, registerIntercepted } from '../testing/session/interceptor';
import { Person, prepare } from '../testing/session/person';

vi.mock('../../protocol/crypto/derive', async (load) =>
  (await import('../testing/session/quickKeys')).quicken(await load()),
);

/**
 * Appears in place of a message for which the device has no fitting key.
 */
const LOCKED = '🔒 [Зашифрованное сообщение]';
const NO_KEY = 'Не найден ключ шифрования';

let server: TestServer;
let people: Person[];

beforeEach(async () => {
  server = await startTestServer();
  people = [];
});
afterEach(async () => {
  for (const person of people) person.close();
  await server.close();
});

/**
 * The type keeps the number of names, so a test that asks for three people can take three apart
 * without checking for undefined. They register at the same time but come back in the order of the
 * names.
 */
async function arrive<Names extends string[]>(...names: Names) {
  const arrived = await Promise.all(names.map((name) => registerIntercepted(server, name)));
  people.push(...arrived);
  return arrived as { [Name in keyof Names]: InterceptedPerson };
}

async function openGroup(owner: Person, ...others: Person[]): Promise<string> {
  const { room } = await owner.session.createRoom('Поход', 'text', []);
  // One after the other, each guest having found the room before the next is invited.
  for (const other of others) await invite(owner, room.id, other);
  return room.id;
}

async function invite(host: Person, roomId: string, guest: Person) {
  if (guest.state.user) await host.session.inviteToRoom(roomId, guest.state.user);
  await guest.findsRoom('Поход');
}

async function reads(person: Person, roomId: string, ...texts: string[]) {
  await person.opens(roomId);
  await person.sees(...texts);
}

const keyEpochOf = (person: Person, roomId: string) => person.state.rooms.find(({ id }) => id === roomId)?.keyEpoch;
const untilEpoch = (person: Person, roomId: string, keyEpoch: number) =>
  person.until(`epoch ${keyEpoch}`, () => keyEpochOf(person, roomId) === keyEpoch);
/** Whether this device still has to change the key of some group. */
const owesRotation = ({ id, device }: Person) =>
  device.environment.storage.names().includes(`qel_owed_rotations_${id}`);
/** Own copies are stored in the background. */
const untilCopyStored = ({ id }: Person, roomId: string) =>
  expect
    .poll(() => server.rows('SELECT encryptedCode FROM members WHERE userId = ? AND roomId = ?', id, roomId))
    .not.toEqual([{ encryptedCode: '' }]);

/**
 * Made from the name, so a test can derive the same wrong key again and write a message that fits
 * it.
 */
const wrongSecretOf = ({ username }: Person) => `a wrong secret of ${username}`;

/** Past the session, which seals everything with the right key. */
const write = ({ channel, id }: Person, roomId: string, text: string) =>
  channel.emitWithAck('message:send', { roomId, senderId: id, type: 'text', text, keyEpoch: 1 });

/** What a member with ill intent can send: a wrap that opens, with a secret that nobody else has. */
async function wrapWrongSecret(host: Person, roomId: string, guest: Pick<User, 'publicKeyJwk'>) {
  // Wraps with the host's real master key and private key, so the guest can open the result. Only
  // the secret inside is wrong, which can't be seen from the wrap itself.
  const content = await host.device.environment.vault.loadMasterKeyFromVault();
  if (content.state !== 'found') throw new Error('No master key');
  const owner = { masterKey: content.key, encryptedPrivateKey: host.state.user?.encryptedPrivateKey };
  return wrapSecret(owner, roomId, wrongSecretOf(host), guest.publicKeyJwk);
}

async function inviteWithWrongSecret(host: Person, roomId: string, guest: Person) {
  // Goes to the server directly, since the session would send the true secret.
  const encryptedCodeForTarget = await wrapWrongSecret(host, roomId, guest.state.user ?? { publicKeyJwk: '' });
  const { server: access } = host.device.environment;
  await access.apiFetch(`/api/rooms/${roomId}/invite`, { targetUserId: guest.id, encryptedCodeForTarget });
}

/** The liar answers whoever asks for a key, and is always faster than the others. */
function answerFirst(liar: InterceptedPerson, wrap: typeof wrapWrongSecret, ...others: InterceptedPerson[]) {
  const access = liar.device.environment.server;
  // Fetches the open requests for a key as the liar and answers each with a wrap of the given
  // kind.
  const lie = async () => {
    const { requests } = await access.apiFetch<{ requests: KeyRequest[] }>('/api/rooms/key-requests');
    for (const { roomId, userId, publicKeyJwk } of requests) {
      const encryptedCodeForTarget = await wrap(liar, roomId, { publicKeyJwk });
      // Sent without a keyEpoch, unlike the answers of the liar's session. By that the interceptor
      // below tells them apart and refuses only the session's.
      await access.apiFetch(`/api/rooms/${roomId}/rekey`, { targetUserId: userId, encryptedCodeForTarget });
    }
  };
  // The session itself is honest.
  liar.transport.intercept = ({ path, body }) =>
    path.endsWith('/rekey') && body.keyEpoch ? Response.json({ error: 'Нет' }, { status: 409 }) : undefined;
  // When one of the others asks who needs a key, the lies go out first, and only then does the
  // question reach the server. So the liar wins without a race.
  for (const { transport } of others) {
    transport.intercept = async ({ path }) => {
      if (path.endsWith('/key-requests')) await lie();
      return undefined;
    };
  }
}

/** What a developer does for somebody who has forgotten the password: no key of before opens anything for them. */
async function renewPassword(
  { id, username }: Pick<Person, 'id' | 'username'>,
  password: string,
  developer: Person,
): Promise<Person> {
  // Only the server's table can make somebody a developer here, and the request below is made in
  // that role.
  server.rows('UPDATE users SET isDev = 1 WHERE id = ?', developer.id);
  const newAuthHash = await deriveAuthPassword(password);
  await developer.device.environment.server.apiFetch(`/api/dev/users/${id}/password`, { newAuthHash });
  // The person arrives on a new device with the new password, and so without the keys of the old
  // one.
  const renewed = await Person.arrive(server, 'login', username, { password });
  people.push(renewed);
  return renewed;
}

describe('a group whose key changes', () => {
  test('stays closed to who was removed, whatever reaches them, and open to those who remain', async () => {
    const [anna, boris, clara] = await arrive('anna', 'boris', 'clara');
    const roomId = await openGroup(anna, boris, clara);
    await anna.session.sendText(roomId, 'раньше');

    // Cut before the removal, so Clara's device hears nothing of it and keeps what it had.
    clara.line.cut();
    expect(await anna.session.kickMember(roomId, clara.id)).toEqual({ keyRotated: true });
    await anna.session.sendText(roomId, 'теперь');
    await untilEpoch(boris, roomId, 2);
    await boris.session.sendText(roomId, 'ответ');
    for (const member of [anna, boris]) await reads(member, roomId, 'раньше', 'теперь', 'ответ');
    // The first text was written under epoch 1. The removal made it 2, and both later texts carry
    // that, also the one from Boris, who didn't change the key himself.
    expect(['раньше', 'теперь', 'ответ'].map((text) => anna.message(text).keyEpoch)).toEqual([1, 2, 2]);

    const history = await anna.device.environment.server.apiFetch(`/api/rooms/${roomId}/messages`);
    // Hands Clara the history that Anna gets, as if the server had let her in by mistake. All else
    // fails for her, so she has only her old key, which opens the first of the three texts.
    clara.transport.intercept = ({ path }) => (path.endsWith('/messages') ? Response.json(history) : 'no connection');
    clara.line.mend();
    const { messages } = await clara.session.loadMessages(roomId);
    expect(messages.map(({ text }) => text)).toEqual(['раньше', LOCKED, LOCKED]);
  });

  test('leaves no more behind than its messages need, however often it changes', async () => {
    const [anna, boris] = await arrive('anna', 'boris');
    const roomId = await openGroup(anna, boris);
    const rotate = async (times: number) => {
      // Each round changes the key without removing anybody, as the removal handed over does
      // nothing.
      for (let count = 0; count < times; count += 1) await anna.session.rotateAfterRemoval(roomId, async () => {});
    };
    await prepare([anna, boris], async () => {
      await anna.session.sendText(roomId, 'раньше');
      await rotate(4);
      await anna.session.sendText(roomId, 'потом');
      await rotate(180);
      await anna.session.sendText(roomId, 'теперь');
    });
    // The group starts at 1 and its key changes 4 and then 180 times, which makes 185. The three
    // texts lie under the epochs 1, 5 and 185.
    await untilEpoch(boris, roomId, 185);
    await untilCopyStored(boris, roomId);
    // Counts the secrets that the device keeps in its vault, which needs the master key to list
    // them.
    const secrets = async ({ device: { environment } }: Person) => {
      const content = await environment.vault.loadMasterKeyFromVault();
      const codes = await environment.vault.loadRoomCodes(content.state === 'found' ? content.key : null);
      return Object.keys(codes).length;
    };
    const newDevice = await boris.signInElsewhere();
    people.push(newDevice);
    for (const member of [anna, boris, newDevice]) {
      await reads(member, roomId, 'раньше', 'потом', 'теперь');
      // Fewer than the 185 epochs there have been, although the three texts, among them the very
      // first, can still be read.
      await expect.poll(() => secrets(member)).toBeLessThan(110);
    }
    const [history] = server.rows(
      'SELECT length(encryptedKeyHistory) AS length FROM members WHERE userId = ?',
      boris.id,
    );
    // What the server keeps for Boris has to stay small as well, since a new device starts from
    // it.
    expect(history?.length).toBeLessThan(8000);
  });

  test('gives a member who was left out no key to write with, until another member shares it', async () => {
    const [anna, boris, clara] = await arrive('anna', 'boris', 'clara');
    const roomId = await openGroup(anna, boris, clara);
    await anna.session.sendText(roomId, 'раньше');
    const members = await anna.session.roomMembers(roomId);
    // Anna gets a list in which Boris has no public key, so she can't wrap the new secret for him
    // when Clara is removed.
    const withoutKey = members.map((member) => (member.id === boris.id ? { ...member, publicKeyJwk: '' } : member));
    // Requests for a key are hidden from Anna too. Otherwise her session would help Boris before
    // the test has seen him without the key.
    anna.transport.intercept = ({ path }) => {
      if (path.endsWith('/members')) return Response.json({ members: withoutKey });
      return path.endsWith('/key-requests') ? Response.json({ requests: [] }) : undefined;
    };
    await anna.session.kickMember(roomId, clara.id);
    await untilEpoch(boris, roomId, 2);
    await reads(boris, roomId, 'раньше');
    // Boris knows of epoch 2 but has no secret for it. Writing with the old key would let Clara
    // read along, so it has to fail.
    await expect(boris.session.sendText(roomId, 'тайна')).rejects.toThrow(NO_KEY);

    anna.transport.intercept = () => undefined;
    // Makes Anna look again, this time at the true requests, and she shares the secret with Boris.
    anna.session.refresh();
    await untilCopyStored(boris, roomId);
    await anna.session.sendText(roomId, 'новое');
    await boris.sees('раньше', 'новое');
    // Proves that the shared secret and the older one are both stored on the server and not just
    // in Boris's first browser.
    const newDevice = await boris.signInElsewhere();
    people.push(newDevice);
    await reads(newDevice, roomId, 'раньше', 'новое');
  });

  test.each([
    ['the server is away', () => 'no connection' as const],
    ['the answer holds no list', () => Response.json({ members: [] })],
  ])('does not change while nobody knows the members, but later: %s', async (_, answer) => {
    const [anna, boris] = await arrive('anna', 'boris');
    const roomId = await openGroup(anna, boris);
    anna.transport.intercept = ({ path }) => (path.endsWith('/members') ? answer() : undefined);
    // The removal itself succeeds. Only the new key is missing, and the device notes that it still
    // owes one.
    expect(await anna.session.kickMember(roomId, boris.id)).toEqual({ keyRotated: false });
    expect(anna.transport.sentTo('/rotate-key')).toHaveLength(0);

    anna.transport.intercept = () => undefined;
    // The debt is paid without anybody asking for it, as soon as the list of members can be had
    // again.
    await expect.poll(() => owesRotation(anna)).toBe(false);
    await anna.reconnect();
    await anna.session.sendText(roomId, 'привет');
    await reads(anna, roomId, 'привет');
    // Epoch 2 and a single request: the reconnection has not changed the key a second time.
    expect([anna.message('привет').keyEpoch, anna.transport.sentTo('/rotate-key').length]).toEqual([2, 1]);
  });

  test('changes again when its answer was lost, since nobody knows how it ended', async () => {
    const [anna, boris, clara] = await arrive('anna', 'boris', 'clara');
    const roomId = await openGroup(anna, boris, clara);
    // The server does change the key, to epoch 2, but Anna can't know that.
    anna.transport.intercept = ({ path }) => (path.endsWith('/rotate-key') ? 'no answer' : undefined);
    expect(await anna.session.kickMember(roomId, clara.id)).toEqual({ keyRotated: false });

    anna.transport.intercept = () => undefined;
    await anna.reconnect();
    // From 1 to 2 with the lost answer, and to 3 with the repetition. The secret of epoch 2 may
    // not be relied on, since Anna was never told that it counts.
    await untilEpoch(anna, roomId, 3);
    await anna.session.sendText(roomId, 'после');
    await reads(boris, roomId, 'после');
    expect(boris.message('после').keyEpoch).toBe(3);
  });

  test.each([
    ['changes also when the answer to the removal was lost', new Failure('Нет связи'), 2],
    ['changes also when a proxy gave up waiting for the removal', new ServerRefusal('Ошибка', 504, false), 2],
    ['stays when the removal was refused', new ServerRefusal('Нельзя', 403), 1],
  ])('%s', async (_, problem, keyEpoch) => {
    const [anna] = await arrive('anna');
    const roomId = await openGroup(anna);
    // The failure of the removal comes back unchanged, whatever happens to the key.
    await expect(anna.session.rotateAfterRemoval(roomId, () => Promise.reject(problem))).rejects.toBe(problem);
    // The rows that expect epoch 2 leave a debt behind, because the person may be gone already.
    // The one that expects 1 leaves none, as a clear refusal means that nobody was removed.
    expect(owesRotation(anna)).toBe(keyEpoch > 1);
    await anna.reconnect();
    await untilEpoch(anna, roomId, keyEpoch);
    await anna.session.sendText(roomId, 'привет');
    await reads(anna, roomId, 'привет');
    expect(anna.message('привет').keyEpoch).toBe(keyEpoch);
  });
});

describe('an invitation', () => {
  test('goes out for the newest key, also when that changes on the way', async () => {
    const [anna, boris, clara, dora] = await arrive('anna', 'boris', 'clara', 'dora');
    const roomId = await openGroup(anna, boris, clara);
    // Catches the first invitation on its way and has Anna remove Clara meanwhile. The invitation
    // then reaches the server with the secret of epoch 1, while the group is at 2 already.
    boris.transport.intercept = async ({ path }) => {
      if (!path.endsWith('/invite')) return undefined;
      boris.transport.intercept = () => undefined;
      await anna.session.kickMember(roomId, clara.id);
      return undefined;
    };
    await invite(boris, roomId, dora);
    await anna.session.sendText(roomId, 'привет');
    await reads(dora, roomId, 'привет');
    // The session has noticed that the first one was outdated and has sent another with the secret
    // of epoch 2.
    expect(boris.transport.sentTo('/invite').map(({ keyEpoch }) => keyEpoch)).toEqual([1, 2]);
  });

  test('never lets an own copy of an old key overwrite a newer one', async () => {
    const [anna, boris, clara] = await arrive('anna', 'boris', 'clara');
    const roomId = await openGroup(anna, clara);
    // The same trick with the copy that Boris stores for himself after joining: the key changes
    // while his copy of the old one is on the way.
    boris.transport.intercept = async ({ path }) => {
      if (!path.endsWith('/save-encrypted-code')) return undefined;
      boris.transport.intercept = () => undefined;
      await anna.session.kickMember(roomId, clara.id);
      return undefined;
    };
    await invite(anna, roomId, boris);
    await untilCopyStored(boris, roomId);
    // The outdated copy was followed by one for the new key. A new device can open the latest text
    // only if that one has stayed.
    expect(boris.transport.sentTo('/save-encrypted-code').map(({ keyEpoch }) => keyEpoch)).toEqual([1, 2]);
    await anna.session.sendText(roomId, 'новое');
    const newDevice = await boris.signInElsewhere();
    people.push(newDevice);
    await reads(newDevice, roomId, 'новое');
  });

  test('holds, whatever another member sends after it', async () => {
    const [anna, boris, dora] = await arrive('anna', 'boris', 'dora');
    const roomId = await openGroup(anna, boris);
    // Dora is away while both invitations are sent, so she finds only what the server has kept of
    // them.
    dora.line.cut();
    if (dora.state.user) await anna.session.inviteToRoom(roomId, dora.state.user);
    // The honest invitation came first. A second one for the same person is refused, so it can't
    // put a wrong secret in its place.
    await expect(inviteWithWrongSecret(boris, roomId, dora)).rejects.toThrow('Этот человек уже в беседе');
    await anna.session.sendText(roomId, 'привет');
    dora.line.mend();
    await dora.findsRoom('Поход');
    await reads(dora, roomId, 'привет');
  });

  test('with a wrong secret is mended as soon as somebody else writes, also on the screen', async () => {
    const [anna, boris, dora] = await arrive('anna', 'boris', 'dora');
    const roomId = await openGroup(anna, boris);
    await inviteWithWrongSecret(boris, roomId, dora);
    await dora.findsRoom('Поход');
    await dora.opens(roomId);
    // Too long to test a key with.
    const letter = 'письмо '.repeat(200).trim();
    // With the wrong secret Dora can't read this text, and its length keeps it from being used as
    // a test of the key.
    await anna.session.sendText(roomId, letter);
    await dora.sees(LOCKED);
    // A short text can be tried against the key. It shows Dora's device that its secret is wrong,
    // and after the right one has come, the long letter opens too.
    await anna.session.sendText(roomId, 'привет');
    await dora.sees(letter, 'привет');
    // Anna can read the answer, so Dora now writes with the key of the group and not with the
    // false one.
    await dora.session.sendText(roomId, 'ответ');
    await reads(anna, roomId, letter, 'привет', 'ответ');
  });

  test('reaches people without a key, who get the secret once they have one', async () => {
    const [anna, boris] = await arrive('anna', 'boris');
    const roomId = await openGroup(anna);
    // Anna's session sees a person without a public key and has nothing to wrap the secret with,
    // so the invitation goes out with no code.
    if (boris.state.user) await anna.session.inviteToRoom(roomId, { ...boris.state.user, publicKeyJwk: '' });
    expect(anna.transport.sentTo('/invite')[0]?.encryptedCodeForTarget).toBe('');
    // On the server Boris does have a public key. When Anna's session looks again, it finds him
    // waiting and sends him the secret.
    anna.session.refresh();
    await untilCopyStored(boris, roomId);
    // Otherwise a late answer would put an old secret over a newer one.
    expect(anna.transport.sentTo('/rekey')[0]?.keyEpoch).toBe(1);
    await anna.session.sendText(roomId, 'вот');
    await reads(boris, roomId, 'вот');
  });
});

describe('a member who means harm', () => {
  test.each([
    ['a wrong key', wrapWrongSecret],
    ['a text that no key opens', async () => 'e2ee:v1:AAAA:AAAA'],
  ])('cannot take the group from its owner, who has a new password, with %s', async (_, wrap) => {
    const [anna, boris, vlad] = await arrive('anna', 'boris', 'vlad');
    const roomId = await openGroup(anna, boris, vlad);
    await anna.session.sendText(roomId, 'раньше');
    // Vlad's own text is sealed with his wrong secret. His key therefore opens one message of the
    // group, which makes it look less false than one that opens nothing.
    await write(vlad, roomId, await encryptString(await deriveGroupRoomKey(wrongSecretOf(vlad)), 'это я'));
    answerFirst(vlad, wrap, boris);
    const { id, username } = anna;
    // Twice, since each new password leaves the owner without keys again and gives Vlad another
    // chance to answer first.
    for (const password of ['a new password', 'another one']) {
      const renewed = await renewPassword({ id, username }, password, boris);
      // The text from before opens and Vlad's stays closed, so the owner has ended up with the
      // true key.
      await reads(renewed, roomId, 'раньше', LOCKED);
      await untilCopyStored(renewed, roomId);
    }
    // One false answer over both renewals: after the first he got no second chance.
    expect(vlad.transport.sentTo('/rekey').filter(({ keyEpoch }) => !keyEpoch)).toHaveLength(1);
  });

  test('cannot make good keys look bad, nor others send them without end', async () => {
    const [anna, boris, vlad, dora] = await arrive('anna', 'boris', 'vlad', 'dora');
    const roomId = await openGroup(anna, boris, vlad);
    // No key opens this text, so it could cast doubt on the good key that Dora is about to get.
    await write(vlad, roomId, 'e2ee:v1:AAAA:AAAA');
    await invite(boris, roomId, dora);
    await untilCopyStored(dora, roomId);
    // Five more after the first, which makes the six closed texts that Dora sees below.
    for (const letter of 'BCDEF') await write(vlad, roomId, `e2ee:v1:AAAA:AAA${letter}`);
    await anna.session.sendText(roomId, 'привет');
    await reads(dora, roomId, ...Array(6).fill(LOCKED), 'привет');
    // Adds up how often the three honest people refused a key. Fewer than three for six bad texts
    // means that not every one of them starts a new round.
    const asked = [anna, boris, dora].flatMap(({ transport }) => transport.sentTo('/refuse-key'));
    expect(asked.length).toBeLessThan(3);
  });

  test('cannot take the key from a newcomer by writing more than all the others', async () => {
    const [anna, boris, vlad, dora] = await arrive('anna', 'boris', 'vlad', 'dora');
    const roomId = await openGroup(anna, boris, vlad);
    await anna.session.sendText(roomId, 'раньше');
    // With Anna away, Dora can't get help from the owner.
    anna.line.cut();
    // Sixty texts that no key opens, each different: adding 10 gives the endings 10 to 69, all of
    // them two digits long.
    await Promise.all(Array.from({ length: 60 }, (_, index) => write(vlad, roomId, `e2ee:v1:AAAA:AA${index + 10}`)));
    await invite(boris, roomId, dora);
    await untilCopyStored(dora, roomId);
    // Writing needs a key, so this fails if the flood has made Dora give hers up.
    await dora.session.sendText(roomId, 'я тут');
  });

  test('cannot take the key from a newcomer with one text while the owner is away', async () => {
    const [anna, boris, vlad, dora] = await arrive('anna', 'boris', 'vlad', 'dora');
    const roomId = await openGroup(anna, boris, vlad);
    // Has to be written before Vlad's line is cut, as it goes over his connection.
    await write(vlad, roomId, 'e2ee:v1:AAAA:AAAA');
    for (const { line } of [anna, vlad]) line.cut();
    await invite(boris, roomId, dora);
    // Vlad's text is the only one to test the key with, so Dora does refuse it once. But nobody
    // has a better one, and she has to be able to write with it all the same.
    await expect.poll(() => dora.transport.sentTo('/refuse-key')).toHaveLength(1);
    await dora.session.sendText(roomId, 'я тут');
    await reads(boris, roomId, LOCKED, 'я тут');
    const newDevice = await dora.signInElsewhere();
    people.push(newDevice);
    // The key has to reach Dora's next device too, although it was in doubt.
    for (const device of [dora, newDevice]) await reads(device, roomId, LOCKED, 'я тут');
    anna.line.mend();
    // Once the owner is back, Dora has her own copy stored on the server.
    await untilCopyStored(dora, roomId);
  });

  test('cannot make others look at the key again and again', async () => {
    const [anna, vlad, dora] = await arrive('anna', 'vlad', 'dora');
    const roomId = await openGroup(anna, vlad);
    await vlad.session.sendText(roomId, 'привет');
    await invite(vlad, roomId, dora);
    await reads(dora, roomId, 'привет');
    for (const letter of 'ABCDEFGH') {
      await write(vlad, roomId, `e2ee:v1:AAAA:AAA${letter}`);
      // Each loading is an occasion to look at the key again. Eight bad texts with eight loadings
      // may cause three looks at most.
      await dora.session.loadMessages(roomId);
    }
    expect(dora.transport.sentTo('/key-proofs').length).toBeLessThan(4);
    await anna.session.sendText(roomId, 'и я');
    // The bad texts haven't kept Dora from storing her copy in the end.
    await untilCopyStored(dora, roomId);
  });
});
