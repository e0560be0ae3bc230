/*
 * Checks the media routes over HTTP, with a real test server between a signed-in device, a local
 * media host and a fake yt-dlp program. The proxy tests compare the bytes and headers that come
 * back with what the host served, and look at the requests the host recorded. The YouTube tests
 * set the fake program's answers and count its runs. Server, host, account and clock are shared by
 * nearly all tests, and so is what the server remembers, so the YouTube tests that count runs use
 * video ids of their own.
 */
import type { ServerResponse } from 'node:http';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { type Device, register } from '../../testing/testPerson';
import { startTestServer, type TestServer } from '../../testing/testServer';
import { createFakeYtDlp, playableFormat } from '../testing/fakeYtDlp';
import { type MediaHost, sampleFilm, serveBytes, startMediaHost } from '../testing/mediaHost';

/**
 * The host declares this film as text/html, so an expected video/mp4 can only come from its bytes.
 */
const FILM = sampleFilm(300_000);
/**
 * The reverse case: markup declared as video/mp4. The padding to 9000 bytes lets a range from byte
 * 5000 fall inside it.
 */
const PAGE = Buffer.from('<!doctype html><script>alert(1)</script>'.padEnd(9000));
const ytDlp = createFakeYtDlp();
/**
 * The host's side of each `/live` request, the newest last, so that a test can end it or see it
 * ended.
 */
const broadcasts: ServerResponse[] = [];
let server: TestServer;
let host: MediaHost;
let anna: Device;
/**
 * Milliseconds added to the server's clock. It is never set back, so later tests run with the
 * shifted time.
 */
let clockAhead = 0;

const html = (text: string) => serveBytes(Buffer.from(text), 'text/html');

beforeAll(async () => {
  host = await startMediaHost({
    '/film': serveBytes(FILM, 'text/html'),
    '/short': serveBytes(sampleFilm(100), 'video/mp4'),
    '/page': serveBytes(PAGE, 'video/mp4'),
    '/radio': serveBytes(Buffer.alloc(9000, 'noise'), 'audio/mpeg'),
    '/private': (_request, response) => response.writeHead(401).end(),
    '/expired': (_request, response) => response.writeHead(403).end(),
    '/live': (_request, response) => {
      // The response is never ended: it stays open until one side breaks off, and it has no
      // declared length.
      broadcasts.push(response);
      response.write(FILM);
    },
    '/shared': html(`<title>Сайт</title><meta content="Tom's &quot;film&quot;" property="og:title">`),
    '/sign-in': html('<title>Вход | ВКонтакте</title>'),
    '/gone': (_request, response) =>
      response.writeHead(404, { 'content-type': 'text/html' }).end('<title>Нет такого</title>'),
    '/cyrillic': serveBytes(
      Buffer.from('<title>\xca\xe8\xed\xee</title>', 'latin1'),
      'text/html; charset=windows-1251',
    ),
  });
  server = await startTestServer({
    mediaHosts: ['localhost'],
    ytDlp: ytDlp.program,
    now: () => Date.now() + clockAhead,
  });
  anna = await register(server, 'anna');
});
afterAll(async () => {
  anna.leave();
  host.close();
  ytDlp.remove();
  await server.close();
});

/** As a media element loads it: with a signature, without the token. */
async function load(resource: string, query: Record<string, string> = {}, init?: RequestInit): Promise<Response> {
  // Only the path is signed, so the query is added afterwards. An `mt` in `query` replaces the
  // fresh signature, which lets a test send a wrong one.
  const { mt } = await anna.post('/api/media/sign', { resource });
  return fetch(`${server.url}${resource}?${new URLSearchParams({ mt, ...query })}`, init);
}
const proxy = (path: string, init?: RequestInit) => load('/api/media/proxy', { url: host.url + path }, init);
const withRange = (range: string) => ({ headers: { range } });
const bytesOf = async (response: Response) => Buffer.from(await response.arrayBuffer());

