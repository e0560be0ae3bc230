/*
 * Drives the gallery routes over HTTP against a server started afresh for each test, with two
 * registered people. The helpers add, remove and arrange return the profileMedia that the server
 * answers with, so a test compares whole arrangements, while upload keeps the full answer for
 * checking refusals. Whether a file still exists is judged by fetching its path.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { fileForm, STICKER_FILES } from '../testing/stickerFiles';
import { type Device, register } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

let server: TestServer;
let anna: Device;
let boris: Device;

beforeEach(async () => {
  server = await startTestServer();
  [anna, boris] = await Promise.all([register(server, 'anna'), register(server, 'boris')]);
});
afterEach(async () => {
  for (const device of [anna, boris]) device.leave();
  await server.close();
});

/**
 * The owner is the uploading device unless a third argument names somebody else, as the test of a
 * foreign profile does.
 */
const upload = (query = '', device = anna, ownerId = device.id) =>
  device.call('POST', `/api/users/${ownerId}/gallery${query}`, fileForm('media', STICKER_FILES.gif));
const add = async (query = '', device = anna): Promise<string[]> =>
  (await upload(query, device)).body.user.profileMedia;
const remove = async (url: string, query = '') =>
  (await anna.call('DELETE', `/api/users/${anna.id}/gallery?url=${encodeURIComponent(url)}${query}`)).body.user
    .profileMedia;
const arrange = async (profileMedia: unknown[]) =>
  (await anna.post(`/api/users/${anna.id}/profile`, { profileMedia })).user.profileMedia;
const isServed = async (url: string) => (await fetch(server.url + url, { method: 'HEAD' })).ok;

it('puts a picture into its slot or the first empty one, and never over another', async () => {
  // Slot 2 is filled first, so slots 0 and 1 come back as empty strings before it. After slot 0 is
  // taken, an upload without a slot lands in 1, the first gap.
  const [, , third] = await add('?slot=2');
  const [first] = await add('?slot=0');
  const slots = await add();
  expect(slots).toEqual([first, expect.stringMatching(/^\/uploads\/pic-.*\.gif$/), third]);
  expect((await anna.events()).at(-1)).toMatchObject({ event: 'user:updated', payload: { profileMedia: slots } });

  // In order: a slot that is taken, one past the last index 26, a negative one, and a gallery of
  // another person.
  const refused = [
    await upload('?slot=2'),
    await upload('?slot=27'),
    await upload('?slot=-1'),
    await upload('', boris, anna.id),
  ];
  expect(refused.map(({ status }) => status)).toEqual([409, 400, 400, 403]);
  // Only the three accepted uploads have a row, so a refused one leaves none behind.
  expect(server.rows('SELECT * FROM files')).toHaveLength(3);
});

it('loses no slot when uploads overlap, and refuses the 28th picture', async () => {
  const answers = await Promise.all(Array.from({ length: 28 }, () => upload()));
  expect(answers.filter(({ status }) => status !== 200)).toEqual([
    { status: 400, body: { error: 'Максимум 27 фото в профиле' } },
  ]);
  // A set, because a path stored in two slots would make it smaller than 27.
  expect(new Set((await boris.get(`/api/users/${anna.id}`)).user.profileMedia).size).toBe(27);
});

it('deletes a picture with its file, and closes the gap unless asked to keep it', async () => {
  await add();
  await add();
  const [a = '', b = '', c = ''] = await add();
  // With keepSlot the middle picture becomes an empty slot; the next removal, without it, moves c
  // from index 2 to 1.
  expect(await remove(b, '&keepSlot=1')).toEqual([a, '', c]);
  expect(await remove(a)).toEqual(['', c]);
  expect(await Promise.all([a, b, c].map(isServed))).toEqual([false, false, true]);
  // The slot is kept as empty, but empty slots after the last picture are cut off, and here none
  // is left before them either.
  expect(await remove(c, '&keepSlot=1')).toEqual([]);
});

it('neither takes nor deletes pictures from elsewhere, and lets a left-out one come back', async () => {
  const [own = ''] = await add();
  const [foreign = ''] = await add('', boris);
  const { avatarUrl } = (await anna.post(`/api/users/${anna.id}/avatar`, fileForm('avatar', STICKER_FILES.png))).user;
  // Leaving out a picture keeps its file and its gallery row, which is why it can be named again
  // below.
  expect(await arrange([])).toEqual([]);
  // The foreign picture and the avatar turn into empty slots and keep own at index 2. The empty
  // slot after it is cut off.
  expect(await arrange([foreign, avatarUrl, own, ''])).toEqual(['', '', own]);
  for (const url of [foreign, avatarUrl]) expect(await remove(url)).toEqual(['', '', own]);
  expect(await Promise.all([own, foreign, avatarUrl].map(isServed))).toEqual([true, true, true]);
});

it('keeps only the latest hundred left-out pictures', async () => {
  const leftOut: string[] = [];
  // Old pictures are only dropped during an upload. When the 101st arrives it is in a slot and
  // just 100 are left out, so all 101 outlive the loop, and the next upload drops the first.
  while (leftOut.length < 101) {
    leftOut.push(...(await add()));
    await arrange([]);
  }
  await add();
  expect(await Promise.all(leftOut.slice(0, 2).map(isServed))).toEqual([false, true]);
});
