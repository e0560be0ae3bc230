/*
 * Checks which addresses count as GIFs, and how downloads are shared, cached and repeated, by
 * counting or scripting the calls of a stubbed `fetch`. The cache belongs to the module and
 * outlasts a test, so each test that downloads uses addresses of its own.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { fetchGifBytes, isGifUrl, MAX_CACHE_ENTRIES, MAX_CACHE_ENTRY_BYTES } from './gifBytes';

afterEach(() => {
  vi.unstubAllGlobals();
});

function serve(size = 20) {
  // A new response for each call, as a body can be read only once.
  const fetch = vi.fn(async (_url: string) => new Response(new Uint8Array(size)));
  vi.stubGlobal('fetch', fetch);
  return fetch;
}

it.each([
  ['/uploads/a.GIF?v=1#top', true],
  ['/uploads/a.gif ', true],
  ['/uploads/a.png?from=b.gif', false],
  ['/uploads/a.gifv', false],
  [undefined, false],
])('%s is a GIF: %s', (url, expected) => {
  expect(isGifUrl(url)).toBe(expected);
});

it('downloads once, and forgets the least recently used', async () => {
  const fetch = serve();
  await Promise.all([fetchGifBytes('/0'), fetchGifBytes('/0')]);
  for (let index = 1; index < MAX_CACHE_ENTRIES; index += 1) await fetchGifBytes(`/${index}`);
  // The cache is full here. Reading /0 makes /1 the oldest entry, which /new pushes out, so only
  // /new and /1 are downloaded.
  for (const url of ['/0', '/new', '/0', '/1']) await fetchGifBytes(url);
  expect(fetch.mock.calls.slice(MAX_CACHE_ENTRIES).flatMap(([url]) => url)).toEqual(['/new', '/1']);
});

it('hands out a very large file without keeping it', async () => {
  const fetch = serve(MAX_CACHE_ENTRY_BYTES + 1);
  expect((await fetchGifBytes('/large'))?.length).toBe(MAX_CACHE_ENTRY_BYTES + 1);
  await fetchGifBytes('/large');
  expect(fetch).toHaveBeenCalledTimes(2);
});

it('does not remember failures, and asks again when the stored copy is refused', async () => {
  // The 404 and the six bytes, too few for a GIF, each use up one call. The third call takes two
  // fetches: the rejected one, then the repeat without `force-cache`.
  serve()
    .mockResolvedValueOnce(new Response('There is no such picture', { status: 404 }))
    .mockResolvedValueOnce(new Response('GIF89a'))
    .mockRejectedValueOnce(new TypeError('Failed to fetch'));
  expect(await fetchGifBytes('/flaky')).toBeNull();
  expect(await fetchGifBytes('/flaky')).toBeNull();
  expect(await fetchGifBytes('/flaky')).toHaveLength(20);
});
