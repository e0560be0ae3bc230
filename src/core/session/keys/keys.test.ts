/*
 * Runs a whole session of Anna's against a scripted server and judges its keys from outside: by
 * what the device sends, shows, stores and refuses. Before each test she gets a new key pair and a
 * new device. A test then puts secrets and answers in place, calls `start`, and lets `reload`
 * change what the server says of the rooms. What she writes is opened with keys derived here from
 * the expected secret or from the other person's side, so a session that merely agrees with itself
 * would not pass. Much of its work goes on in the background, hence the polling.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import { deriveDmSharedKey, generateUserEcdhKeyPair } from '../../../../protocol/crypto/keyPair';
import { computeSafetyNumber } from '../../../../protocol/crypto/safetyNumber';
import { decryptString, encryptString, openSealed } from '../../../../protocol/crypto/texts';
import { MAX_KEY_REQUESTS } from '../../../../protocol/limits';
import type { OwnUser } from '../../../../protocol/records';
import { normalizeOwnUser } from '../../../../protocol/user';
import { createSession } from '../assembly/createSession';
import { compact } from '../layoutPolicy';
import type { Session } from '../session';
import { createQuietPlace, quietMasterKey } from '../testing/quietPlace';
import { makeMessage, makeRoom } from '../testing/testRecords';

/**
 * The text shown in place of a message that no key opens. `NO_KEY` is only a part of an error's
 * message, which is enough for `toThrow` with a string.
 */
const LOCKED = '🔒 [Зашифрованное сообщение]';
const NO_KEY = 'Не найден ключ шифрования';
const SECRET = 'the secret of the group';

/**
 * The key pair is made anew with each call: the same id twice gives one person with two different
 * public keys, which the tests of a changed peer and of the safety numbers rely on.
 */
async function makePerson(id: string, masterKey = deriveGroupRoomKey(`master key of ${id}`)) {
  return {
    masterKey: await masterKey,
    user: normalizeOwnUser({ id, ...(await generateUserEcdhKeyPair(await masterKey)) }),
  };
}
type Person = Awaited<ReturnType<typeof makePerson>>;

/** The key that the two people share, from the side of the first. */
async function sharedKey(own: Person, other: OwnUser, context: string) {
  // ECDH gives both people the same key, so a test can take Boris's side to open what Anna's
  // device sealed, or to seal what it should open. The context must be the same on both sides: the
  // chat's id, or `invite:` and the room's id.
  const key = await deriveDmSharedKey(own.masterKey, own.user.encryptedPrivateKey, other.publicKeyJwk, context);
  if (!key) throw new Error('The two have no key');
  return key;
}

let place: Awaited<ReturnType<typeof createQuietPlace>>;
let session: Session;
let anna: Person;
let boris: Person;

// Anna gets the master key that the quiet place works with, since her private key and her own
// copies of secrets are sealed with it. She must exist before the device, which is made for her
// record.
beforeEach(async () => {
  [anna, boris] = await Promise.all([makePerson('anna', quietMasterKey), makePerson('boris')]);
  await takeNewDevice();
});
afterEach(() => session.dispose());

/**
 * Anna and her keys stay, but storage, vault, scripted answers and the log of requests are new. A
 * test that calls this in its middle must therefore set its secrets and answers again. The very
 * first call has no session to dispose of.
 */
async function takeNewDevice() {
  session?.dispose();
  place = await createQuietPlace(anna.user);
  session = createSession(place.environment, compact);
}

/** Signs Anna in, and gives her these rooms. */
async function start(...rooms: object[]) {
  serve(...rooms);
  await session.start();
  place.connect();
  await listed();
}

/**
 * Each record is laid over the defaults of a room with the id `group`. So `{}` stands for that
 * group, and a record with another `id` adds a further room.
 */
function serve(...rooms: object[]) {
  const records = rooms.map((room) => ({ ...makeRoom('group'), ...room }));
  place.answers.set('/api/rooms', () => ({ rooms: records }));
}

/**
 * The phase is "ready" already from the load before. Only a higher count of requests shows that
 * the new records were asked for, and without that wait `listed` could return at once with the old
 * ones.
 */
async function reload(...rooms: object[]) {
  const before = place.countRequests('/api/rooms');
  serve(...rooms);
  session.refresh();
  await expect.poll(() => place.countRequests('/api/rooms')).toBeGreaterThan(before);
  await listed();
}

