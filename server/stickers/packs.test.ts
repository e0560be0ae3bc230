/*
 * Tests packs and uploads over HTTP as two people, anna and boris, on a server started afresh for
 * every test. The helpers create and fill packs, and the tests then compare the answers, the
 * listed packs and what is left in `server.uploads()` or the `files` table. The last two matter
 * because a refused or deleted sticker must not leave its file behind.
 */
import { gzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { StickerPack } from '../../protocol/stickers';
import { fileForm, STICKER_FILES } from '../testing/stickerFiles';
import { type Device, nestedLists, register } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

const PACKS = '/api/stickers/packs';

let server: TestServer;
let anna: Device;
let boris: Device;

beforeEach(async () => {
  server = await startTestServer({ devCode: 'code' });
  [anna, boris] = await Promise.all([register(server, 'anna'), register(server, 'boris')]);
});
afterEach(async () => {
  for (const device of [anna, boris]) device.leave();
  await server.close();
});

/**
 * Returns the whole answer, so that tests can also check refusals. Without `bytes` it sends the
 * PNG.
 */
const upload = (device: Device, packId: string, bytes: Uint8Array | string = STICKER_FILES.png) =>
  device.call('POST', `${PACKS}/${packId}/stickers`, fileForm('sticker', bytes, { hasTransparency: '1', emoji: '🐈' }));
const emptyPack = async (device: Device, name: string, isPublic = false): Promise<string> =>
  (await device.post(PACKS, { name, isPublic })).pack.id;
const names = async (device: Device, path = PACKS) =>
  (await device.get(path)).packs.map(({ name }: StickerPack) => name);

async function filledPack(device: Device, name: string, isPublic = false): Promise<string> {
  const id = await emptyPack(device, name, isPublic);
  await upload(device, id);
  return id;
}

it('judges a sticker by its bytes and serves it unchanged to anybody', async () => {
  const packId = await emptyPack(anna, 'Коты');
  const types = [];
  for (const [ending, bytes] of Object.entries(STICKER_FILES)) {
    const { sticker } = (await upload(anna, packId, bytes)).body;
    expect(sticker).toMatchObject({
      packId,
      emoji: '🐈',
      imageUrl: expect.stringMatching(`^/uploads/stk-.{32}\\.${ending}$`),
    });
    // Fetched without a device, so no account is involved.
    const response = await fetch(`${server.url}${sticker.imageUrl}?pack=${packId}`);
    expect(Buffer.from(await response.arrayBuffer())).toEqual(bytes);
    types.push(response.headers.get('content-type'));
  }
  // The same order as the entries of `STICKER_FILES`, since the loop collects one type for each.
  expect(types).toEqual([
    'image/png',
    'image/jpeg',
    'image/gif',
    'image/webp',
    'video/webm',
    'application/x-tgsticker',
  ]);
  // The pack is private and belongs to anna, yet boris can read it because he knows its id.
  const { stickers }: StickerPack = (await boris.get(`${PACKS}/${packId}`)).pack;
  expect(stickers.map(({ mimeType }) => mimeType)).toEqual(types);
});

// The animations each break one rule: no `"layers"`, 17 MiB unpacked where 16 are allowed, about
// two million brackets and commas where one million are, and 100,000 levels where 1000 are. The
// GIF header holds little-endian sizes: 0x2000 by 0x1900 is 8192 by 6400, or 52,428,800 pixels.
it.each([
  ['SVG', '<svg onload="alert(1)"/>', 415],
  ['BMP', 'BM1234\0\0\0\0', 415],
  ['Matroska', Buffer.from('\x1a\x45\xdf\xa3 matroska', 'latin1'), 415],
  ['gzip without layers', gzipSync('{"a":1}'), 415],
  ['gzip that unpacks beyond the limit', gzipSync(`{"layers":[]${' '.repeat(17 << 20)}}`), 415],
  ['an animation of countless values', gzipSync(`{"layers":[${'[],'.repeat(1e6)}[]]}`), 415],
  ['an animation of countless levels', gzipSync(`{"layers":${nestedLists(1e5)}}`), 415],
  ['a few bytes that unpack to 50 megapixels', 'GIF89a\0\x20\0\x19', 413],
  ['more than 10 MiB', Buffer.concat([STICKER_FILES.png, Buffer.alloc(10 << 20)]), 413],
])('refuses %s and keeps no file', async (_, bytes, status) => {
  expect((await upload(anna, await emptyPack(anna, 'Коты'), bytes)).status).toBe(status);
  expect(server.uploads()).toEqual([]);
});

it('unpacks one animation at a time, and lets others in between', async () => {
  const [annas, borises] = [await emptyPack(anna, 'Коты'), await emptyPack(boris, 'Псы')];
  // Valid, and tiny when packed, but it unpacks to 8 MiB, so each check takes noticeable time.
  const large = gzipSync(`{"layers":[${' '.repeat(8 << 20)}]}`);
  let done = 0;
  const many = Array.from({ length: 16 }, () => upload(anna, annas, large).finally(() => (done += 1)));
  // Once one upload is done, the queue is surely in use and the others are still waiting when
  // boris joins.
  await Promise.race(many);
  expect((await upload(boris, borises, large)).status).toBe(200);
  // In plain order of arrival boris would come after all 16. Fewer than ten finished shows that he
  // didn't wait for them.
  expect(done).toBeLessThan(10);
  await Promise.all(many);
});

it('lets only the owner change a pack', async () => {
  const id = await filledPack(anna, 'Коты');
  const before = await anna.get(PACKS);
  const answers = await Promise.all([
    upload(boris, id),
    boris.call('PATCH', `${PACKS}/${id}`, { isPublic: true }),
    boris.call('DELETE', `${PACKS}/${id}`),
    boris.call('DELETE', `/api/stickers/${before.packs[0].stickers[0].id}`),
  ]);
  expect(answers.map(({ status }) => status)).toEqual([403, 403, 403, 403]);
  // The complete list is compared, so a request that was refused but still changed something would
  // show.
  expect(await anna.get(PACKS)).toEqual(before);
});

it('keeps the limits, also when requests overlap', async () => {
  // Two spaces are trimmed to an empty name, and 65 letters are one too many.
  for (const name of ['  ', 'я'.repeat(65)]) expect((await anna.call('POST', PACKS, { name })).status).toBe(400);
  const id = await emptyPack(anna, 'Коты');
  // All 122 run at once, so a limit checked only before an upload's slow steps would let too many
  // in. Exactly 120 files also shows that the two refused ones left none.
  const uploads = await Promise.all(Array.from({ length: 122 }, () => upload(anna, id)));
  expect(uploads.filter(({ status }) => status === 400)).toHaveLength(2);
  expect(server.uploads()).toHaveLength(120);

  // Counts from 1 because a pack exists already: 199 more make 200, and the next is refused.
  for (let count = 1; count < 200; count += 1) await emptyPack(anna, 'Ещё');
  expect((await anna.call('POST', PACKS, { name: 'Лишний' })).status).toBe(400);
});

it('lets an edited copy into a full pack, in place of a sticker of that pack alone', async () => {
  const foreign = (await upload(boris, await emptyPack(boris, 'Псы'))).body.sticker;
  const id = await emptyPack(anna, 'Коты');
  const old = (await upload(anna, id)).body.sticker;
  // Together with `old` these make 120, so the pack is full and only a replacement can enter.
  await Promise.all(Array.from({ length: 119 }, () => upload(anna, id)));
  const replace = (replaces: string, bytes: Uint8Array | string = STICKER_FILES.webp) =>
    anna.call('POST', `${PACKS}/${id}/stickers`, fileForm('sticker', bytes, { replaces }));
  const stored = async () => (await anna.get(`${PACKS}/${id}`)).pack.stickers;

  expect((await replace(foreign.id)).status).toBe(400);
  // The new picture is refused, and the old sticker must still be there afterwards.
  expect((await replace(old.id, 'no picture')).status).toBe(415);
  expect(await stored()).toContainEqual(old);

  const { sticker } = (await replace(old.id)).body;
  // The copy is a new row, so it comes last and doesn't take the old place.
  expect((await stored()).at(-1)).toEqual(sticker);
  expect(await stored()).not.toContainEqual(old);
  // 120 in anna's pack and one in boris's: the replaced file is gone.
  expect(server.rows('SELECT * FROM files')).toHaveLength(121);
});

it('finds public packs that have stickers, newest first, in any letter case', async () => {
  await filledPack(anna, 'Рыжие КОТЫ', true);
  await filledPack(anna, 'Тайные коты');
  await emptyPack(anna, 'Пустые коты', true);
  await filledPack(boris, 'Псы', true);
  // The private pack and the empty public one are both left out.
  expect(await names(boris, '/api/stickers/discover')).toEqual(['Псы', 'Рыжие КОТЫ']);
  expect(await names(boris, '/api/stickers/discover?q=Коты')).toEqual(['Рыжие КОТЫ']);
});

it('lists own packs newest first, then the added ones in their order, until their owner deletes them', async () => {
  const [first, second] = [await filledPack(anna, 'А1'), await filledPack(anna, 'А2')];
  // The second pack is added twice. The repetition succeeds but neither duplicates it nor moves it
  // behind the first.
  for (const id of [second, first, second]) await boris.post(`${PACKS}/${id}/subscribe`);
  await emptyPack(boris, 'Б1');
  await emptyPack(boris, 'Б2');
  expect(await names(boris)).toEqual(['Б2', 'Б1', 'А2', 'А1']);
  expect((await anna.call('POST', `${PACKS}/${first}/subscribe`)).status).toBe(400);

  await anna.call('DELETE', `${PACKS}/${second}`);
  expect(await names(boris)).toEqual(['Б2', 'Б1', 'А1']);
  // Only the file of the first pack remains.
  expect(server.rows('SELECT * FROM files')).toHaveLength(1);
});

it('deletes the packs and gallery pictures of a deleted account', async () => {
  await boris.post(`${PACKS}/${await filledPack(anna, 'Коты')}/subscribe`);
  await anna.post(`/api/users/${anna.id}/gallery`, fileForm('media', STICKER_FILES.png));
  // Empties the profile's media, so that the gallery picture isn't deleted merely as part of the
  // profile.
  await anna.post(`/api/users/${anna.id}/profile`, { profileMedia: [] });
  // Deleting an account is a developer's action, so boris needs the rights first.
  await boris.post('/api/dev/activate', { code: 'code' });
  await boris.call('DELETE', `/api/dev/users/${anna.id}`);
  expect(await names(boris)).toEqual([]);
  expect(server.rows('SELECT * FROM files')).toEqual([]);
});