describe('the proxy', () => {
  test("streams a film under its real type, and passes on none of the listener's headers", async () => {
    const response = await proxy('/film', { headers: { authorization: `Bearer ${anna.token}`, cookie: 'secret' } });
    expect((await bytesOf(response)).equals(FILM)).toBe(true);
    expect(Object.fromEntries(response.headers)).toMatchObject({
      'content-type': 'video/mp4',
      'content-length': String(FILM.length),
      'accept-ranges': 'bytes',
      'access-control-allow-origin': '*',
      'content-security-policy': "default-src 'none'; sandbox",
      'x-content-type-options': 'nosniff',
    });
    // The last recorded request is the relay's own, as a load without a range needs just one.
    expect(host.requests.at(-1)?.rawHeaders.join()).not.toMatch(/Bearer|secret/);
  });

  test.each([
    ['bytes=0-', 0, 299_999],
    ['bytes=0-1', 0, 1],
    ['bytes=200000-', 200_000, 299_999],
  ])('gives the range %s of a film it has not seen yet', async (range, first, last) => {
    // The range is repeated in the address to make it new for each row, so no remembered type can
    // help. Only `bytes=0-` lets the relay read the type from the answer itself; for the other two
    // it must fetch the start separately.
    const response = await proxy(`/film?${range}`, withRange(range));
    expect(response.status).toBe(206);
    expect(response.headers.get('content-range')).toBe(`bytes ${first}-${last}/300000`);
    expect(response.headers.get('content-type')).toBe('video/mp4');
    expect((await bytesOf(response)).equals(FILM.subarray(first, last + 1))).toBe(true);
  });

  // The range into `/page` shows nothing of its markup, so 422 depends on the separate look at the
  // start. The host's 401 becomes 502. Of the two 416 rows, `bytes=900000-` lies beyond the
  // 300,000 bytes, while `pages=1` is refused by its form before the host is asked.
  test.each([
    ['/short', '', 200],
    ['/radio', '', 200],
    ['/page', '', 422],
    ['/page', 'bytes=5000-', 422],
    ['/private', '', 502],
    ['/film', 'bytes=900000-', 416],
    ['/film', 'pages=1', 416],
  ])('%s %s is answered with %i', async (path, range, status) => {
    const response = await proxy(path, range ? withRange(range) : undefined);
    await response.arrayBuffer();
    expect(response.status).toBe(status);
  });

  test('needs the signature of its own path', async () => {
    const { mt } = await anna.post('/api/media/sign', { resource: '/api/media/other' });
    expect((await load('/api/media/proxy', { url: `${host.url}/film`, mt })).status).toBe(401);
  });

  test('a listener who leaves ends the outside request', async () => {
    await (await proxy('/live')).body?.cancel();
    // Polled, because the cancellation has to travel over two connections before the host notices
    // it.
    await expect.poll(() => broadcasts.at(-1)?.destroyed).toBe(true);
  });

  test('a source that breaks off is not passed on as complete', async () => {
    const response = await proxy('/live');
    broadcasts.at(-1)?.destroy();
    // Without a declared length, a clean end would look like a whole file. The listener's
    // connection must be cut for the read to fail.
    await expect(response.arrayBuffer()).rejects.toThrow();
  });

  test('one person has a limited number of streams, and gets them back', async () => {
    // The test relies on 33 being above the limit, not on its exact value. `/live` never finishes
    // by itself, so no stream is given back early.
    const responses = await Promise.all(Array.from({ length: 33 }, () => proxy('/live')));
    expect(responses.map(({ status }) => status)).toContain(429);
    await Promise.all(responses.map(({ body }) => body?.cancel()));
    await expect.poll(async () => (await proxy('/short')).status).toBe(200);
  });
});

// For `/shared` the `og:title` wins over the title element, with its entities decoded. The bytes
// of `/cyrillic` read as the expected word only in the declared windows-1251. The rows with
// `undefined` must give `resolved: false`.
test.each([
  ['/shared', `Tom's "film"`],
  ['/cyrillic', 'Кино'],
  ['/sign-in', undefined],
  ['/gone', undefined],
  ['/radio', undefined],
])('the title of %s is %s', async (path, title) => {
  const meta = await anna.get(`/api/media/resolve-meta?url=${host.url}${path}`);
  expect([meta.resolved, meta.title]).toEqual([Boolean(title), title]);
});