/**
 * The list can be ready while work that it set off still goes on, such as storing own copies;
 * `settle` gives that its time.
 */
async function listed() {
  await expect.poll(() => session.store.getState().roomsPhase).toBe('ready');
  await place.settle();
}

/** What Anna's device makes of a text, as it travels. */
async function write(roomId = 'group'): Promise<string> {
  // Rejects when the session finds no key or refuses the room, and then nothing has been sent.
  // That is what the tests with `rejects` look at.
  await session.sendText(roomId, 'привет');
  return place.sentMessages().at(-1)?.text ?? '';
}

/**
 * The key is derived here from the secret alone, without the session. Note that the check sends a
 * real message, which then counts in `sentMessages`.
 */
async function expectSecret(secret: string, roomId = 'group') {
  expect(await decryptString(await deriveGroupRoomKey(secret), await write(roomId))).toBe('привет');
}

/** A message of Boris, as Anna's device shows it. */
async function read(text: string, fields = {}) {
  // It is the first room of the list that is read, so a test with several rooms must put the one
  // it means in front. `fields` can override the defaults, also with `undefined`, to take away a
  // label such as `keyEpoch`.
  const roomId = session.store.getState().rooms[0]?.id ?? '';
  place.answers.set(`/api/rooms/${encodeURIComponent(roomId)}/messages`, () => ({
    messages: [makeMessage('m1', { roomId, text, ...fields })],
  }));
  const { messages } = await session.loadMessages(roomId);
  return messages[0];
}

/**
 * A function, so that each round of a poll counts the requests anew.
 */
const saves = () => place.sentTo('/api/rooms/group/save-encrypted-code');
/**
 * Boris wraps the secret for Anna under the context of this one room. The id must be that of the
 * record it is spread into, or her device derives another key and cannot open it.
 */
const invitation = async (roomId = 'group') => ({
  invitedEncryptedCode: await encryptString(await sharedKey(boris, anna.user, `invite:${roomId}`), SECRET),
  inviterPublicKeyJwk: boris.user.publicKeyJwk,
});

describe('a group whose key has changed', () => {
  beforeEach(async () => {
    await place.knowSecrets({ 'group:1': SECRET, 'group:2': 'the next secret' });
    await start({ keyEpoch: 2 });
  });

  // Without a label the current epoch comes first, then 1, then the known ones from the newest
  // down: here 2, then 1. The key of epoch 2 leaves the text locked, that of epoch 1 opens it, and
  // the result carries the 1 so that files and edits find the same key.
  it('shows what older clients wrote without naming an epoch', async () => {
    const text = await encryptString(await deriveGroupRoomKey(SECRET), 'давно');
    expect(await read(text, { keyEpoch: undefined })).toMatchObject({ text: 'давно', keyEpoch: 1 });
  });

  // The event names no epoch, and message `m0`, which could tell it, was never loaded. The
  // question can only be read by trying the room's keys as for an unlabelled message.
  it('shows the votes of an old poll, also when its message is not here', async () => {
    const questions: string[] = [];
    session.onMessageChange((change) => 'pollData' in change && questions.push(change.pollData.question));
    const question = await encryptString(await deriveGroupRoomKey(SECRET), 'Куда едем?');
    const pollData = JSON.stringify({ id: 'p', question, options: [] });
    place.receive('poll:updated', { roomId: 'group', messageId: 'm0', pollId: 'p', pollData });
    await expect.poll(() => questions).toEqual(['Куда едем?']);
  });
});

