/*
 * Checks with which key a text leaves, and in which order, when a group's key changes or the
 * connection breaks. The simulated server has a room list with a key epoch and a counter of
 * refusals, which together play a group that has moved on to a newer key. Sent texts are really
 * decrypted with the secret of the epoch on their label, so a wrong label or a wrong key shows up.
 * Each test starts with `connect`, which waits until the session knows epoch 3.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import { decryptString } from '../../../../protocol/crypto/texts';
import type { OutgoingMessage } from '../../../../protocol/records';
import { createSession } from '../assembly/createSession';
import { compact, wide } from '../layoutPolicy';
import type { Session } from '../session';
import { createQuietPlace } from '../testing/quietPlace';
import { anna, makeMessage, makeRoom } from '../testing/testRecords';

const secretOf = (keyEpoch: number) => `the secret of epoch ${keyEpoch}`;
const read = async (text: string, keyEpoch = 0) => decryptString(await deriveGroupRoomKey(secretOf(keyEpoch)), text);

let place: Awaited<ReturnType<typeof createQuietPlace>>;
let session: Session;
/** How many messages the server still refuses, since the group has a newer key. */
let refusals: number;

const sent = () => place.sentMessages();
/**
 * Changes only what the server will answer. The session goes on with the old epoch until it
 * fetches the list again, and that delay is what several tests rely on.
 */
const changeKey = (keyEpoch: number) =>
  place.answers.set('/api/rooms', () => ({ rooms: [makeRoom('group', { keyEpoch })] }));
const until = (keyEpoch: number) => expect.poll(() => session.store.getState().rooms[0]?.keyEpoch).toBe(keyEpoch);

beforeEach(async () => {
  place = await createQuietPlace(anna);
  // The secrets of 2, 3 and 4 are on the device from the start, so a change of epoch never fails
  // for want of a key.
  await place.knowSecrets(Object.fromEntries([2, 3, 4].map((keyEpoch) => [`group:${keyEpoch}`, secretOf(keyEpoch)])));
  refusals = 0;
  place.answers.set('message:send', () => {
    // With `refusals` at 1 the first send brings it to 0 and is refused, the second brings it to
    // -1 and is accepted. At 0 the first one already passes.
    refusals -= 1;
    return refusals < 0 ? { ok: true } : { ok: false, isKeyOutdated: true };
  });
  changeKey(3);
  session = createSession(place.environment, compact);
});
afterEach(() => session.dispose());

async function connect() {
  await session.start();
  place.connect();
  await until(3);
}

it('seals a text with the newest key, and labels it so, though the key changes meanwhile', async () => {
  const { vault } = place.environment;
  const { loadRoomCodes } = vault;
  let findKey = () => {};
  const found = new Promise<void>((resolve) => (findKey = resolve));
  // Looking up a key now hangs until `findKey` is called. This leaves time for the room to move to
  // epoch 4 while the text, begun under epoch 3, is still unsealed.
  vault.loadRoomCodes = (key) => found.then(() => loadRoomCodes(key));
  await connect();
  const sending = session.sendText('group', 'Привет');
  changeKey(4);
  session.refresh();
  await until(4);
  findKey();
  await sending;
  expect(sent().map(({ keyEpoch }) => keyEpoch)).toEqual([4]);
  expect(await read(sent()[0]?.text ?? '', 4)).toBe('Привет');
});

it('seals a text again when the room got a new key on the way', async () => {
  await connect();
  // The session isn't told, so the first attempt still carries epoch 3 and is refused; the second
  // carries 4.
  changeKey(4);
  refusals = 1;
  await session.sendText('group', 'Привет');
  expect(sent().map(({ keyEpoch }) => keyEpoch)).toEqual([3, 4]);
  expect(await Promise.all(sent().map(({ text, keyEpoch }) => read(text, keyEpoch)))).toEqual(['Привет', 'Привет']);
});

it('keeps refused texts on the device, and ahead of later ones, until the new key is there', async () => {
  const kept = () => {
    place.clock.pass(50); // until it is stored
    return JSON.parse(place.storage.getItem('qel_unsent_anna') ?? '[]').map(({ text }: OutgoingMessage) => text);
  };
  await connect();
  // With the room list held back, the session can't learn of the new key, and the refused texts
  // have to wait.
  const lists = place.hold('/api/rooms');
  refusals = 2;
  const first = [session.sendText('group', 'раз'), session.sendText('group', 'два')];
  await expect.poll(() => lists.count()).toBe(1);
  await place.settle();
  // Both texts have been refused and are still stored. The second did not wait for the first one's
  // answer: with the same old key it could only be refused as well.
  expect([kept(), refusals]).toEqual([['раз', 'два'], 0]);
  const later = session.sendText('group', 'три');
  await lists.answer(0, { rooms: [makeRoom('group', { keyEpoch: 4 })] });
  await Promise.all([...first, later]);

  // Five sends: two sealed with epoch 3 and refused, then all three with epoch 4. The later text
  // may not slip in ahead of the two that wait.
  expect(await Promise.all(sent().map(({ text, keyEpoch }) => read(text, keyEpoch)))).toEqual([
    ...['раз', 'два'],
    ...['раз', 'два', 'три'],
  ]);
  expect(kept()).toEqual([]);
});

it('seals a text again that had waited for the connection', async () => {
  await connect();
  session.setPolicy(wide);
  place.breakConnection();
  // Resolves although there is no connection: the text is waiting on the device, and goes out only
  // after `connect`.
  await session.sendText('group', 'Привет');
  refusals = 1;
  place.connect();
  await expect.poll(() => sent()).toHaveLength(2);
});

// In the first case the connection returns right after `sendText` is called, while the third text
// is still being sealed. In the second it is back before that text is written, with the first two
// perhaps still on their way.
it.each(['sealed while the connection returns', 'written right after'])(
  'a text %s stays behind those that waited',
  async (moment) => {
    await connect();
    session.setPolicy(wide);
    place.breakConnection();
    await session.sendText('group', 'раз');
    await session.sendText('group', 'два');
    if (moment === 'written right after') place.connect();
    void session.sendText('group', 'три');
    if (moment !== 'written right after') place.connect();
    await expect.poll(() => sent()).toHaveLength(3);
    expect(await Promise.all(sent().map(({ text }) => read(text, 3)))).toEqual(['раз', 'два', 'три']);
  },
);

// The room is at epoch 3, but the message was written under 2 and keeps that label, so its new
// text has to be readable with the secret of 2.
it('seals a changed text for the epoch of its message', async () => {
  place.answers.set('/api/rooms/group/messages/m1', () => ({ message: makeMessage('m1', { keyEpoch: 2 }) }));
  await connect();
  await session.editMessage('group', 'm1', 'Иначе');
  expect(await read(String(place.sentTo('/api/messages/m1')[0]?.text), 2)).toBe('Иначе');
});