describe('YouTube', () => {
  const resolve = (query: string) => anna.call('GET', `/api/media/yt-resolve?${query}`);
  // The watch address is the program's last argument and ends with the video id, so the end of a
  // run tells which video it was for.
  const runsFor = (videoId: string) => ytDlp.runs().filter((run) => run.endsWith(videoId));

  test('offers the formats with picture and sound, and streams them', async () => {
    // Two formats share the height 360, and the later one must win. A codec of `null` is unknown
    // and stays, while `'none'` and the m3u8 protocol rule a format out. That leaves 720p and
    // 360p.
    const formats = [
      playableFormat(`${host.url}/private`, 360),
      playableFormat(`${host.url}/film`, 360, { http_headers: { 'User-Agent': 'phone' } }),
      playableFormat(`${host.url}/film`, 720, { acodec: null }),
      playableFormat(`${host.url}/film`, 1080, { acodec: 'none' }),
      playableFormat(`${host.url}/film`, 480, { protocol: 'm3u8_native' }),
    ];
    ytDlp.answer('aaaaaaaaaaa', { title: 'Клип', uploader: 'Канал', duration: 61, formats });
    const link = encodeURIComponent('https://youtu.be/aaaaaaaaaaa?next=http://192.168.0.1');
    // Both requests ask for one video at the same time, and the check below allows a single run
    // for them.
    const [{ body }] = await Promise.all([resolve(`url=${link}`), resolve('v=aaaaaaaaaaa')]);
    expect(body).toMatchObject({ ok: true, title: 'Клип', artist: 'Канал', duration: 61 });
    expect(body).toMatchObject({ streamUrl: body.qualities[0].src, qualities: [{ id: '720p' }, { id: '360p' }] });
    expect(JSON.stringify(body)).not.toContain(host.url);

    // The second quality is 360p. Getting the film shows that the later format replaced the
    // `/private` one, which would have given 502.
    expect((await bytesOf(await load(body.qualities[1].src))).equals(FILM)).toBe(true);
    expect(host.requests.at(-1)?.headers['user-agent']).toBe('phone');
    expect(runsFor('aaaaaaaaaaa')).toEqual([expect.stringMatching(/ -- https:\/\/www.youtube.com\/watch\?v=a{11}$/)]);

    // One minute more than the 30 that the resolver keeps an answer, so the next request needs a
    // second run.
    clockAhead += 31 * 60_000;
    await resolve('v=aaaaaaaaaaa');
    expect(runsFor('aaaaaaaaaaa')).toHaveLength(2);
  });

  test('an expired address is resolved once more', async () => {
    ytDlp.answer('bbbbbbbbbbb', { formats: [playableFormat(`${host.url}/expired`)] });
    const { streamUrl } = (await resolve('v=bbbbbbbbbbb')).body;
    expect((await load(streamUrl)).status).toBe(502);
    ytDlp.answer('bbbbbbbbbbb', { formats: [playableFormat(`${host.url}/short`)] });
    expect((await load(streamUrl)).status).toBe(200);
    // Run one is the resolve. The first load meets 403 and renews, but run two gives the same
    // address, hence 502. The second load starts from that remembered answer, meets 403 again, and
    // run three brings `/short`.
    expect(runsFor('bbbbbbbbbbb')).toHaveLength(3);
  });

  test('failures have a code, also when several wait for their turn', async () => {
    ytDlp.answer('ccccccccccc', { title: 'Без форматов' });
    // The first two never reach the queue, as neither gives a valid id. The other three stay below
    // the limit of four per person, so none is answered with `busy`. The fake program has no
    // answer for the last two.
    const queries = ['v=--exec=touch', 'url=http://192.168.0.1', 'v=ccccccccccc', 'v=ddddddddddd', 'v=eeeeeeeeeee'];
    const codes = (await Promise.all(queries.map(resolve))).map(({ body }) => body.code);
    expect(codes).toEqual(['invalid_id', 'invalid_id', 'no_stream', 'resolve_failed', 'resolve_failed']);
  });

  test('a few people who ask for many videos hold up nobody else', async () => {
    const crowd = await Promise.all(Array.from({ length: 8 }, (_, index) => register(server, `viewer${index}`)));
    const boris = await register(server, 'boris');
    // One of them wants it too, after three others.
    const wanted = '7hhhhhhhhh3';
    ytDlp.answer(wanted, { formats: [playableFormat(`${host.url}/film`)] });
    const release = ytDlp.hold();
    const many = crowd.flatMap((viewer, index) =>
      [0, 1, 2, 3, 4].map((count) => viewer.call('GET', `/api/media/yt-resolve?v=${index}hhhhhhhhh${count}`)),
    );
    // With the program held, no run can finish, so the first answer must be a refusal: each viewer
    // asks for five videos and may have four open.
    expect((await Promise.race(many)).status).toBe(429);
    const answer = boris.call('GET', `/api/media/yt-resolve?v=${wanted}`);
    // One person's requests begin one after the other: once this is answered, the others are in their queues or refused.
    for (const person of [...crowd, boris]) await person.rooms();
    const before = ytDlp.runs().length;
    release();
    // Eight viewers have 32 admitted requests between them. Fewer than 16 new runs by the time
    // Boris is answered means he did not wait for them all.
    expect((await answer).status).toBe(200);
    // Everybody's first, and hardly more.
    expect(ytDlp.runs().length - before).toBeLessThan(2 * crowd.length);
    await Promise.all(many);
    for (const person of [...crowd, boris]) person.leave();
  });

  test('without the program, says what to install', async () => {
    const bare = await startTestServer();
    const boris = await register(bare, 'boris');
    const { body } = await boris.call('GET', '/api/media/yt-resolve?v=aaaaaaaaaaa');
    boris.leave();
    // Both are closed before the check, so a failed expectation leaves no server running.
    await bare.close();
    expect(body).toEqual({ ok: false, code: 'unavailable', error: expect.stringContaining('yt-dlp') });
  });
});
