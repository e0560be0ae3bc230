/*
 * Checks which addresses get a signature and how long a stored one is used again. The fake fetch
 * in setUp notes the resource and token of a request in signings, then answers with whatever reply
 * holds at that moment, so a test can replace it after setUp. Time stands still unless a test
 * moves seconds.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { createMemoryStorage } from '../native/testing/memoryStorage';
import { createServerAccess } from './serverAccess';
import { createSignedMedia, stripLegacyTokenParam } from './signedMedia';

const home = 'https://qel.example';
let seconds: number;
let reply: () => Response;
const signings = vi.fn<(resource: string, token: string | null) => void>();

beforeEach(() => {
  seconds = 1_800_000_000;
  let count = 0;
  reply = () => Response.json({ mt: `m${++count}`, exp: seconds + 600 });
  signings.mockReset();
});

function setUp(token = 'secret') {
  const server = createServerAccess({
    storage: createMemoryStorage({ qel_auth_token: token }),
    homeUrl: home,
    fetch: async (target, init) => {
      const request = new Request(target, init);
      signings((await request.json()).resource, request.headers.get('Authorization'));
      return reply();
    },
  });
  return { server, media: createSignedMedia(server, { now: () => seconds * 1000 }) };
}

it('signs a file once for everybody who asks, and keeps what else stands in its address', async () => {
  const { media } = setUp();
  const url = '/uploads/stk-1.webp?token=old&w=64&mt=old';
  expect(media.getCachedSignedMediaUrl(url)).toBeNull();

  const signed = `${home}/uploads/stk-1.webp?w=64&mt=m1`;
  // The second call comes before the first is answered and gets the promise already running, so
  // both end in m1.
  expect(await Promise.all([media.getSignedMediaUrl(url), media.getSignedMediaUrl(url)])).toEqual([signed, signed]);
  // The cache key has neither origin nor signatures, here /uploads/stk-1.webp?w=64, so the full
  // address finds what the relative one stored.
  expect(media.getCachedSignedMediaUrl(`${home}${url}`)).toBe(signed);
  expect(signings.mock.calls).toEqual([['/uploads/stk-1.webp', 'Bearer secret']]);
});

// An end of 1,800,000,100 is below 1e12 and counts as seconds; times 1000 it is above and gets
// divided. Without an end the signature lives 120 seconds.
it.each([
  ['seconds', () => ({ mt: 'm', exp: seconds + 100 }), 100],
  ['milliseconds', () => ({ mt: 'm', exp: (seconds + 100) * 1000 }), 100],
  ['nothing', () => ({ token: 'm' }), 120],
])('signs again 45 seconds before the end, when the end comes in %s', async (_, body, life) => {
  const { media } = setUp();
  reply = () => Response.json(body());
  const url = await media.getSignedMediaUrl('/uploads/a');
  expect(url).toBe(`${home}/uploads/a?mt=m`);
  // With a life of 100 the clock moves 54 seconds: 46 are left, more than the margin of 45. One
  // second later 45 are left, which is too few.
  seconds += life - 46;
  expect(media.getCachedSignedMediaUrl('/uploads/a')).toBe(url);
  seconds += 1;
  expect(media.getCachedSignedMediaUrl('/uploads/a')).toBeNull();
});

it.each([
  ['https://elsewhere.example/uploads/a?token=secret&w=1#t', 'https://elsewhere.example/uploads/a?w=1#t'],
  ['//elsewhere.example/uploads/a', `${home}//elsewhere.example/uploads/a`],
  ['/icons/a.png?mt=old', `${home}/icons/a.png`],
  ['blob:https://qel.example/1', 'blob:https://qel.example/1'],
  [' ', ''],
])('signs nothing for %j', async (url, address) => {
  expect(await setUp().media.getSignedMediaUrl(url)).toBe(address);
  expect(signings).not.toHaveBeenCalled();
});

it('gives the plain address without a token or a signature', async () => {
  expect(await setUp('').media.getSignedMediaUrl('/uploads/a?mt=old')).toBe(`${home}/uploads/a`);
  expect(signings).not.toHaveBeenCalled();

  reply = () => new Response('Oops', { status: 500 });
  expect(await setUp().media.getSignedMediaUrl('/uploads/a?mt=old')).toBe(`${home}/uploads/a`);
});

it('keeps no signature from one person to the next', async () => {
  const { server, media } = setUp();
  await media.getSignedMediaUrl('/uploads/a');
  const late = media.getSignedMediaUrl('/uploads/b');
  server.setAuthToken('of somebody else');
  // This call notices the new token and empties the cache. The request for b left with the old
  // token, so its late answer isn't stored.
  expect(media.getCachedSignedMediaUrl('/uploads/a')).toBeNull();
  await late;
  expect(media.getCachedSignedMediaUrl('/uploads/b')).toBeNull();
});

it('forgets the oldest of more than 500', async () => {
  const { media } = setUp();
  for (let i = 0; i <= 500; i++) await media.getSignedMediaUrl(`/uploads/${i}`);
  expect(media.getCachedSignedMediaUrl('/uploads/0')).toBeNull();
  expect(media.getCachedSignedMediaUrl('/uploads/1')).not.toBeNull();
});

it('leaves addresses without old tokens exactly as they are', () => {
  // Parsing would encode the blanks, so text without token or mt must come back unparsed.
  expect(stripLegacyTokenParam('pic name.png?a=b c')).toBe('pic name.png?a=b c');
});