describe('an invitation', () => {
  // Boris's side opens the wrap with a context spelled out here. If the session changed its own
  // context, both its halves would still fit together, but other clients could no longer open what
  // it sends.
  it('is wrapped under the context that every other client expects', async () => {
    await place.knowSecrets({ 'group:1': SECRET });
    await start({});
    await session.inviteToRoom('group', boris.user);
    const wrap = String(place.sentTo('/api/rooms/group/invite')[0]?.encryptedCodeForTarget);
    expect(await openSealed(await sharedKey(boris, anna.user, 'invite:group'), wrap)).toBe(SECRET);
  });

  it('opens quickly after many changes of the key, which a stranger could make as well', async () => {
    const earlierCodes = [];
    for (let keyEpoch = 1; keyEpoch <= 30; keyEpoch += 1) earlierCodes.push({ keyEpoch, ...(await invitation()) });
    // The spy starts only after the 31 wraps are made, for these derive keys too. All of them
    // share one peer key and one context, so one shared key opens them all; a derivation for each
    // wrap would exceed the limit of ten.
    const derive = vi.spyOn(crypto.subtle, 'deriveBits');
    await start({ ...(await invitation()), keyEpoch: 31, earlierCodes });
    await expect.poll(() => saves().length).toBe(1);
    expect(derive.mock.calls.length).toBeLessThan(10);
    derive.mockRestore();
  });

  // A `Set` compares keys by identity. One entry after three files opened at the same time means
  // that they shared one derivation, not that they got three equal keys. The second load brings
  // the same invitation and must not store the copy again.
  it('is opened once, whoever asks, and stored once as an own copy', async () => {
    const keys = new Set<unknown>();
    place.environment.transfer.downloadAndDecryptFile = async ({ roomKey }) => {
      keys.add(roomKey);
      return new Blob();
    };
    const room = await invitation();
    await start(room);
    await Promise.all(
      ['a', 'b', 'c'].map((name) => session.openFile(makeMessage('m1', { fileUrl: `/uploads/${name}` }))),
    );
    expect(keys.size).toBe(1);
    await reload(room);
    await expectSecret(SECRET);
    expect(saves()).toHaveLength(1);
  });

  // The count goes 1, 2, 2: the refused try, its repetition with the next load, and a third load
  // that has nothing left to store. `settle` lets the first try fail completely before the answer
  // changes; otherwise the repetition could meet it still under way.
  it('is stored with the next load of the rooms when the first try failed', async () => {
    const room = await invitation();
    place.answers.set('/api/rooms/group/save-encrypted-code', () => Promise.reject(new Error('offline')));
    await start(room);
    await expect.poll(() => saves()).toHaveLength(1);
    await place.settle();
    place.answers.delete('/api/rooms/group/save-encrypted-code');
    await reload(room);
    await expect.poll(() => saves()).toHaveLength(2);
    await reload(room);
    await expectSecret(SECRET);
    expect(saves()).toHaveLength(2);
  });

  // The first record has no secret, and whatever asks with it hangs at the vault. The invitation
  // arrives during that wait. Once the vault opens, the empty result for the older record must not
  // stand for the newer one, or the last message would stay locked.
  it('opens although somebody still asks with the record of before', async () => {
    const { vault } = place.environment;
    const { loadRoomCodes } = vault;
    // The executor of a promise runs at once, so `openVault` is the real `resolve` before the
    // session starts; the empty function only gives the variable a first value.
    let openVault = () => {};
    const opened = new Promise<void>((resolve) => (openVault = resolve));
    vault.loadRoomCodes = (key) => opened.then(() => loadRoomCodes(key));
    await start({});
    const text = await encryptString(await deriveGroupRoomKey(SECRET), 'привет');
    await reload({ ...(await invitation()), lastMessage: makeMessage('m1', { text }) });
    openVault();
    await expect.poll(() => session.store.getState().rooms[0]?.lastMessage?.text).toBe('привет');
  });
});

