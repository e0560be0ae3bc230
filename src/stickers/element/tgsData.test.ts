/*
 * Loads stickers through loadTgsAnimationData with a faked `fetch`, and checks unpacking,
 * cleaning, failures and what the cache keeps. Counting the calls of `fetch` shows whether a text
 * came from the cache. The cache is shared by the whole module, so it is emptied after each test.
 */
import { gzipSync } from 'node:zlib';
import { afterEach, expect, test, vi } from 'vitest';
import { clearAnimationJsonCache } from './animationJsonCache';
import { animation, fill, shapeLayer, square } from './testing/animations';
import { loadTgsAnimationData } from './tgsData';

/**
 * The cleaner leaves `fonts` behind, so their absence in the result proves that it ran.
 */
const STICKER = animation([shapeLayer(square, fill)], { fonts: {} });
const MIB = 1024 * 1024;

/**
 * Makes a new Response for each call, because a body can be read only once.
 */
function serve(body: string | Buffer, status = 200) {
  const bytes = new Uint8Array(Buffer.from(body));
  return vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response(bytes, { status }));
}

afterEach(() => {
  vi.restoreAllMocks();
  clearAnimationJsonCache();
});

// Level 0 stores without compressing, so that body stays above 20,000 bytes. The padding is
// spaces, which JSON allows at its end.
test.each([
  ['compressed', gzipSync(STICKER)],
  ['compressed, in many chunks', gzipSync(STICKER.padEnd(20_000), { level: 0 })],
  ['plain', STICKER],
])('loads and cleans a sticker that is %s', async (_, body) => {
  serve(body);
  const data = await loadTgsAnimationData('/a.tgs');
  expect(data).toMatchObject({ layers: [shapeLayer(square, fill)] });
  expect(data).not.toHaveProperty('fonts');
});

// The padding exceeds the limit by a single byte. Compressed it is tiny, so the size has to be
// checked while unpacking.
test.each([
  ['a missing file', '', 404, 'Failed to load .tgs sticker'],
  ['broken gzip', gzipSync(STICKER).subarray(0, 30), 200, undefined],
  ['more than 16 MiB unpacked', gzipSync(STICKER.padEnd(16 * MIB + 1)), 200, 'too large'],
  ['more than 16 MiB plain', STICKER.padEnd(16 * MIB + 1), 200, 'too large'],
])('fails for %s, and tries again the next time', async (_, body, status, message) => {
  serve(body, status);
  // Without a message, as for broken gzip, any error will do.
  await expect(loadTgsAnimationData('/a.tgs')).rejects.toThrow(message);
  serve(STICKER);
  await expect(loadTgsAnimationData('/a.tgs')).resolves.toHaveProperty('layers');
});

test('one download serves every player, and none sees what another did to its data', async () => {
  const fetch = serve(STICKER);
  // Empties the first player's layers. If both shared one object, the second would find 0 layers
  // instead of 1.
  Object.assign(await loadTgsAnimationData('/a.tgs'), { layers: [] });
  expect(await loadTgsAnimationData('/a.tgs')).toHaveProperty('layers.length', 1);
  expect(fetch).toHaveBeenCalledTimes(1);
});

test('a download that outlasts the clearing of the cache is not kept', async () => {
  const fetch = serve(STICKER);
  const late = loadTgsAnimationData('/a.tgs');
  // The download is still under way here. Its text goes into the cache that it started with, so
  // the next load has to fetch again.
  clearAnimationJsonCache();
  await late;
  await loadTgsAnimationData('/a.tgs');
  expect(fetch).toHaveBeenCalledTimes(2);
});

test('a full cache forgets the sticker that was used longest ago', async () => {
  const fetch = serve(animation([{ nm: 'A'.repeat(9 * MIB) }]));
  // Each text has a little over 9 MiB characters, so two fit into the 24 MiB and three don't.
  // Using `/a` again makes `/b` the oldest, `/c` pushes `/b` out, and the last `/b` is fetched a
  // second time.
  for (const url of ['/a', '/b', '/a', '/c', '/a', '/b']) await loadTgsAnimationData(url);
  expect(fetch.mock.calls.flat()).toEqual(['/a', '/b', '/c', '/b']);
});