describe('a server that wants to read along', () => {
  /** The server lists these requests for keys, and these members for each room. */
  function askForKeys(requests: object[], members: Person[]) {
    for (const roomId of ['group', 'trap', 'notes']) {
      place.answers.set(`/api/rooms/${roomId}/members`, () => ({ members: members.map(({ user }) => user) }));
    }
    place.answers.set('/api/rooms/key-requests', () => ({ requests }));
  }
  /** This server goes on asking: who got a key may get it several times. */
  const answered = (roomId: string) =>
    new Set(place.sentTo(`/api/rooms/${roomId}/rekey`).map(({ targetUserId }) => targetUserId));
  // The id and the public key come from two records, so a request can name one person with the key
  // of another.
  const request = (roomId: string, { id: userId }: OwnUser, { publicKeyJwk }: OwnUser) => ({
    roomId,
    userId,
    publicKeyJwk,
  });

  // Four requests must fail, each for its own reason: Eve is no member, Boris is one but with
  // another key, the bot is a member but a bot, and `elsewhere` is not among Anna's rooms. Dora's
  // valid request comes last, so her answer shows that the others had their turn.
  it('gets no secret for a bot, nor for a person or a key that the member list does not hold', async () => {
    const [dora, eve] = await Promise.all([makePerson('dora'), makePerson('eve')]);
    await place.knowSecrets({ 'group:1': SECRET });
    const bot = { ...eve, user: { ...eve.user, id: 'bot', isBot: true } };
    const forged = [
      request('group', eve.user, eve.user),
      request('group', boris.user, eve.user),
      request('group', bot.user, bot.user),
      request('elsewhere', boris.user, eve.user),
    ];
    askForKeys([...forged, request('group', dora.user, dora.user)], [boris, bot, dora]);
    await start({});
    await expect.poll(() => answered('group')).toEqual(new Set(['dora']));
    expect(answered('elsewhere').size).toBe(0);
  });

  // The private key is sealed with the master key, just like an own copy of a room's secret, so it
  // opens as one. Taken for the secret of `trap`, it would go out to Eve with the next request for
  // that room's key.
  it('gets no private key by storing it as the secret of a room', async () => {
    const eve = await makePerson('eve');
    await place.knowSecrets({ 'group:1': SECRET });
    askForKeys([request('trap', eve.user, eve.user), request('group', eve.user, eve.user)], [eve]);
    await start({}, { id: 'trap', encryptedCode: anna.user.encryptedPrivateKey });
    await expect.poll(() => answered('group')).toEqual(new Set(['eve']));
    expect(answered('trap').size).toBe(0);
  });

  // On the first device the room was once listed as the saved notes, so their secret is known when
  // the same copy turns up under type `text` or in the room `trap`. The group beside them still
  // has to answer Eve, which proves that requests are handled at all.
  it('gets no secret of the saved notes, whatever it calls them, on a new device neither', async () => {
    const eve = await makePerson('eve');
    const oldCopy = await encryptString(anna.masterKey, 'the secret of the notes');
    const notes = { id: 'notes', type: 'saved', encryptedCode: oldCopy };
    const expectKept = async (...rooms: object[]) => {
      // In this order: once the group's key has gone out, the others would have gone too.
      askForKeys(
        ['notes', 'trap', 'group'].map((roomId) => request(roomId, eve.user, eve.user)),
        [eve],
      );
      await reload({}, ...rooms);
      await expect.poll(() => answered('group')).toEqual(new Set(['eve']));
      expect([answered('notes').size, answered('trap').size]).toEqual([0, 0]);
    };

    await place.knowSecrets({ 'group:1': SECRET });
    await start({}, notes);
    const copies = () => place.sentTo('/api/rooms/notes/save-encrypted-code');
    await expect.poll(copies).toHaveLength(1);
    await expectSecret('the secret of the notes', 'notes');
    await expectKept({ ...notes, type: 'text' }, { id: 'trap', encryptedCode: oldCopy });

    // The new device has never seen these notes listed as such and has no memory of the kind. All
    // it gets is the copy that the first device stored, and from that alone it must tell that the
    // secret is personal.
    const { encryptedCode } = copies()[0] ?? {};
    await takeNewDevice();
    await place.knowSecrets({ 'group:1': SECRET });
    await start({});
    await expectKept({ ...notes, type: 'text', encryptedCode }, { id: 'trap', encryptedCode });
  });

  it('gets no secret of the saved notes through the record of a group in daily use', async () => {
    const eve = await makePerson('eve');
    const personal = 'the secret of the notes\n';
    const encryptedCode = await encryptString(anna.masterKey, personal);
    const notes = { id: 'notes', type: 'saved', encryptedCode };
    // Opens the wraps sent to Eve from her own side. It matters here which secret went out, not
    // just whether one did.
    const given = async (roomId: string) => {
      const key = await sharedKey(eve, anna.user, `invite:${roomId}`);
      const wraps = place.sentTo(`/api/rooms/${roomId}/rekey`).map((sent) => String(sent.encryptedCodeForTarget));
      return new Set(await Promise.all(wraps.map((wrap) => openSealed(key, wrap))));
    };

    await place.knowSecrets({ 'group:1': SECRET });
    await start({}, notes);
    askForKeys([request('group', eve.user, eve.user)], [eve]);
    // The group's record now offers the secret of the notes as an own copy. It is validly sealed
    // with Anna's master key, but epoch 1 already has a secret, and that one must go on being
    // handed out and sealing her messages.
    await reload({ encryptedCode }, notes);
    await expect.poll(() => given('group')).toEqual(new Set([SECRET]));
    await expectSecret(SECRET);

    // An earlier version has let it take the place of the group's own.
    const kinds = JSON.stringify({ trap: 'group' });
    // Both the kind and the wrong secret must lie on the device before the session starts. Now
    // `trap` counts as a group and holds a secret for its epoch, so only the secret itself can
    // show that it must not be handed out.
    await takeNewDevice();
    place.storage.setItem('qel_room_kinds_anna', kinds);
    await place.knowSecrets({ 'group:1': SECRET, 'trap:1': personal });
    askForKeys(
      ['trap', 'group'].map((roomId) => request(roomId, eve.user, eve.user)),
      [eve],
    );
    await start({}, notes, { id: 'trap' });
    await expect.poll(() => given('group')).toEqual(new Set([SECRET]));
    expect(await given('trap')).toEqual(new Set());
    // The wrong secret must not block the room for good: a copy with another one takes its place,
    // although the epoch is the same.
    await reload({}, notes, { id: 'trap', encryptedCode: await encryptString(anna.masterKey, 'its own secret') });
    await expectSecret('its own secret', 'trap');
  });

  // Anyone with a key pair can wrap an invitation, so for the notes only a copy sealed with Anna's
  // master key counts. Even such a copy cannot replace the secret already held for the epoch:
  // after "the secret of some group" arrives, the first one still seals.
  it('cannot choose the key of the saved notes', async () => {
    const notes = { id: 'notes', type: 'saved' };
    await start({ ...notes, ...(await invitation('notes')) });
    await expect(write('notes')).rejects.toThrow(NO_KEY);
    await reload({ ...notes, encryptedCode: await encryptString(anna.masterKey, 'the secret of the notes') });
    await expectSecret('the secret of the notes', 'notes');
    await reload({ ...notes, encryptedCode: await encryptString(anna.masterKey, 'the secret of some group') });
    await expectSecret('the secret of the notes', 'notes');
    await reload({ ...notes, type: 'dm', dmPeer: boris.user });
    await expect(write('notes')).rejects.toThrow('Сервер больше не считает этот чат вашим «Избранным»');
  });

  // The invitation is genuine and its secret would open, so only the remembered kind of the room
  // speaks against it. Reading is refused like writing, or whoever knows that secret could put
  // words into Boris's mouth.
  it('cannot make a group of a direct chat, not even after a sign-out', async () => {
    await start({ id: 'chat', type: 'dm', dmPeer: boris.user });
    const disguised = { id: 'chat', type: 'text', ...(await invitation('chat')) };
    await reload(disguised);
    await expect(write('chat')).rejects.toThrow('Сервер больше не считает этот чат личным');
    expect((await read(await encryptString(await deriveGroupRoomKey(SECRET), 'от Бориса')))?.text).toBe(LOCKED);

    // Signs in again on the same place: user, token and master key are put back by hand, and a new
    // session starts without any memory. The kind of the chat can then only come from the device's
    // storage.
    session.logout();
    const { storage, vault } = place.environment;
    storage.setItem('qel_user', JSON.stringify(anna.user));
    storage.setItem('qel_auth_token', 'the next token');
    await vault.saveMasterKeyToVault(anna.masterKey);
    session.dispose();
    session = createSession(place.environment, compact);
    await start(disguised);
    await expect(write('chat')).rejects.toThrow('Сервер больше не считает этот чат личным');
    // Covers the whole test: neither of the two refused texts has left the device in any form.
    expect(place.sentMessages()).toEqual([]);
  });

  it.each([
    ['a direct chat', { type: 'dm' }],
    ['the saved notes', { type: 'saved' }],
  ])('cannot make %s of a group, whose members would read it', async (_, disguise) => {
    const eve = await makePerson('eve');
    await start(await invitation());
    // The device must have held the group's secret first. A room that is merely listed as a group
    // is not remembered as one, so the later change of type would contradict nothing.
    await expectSecret(SECRET);
    await reload({ ...disguise, dmPeer: eve.user });
    await expect(write()).rejects.toThrow('Сервер больше не считает этот чат беседой');
    // The refusal lasts only as long as the record contradicts the remembered kind. As soon as the
    // room is a group again, its secret works as before.
    await reload({ encryptedCode: await encryptString(anna.masterKey, SECRET) });
    await expectSecret(SECRET);
  });

  // The copy is sealed with the right master key, but the members of the group know its secret too
  // and could read the notes. The notes must stay without a key, and the group must keep its own.
  it('cannot offer the secret of a group for new notes', async () => {
    const encryptedCode = await encryptString(anna.masterKey, SECRET);
    await start({ encryptedCode });
    await expectSecret(SECRET);
    place.answers.set('/api/rooms/saved', () => ({ room: { ...makeRoom('notes'), type: 'saved', encryptedCode } }));
    await session.openSavedMessages();
    await expect(write('notes')).rejects.toThrow(NO_KEY);
    await expectSecret(SECRET);
  });

  it('cannot hide from the safety numbers that it has exchanged all keys', async () => {
    // Boris gets the quiet place's master key here because he, too, runs a session of his own.
    const [borisHere, eve, mallory] = await Promise.all([
      makePerson('boris', quietMasterKey),
      makePerson('eve'),
      makePerson('mallory'),
    ]);
    /** With the keys that the server names as the own one and as the other person's. */
    const numberOf = async ({ user }: Person, { publicKeyJwk }: OwnUser, peer: OwnUser) => {
      const { environment } = await createQuietPlace({ ...user, publicKeyJwk });
      const device = createSession(environment, compact);
      await device.start();
      const number = await device.safetyNumber(peer.publicKeyJwk);
      device.dispose();
      return number;
    };

    const honest = await numberOf(anna, anna.user, borisHere.user);
    expect(honest).toMatch(/^(\d{5} ){11}\d{5}$/);
    expect(await numberOf(borisHere, borisHere.user, anna.user)).toBe(honest);
    // Clients of before took the own key from the record.
    expect(await computeSafetyNumber(borisHere.user.publicKeyJwk, anna.user.publicKeyJwk)).toBe(honest);
    // Anna's server names Eve's key as hers and Mallory's as that of Boris; his names Mallory's as
    // his and Eve's as hers. Taken from the records, both numbers would come from the pair Eve and
    // Mallory and agree. With the own half from the private key, Anna compares herself with
    // Mallory and Boris himself with Eve, so the numbers differ.
    const annas = await numberOf(anna, eve.user, mallory.user);
    expect(await numberOf(borisHere, mallory.user, eve.user)).not.toBe(annas);
  });

  // A direct chat's key has the chat's id as its context, so a chat called `invite:room-1` would
  // share its key with invitations to `room-1`. The second chat shows that other ids with colons
  // work as usual.
  it('gets no direct chat whose messages would pass for invitations', async () => {
    await start(
      { id: 'invite:room-1', type: 'dm', dmPeer: boris.user },
      { id: 'dm:anna:boris', type: 'dm', dmPeer: boris.user },
    );
    const key = await sharedKey(boris, anna.user, 'dm:anna:boris');
    expect(await decryptString(key, await write('dm:anna:boris'))).toBe('привет');
    await expect(write('invite:room-1')).rejects.toThrow(NO_KEY);
  });

  // The plain code is taken for epoch 1 and seals there. At epoch 2 it must not serve, neither
  // from memory nor when the record repeats it, since those who left with the old key would read
  // on.
  it.each([
    ['is gone from the record', undefined],
    ['still stands in the record', 'the plain code'],
  ])('cannot keep a plain code beyond its epoch when it %s', async (_, code) => {
    await start({ code: 'the plain code' });
    await expectSecret('the plain code');
    await reload({ keyEpoch: 2, code });
    await expect(write()).rejects.toThrow(NO_KEY);
  });

  // A plain code counts only where the record has nothing better. `invited` uses its invitation
  // instead, `copied` passes off an unsealed text as an own copy, `damaged` has a wrap that
  // doesn't open and must not fall back to the code, and only `old` has nothing but the code.
  it('cannot slip in a secret of its own', async () => {
    const code = 'chosen by the server';
    await start(
      { id: 'invited', ...(await invitation('invited')), code },
      { id: 'copied', encryptedCode: code },
      { id: 'damaged', invitedEncryptedCode: 'e2ee:v1:AAAA:AAAA', inviterPublicKeyJwk: boris.user.publicKeyJwk, code },
      { id: 'old', code },
    );
    await expectSecret(SECRET, 'invited');
    await expect(write('copied')).rejects.toThrow(NO_KEY);
    await expect(write('damaged')).rejects.toThrow(NO_KEY);
    await expectSecret(code, 'old');
  });
});

// A stored secret without an epoch counts as that of epoch 1. The room is at epoch 2, so it opens
// the message labelled 1, while writing fails rather than seal with an outdated key.
it.each([
  ['of the first epoch', { 'group:1': SECRET }],
  ['that an older client left without its epoch', { group: SECRET }],
])('a secret %s opens what is old, and never seals anything newer', async (_, secrets) => {
  await place.knowSecrets(secrets);
  await start({ keyEpoch: 2 });
  const text = await encryptString(await deriveGroupRoomKey(SECRET), 'давно');
  expect(await read(text, { keyEpoch: 1 })).toMatchObject({ text: 'давно', keyEpoch: 1 });
  await expect(write()).rejects.toThrow(NO_KEY);
});

// No listed room is called `unused`, yet its secret stays, for a missing room alone is no proof
// that it is gone. Only the event about `left` removes an entry; the exact comparison at the end
// shows that it takes nothing else along.
it('secrets that an older client left on the device stay until their rooms are gone', async () => {
  const stored = async () => place.environment.vault.loadRoomCodes(await quietMasterKey);
  await place.knowSecrets({ unused: 'an old secret', left: 'another old secret' });
  await start({ code: 'a new secret' }, { id: 'left' });
  const kept = { unused: 'an old secret', 'group:1': 'a new secret' };
  await expect.poll(stored).toMatchObject({ ...kept, left: 'another old secret' });
  place.receive('room:deleted', { roomId: 'left' });
  await expect.poll(stored).toEqual(kept);
});

// Of the epochs 1 to 150 the newest hundred, 51 to 150, stay in any case, and 7 because the server
// still needs it. That leaves 101 entries; 1 to 6 and 8 to 50 go. Epoch 1000 is needed but unknown
// here, and adds nothing.
it('the device forgets only old secrets that the server calls unneeded, and never the newest hundred', async () => {
  const numbers = Array.from({ length: 150 }, (_, index) => index + 1);
  await place.knowSecrets(Object.fromEntries(numbers.map((epoch) => [`group:${epoch}`, `secret ${epoch}`])));
  await start({ keyEpoch: 150, neededEpochs: [7, 1000] });
  const stored = async () => Object.keys(await place.environment.vault.loadRoomCodes(anna.masterKey));
  const kept = [7, ...numbers.slice(-100)].map((epoch) => `group:${epoch}`);
  await expect.poll(async () => (await stored()).sort()).toEqual(kept.sort());
});

// The chat keeps its id and its peer's id; only the public key changes. A key remembered by the
// chat's id alone would go on opening the old text and sealing new ones that Boris can no longer
// read.
it('a direct chat follows the key of its peer', async () => {
  const chatWith = ({ user }: Person) => ({ id: 'chat', type: 'dm', dmPeer: user });
  const writes = async (person: Person) => encryptString(await sharedKey(person, anna.user, 'chat'), 'привет');
  await start(chatWith(boris));
  const before = await writes(boris);
  expect((await read(before))?.text).toBe('привет');

  const renewed = await makePerson('boris', deriveGroupRoomKey('a new master key'));
  await reload(chatWith(renewed));
  expect((await read(before))?.text).toBe(LOCKED);
  expect((await read(await writes(renewed)))?.text).toBe('привет');
  expect(await decryptString(await sharedKey(renewed, anna.user, 'chat'), await write('chat'))).toBe('привет');
  // Direct chats have no epochs, so a label would name a key that doesn't exist.
  expect(place.sentMessages().at(-1)).not.toHaveProperty('keyEpoch');
});

// The failure must come before the request: otherwise the server would already have made a room
// for which this device cannot store a secret.
it('without the master key, nothing is made that needs it later', async () => {
  place.environment.vault.loadMasterKeyFromVault = async () => ({ state: 'unreadable' });
  await start();
  await expect(session.openSavedMessages()).rejects.toThrow(NO_KEY);
  expect(place.countRequests('/api/rooms/saved')).toBe(0);
});

it('no members are loaded for somebody whose public key is none: the list may be long, and the request stays', async () => {
  // Has the form of a public key, but its coordinates are far too short for P-256. So it passes a
  // check of the fields and fails only when the key is really imported.
  const point = JSON.stringify({ kty: 'EC', crv: 'P-256', x: 'AAAA', y: 'AAAA' });
  const hopeless = ['no key', '{}', point].map((publicKeyJwk) => ({ roomId: 'flood', userId: 'eve', publicKeyJwk }));
  const hopeful = { roomId: 'group', userId: 'boris', publicKeyJwk: boris.user.publicKeyJwk };
  place.answers.set('/api/rooms/key-requests', () => ({ requests: [...hopeless, hopeful] }));
  place.answers.set('/api/rooms/group/members', () => ({ members: [boris.user] }));
  // `flood` has a secret to give, so its absence cannot be the reason why no members are loaded.
  // Its requests also stand before the valid one, whose answer shows that they were passed over.
  await place.knowSecrets({ 'group:1': SECRET, 'flood:1': 'the secret of the flood' });
  await start({}, { id: 'flood' });
  await expect.poll(() => place.sentTo('/api/rooms/group/rekey').length).toBeGreaterThan(0);
  expect(place.countRequests('/api/rooms/flood/members')).toBe(0);
});

it('many who wait for a key get it one page after the other, and nobody else is loaded for that', async () => {
  const { publicKeyJwk } = boris.user;
  // Makes four full pages and a last one of five. The server lists only those still waiting, so
  // each page appears once the one before has been answered.
  const length = 4 * MAX_KEY_REQUESTS + 5;
  const members = Array.from({ length }, (_, index) => ({ ...boris.user, id: `member${index}` }));
  const answered = () => new Set(place.sentTo('/api/rooms/group/rekey').map(({ targetUserId }) => targetUserId));
  place.answers.set('/api/rooms/group/members', () => ({ members }));
  place.answers.set('/api/rooms/key-requests', () => {
    const open = members.filter(({ id }) => !answered().has(id)).slice(0, MAX_KEY_REQUESTS);
    return { requests: open.map(({ id }) => ({ roomId: 'group', userId: id, publicKeyJwk })) };
  });
  const apiFetch = vi.spyOn(place.environment.server, 'apiFetch');
  await place.knowSecrets({ 'group:1': SECRET });
  await start({});
  await expect.poll(() => answered().size).toBe(members.length);
  const rest = members.slice(-5).map(({ id }) => id);
  // The last page must ask for its five people by id, not for the whole list of members.
  expect(apiFetch).toHaveBeenCalledWith(`/api/rooms/group/members?${new URLSearchParams({ userIds: rest.join() })}`);
});

describe('the key for a bot', () => {
  const PATH = '/api/rooms/group/bots/bot/key';

  it('is the newest secret, also when the hand-over crosses a change of the key', async () => {
    const bot = await makePerson('bot');
    await place.knowSecrets({ 'group:1': SECRET, 'group:2': 'the next secret' });
    await start({});
    // The key changes while the first hand-over is under way: the server moves the room to epoch
    // 2, swaps its own answer and refuses with 409. The session has to load the rooms again and
    // repeat the hand-over with the secret of epoch 2; sending the old wrap again would leave the
    // bot with an outdated key.
    place.answers.set(PATH, () => {
      serve({ keyEpoch: 2 });
      place.answers.set(PATH, () => ({ bot: { id: 'bot' } }));
      return Response.json({ error: 'Ключ беседы уже сменился' }, { status: 409 });
    });
    expect(await session.shareKeyWithBot('group', bot.user)).toEqual({ id: 'bot' });
    const [first, second] = place.sentTo(PATH);
    expect([first?.keyEpoch, second?.keyEpoch]).toEqual([1, 2]);
    const key = await sharedKey(bot, anna.user, 'invite:group');
    expect(await openSealed(key, String(second?.encryptedCodeForTarget))).toBe('the next secret');
  });

  // Each missing piece has its own message: no secret for the room, no public key at all, and a
  // key from which nothing can be derived. The count at the end shows that all three fail before
  // anything is sent.
  it('is not sent without a secret or without a usable key of the bot', async () => {
    const { user } = await makePerson('bot');
    await place.knowSecrets({ 'group:1': SECRET });
    await start({}, { id: 'keyless' });
    const { canShareRoomKey, shareKeyWithBot } = session;
    expect([await canShareRoomKey('group'), await canShareRoomKey('keyless')]).toEqual([true, false]);
    await expect(shareKeyWithBot('keyless', user)).rejects.toThrow('Не найден локальный E2EE-ключ');
    await expect(shareKeyWithBot('group', { ...user, publicKeyJwk: '' })).rejects.toThrow('Отсутствует публичный ключ');
    await expect(shareKeyWithBot('group', { ...user, publicKeyJwk: '{}' })).rejects.toThrow('Не удалось вычислить');
    expect(place.countRequests(PATH)).toBe(0);
  });
});
