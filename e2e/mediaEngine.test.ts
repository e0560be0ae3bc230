/*
 * Runs the media engine in a real browser, on a page built for these tests, while a small local
 * server plays somebody's web site. A link plays either straight from that site or through the
 * town's proxy, and the tests check which way is taken and that position, errors, logout and
 * blocked autoplay are handled. The site and the town are shared, but each test gets its own page
 * and a newly registered user, so no test builds on another.
 */
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { chromium, type Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { launchOptions } from '../scripts/browser.mjs';
import { sampleVoice } from '../src/widgets/testing/sampleVoice';
import { buildMediaPage } from './testing/mediaPage/buildMediaPage';
import type { Players } from './testing/mediaPage/players';
import { openTown, PASSWORD, type Town } from './testing/people';

/**
 * Exists only inside the browser page, so it may be used just in functions that are run there.
 */
declare const players: Players;

const PATIENCE = { timeout: 20_000 };
/**
 * 120 seconds of sound leave room for the jumps to second 70.
 */
const song = Buffer.from(await sampleVoice(120).arrayBuffer());

/** Somebody's web site: only "/open.wav" may be read by other pages. */
const site = createServer(({ url, headers }, reply) => {
  if (url === '/page') return reply.setHeader('content-type', 'text/html').end('<!doctype html><p>Страница');
  if (url === '/open.wav') reply.setHeader('access-control-allow-origin', '*');
  // "bytes=100-199" gives start "100" and end "199"; "bytes=100-" leaves end undefined, and
  // without the header start is "0". The end of a range is inclusive but that of subarray is not,
  // hence the + 1.
  const [, start = '0', end] = /(\d+)-(\d+)?/.exec(headers.range ?? '') ?? [];
  const bytes = song.subarray(Number(start), end ? Number(end) + 1 : undefined);
  reply.setHeader('content-range', `bytes ${start}-${Number(start) + bytes.length - 1}/${song.length}`);
  reply.writeHead(206, { 'content-type': 'audio/wav', 'accept-ranges': 'bytes', 'content-length': bytes.length });
  reply.end(bytes);
});
/**
 * The port is known only once the server listens, so this may be called in tests but not while the
 * module loads.
 */
const onSite = (path: string) => `http://127.0.0.1:${(site.address() as AddressInfo).port}${path}`;

let folder: string;
let town: Town;
let page: Page;
let people = 0;

beforeAll(async () => {
  // Port 0 lets the system pick a free one.
  await once(site.listen(0, '127.0.0.1'), 'listening');
  folder = await buildMediaPage();
  town = await openTown({ page: folder, mediaHosts: ['127.0.0.1'] });
});
afterAll(async () => {
  await town?.close();
  // close() by itself waits for open connections to end, and a media element may keep one open.
  site.close().closeAllConnections();
  rmSync(folder, { recursive: true, force: true });
});
beforeEach(async () => {
  page = await town.arrive({}, '/');
  // The town keeps its users from test to test, so the counter makes a new name each time: anna1,
  // anna2 and so on.
  const request = { mode: 'register', username: `anna${++people}`, password: PASSWORD, displayName: 'Анна' } as const;
  await page.evaluate((newcomer) => players.session.auth(newcomer), request);
  // Vitest calls a function returned from beforeEach once the test is over.
  return () => page.close();
});

const state = () => page.evaluate(() => players.engine.getState());
const reaches = (fields: object) => expect.poll(state, PATIENCE).toMatchObject(fields);
const passes = (seconds: number) =>
  expect.poll(async () => (await state()).currentTime, PATIENCE).toBeGreaterThan(seconds);
const addLink = (path: string) => page.evaluate((link) => players.engine.addUrl(link, 'Песня'), onSite(path));

/**
 * Playing a demo track creates the audio graph, and the graph remains when the queue is cleared. A
 * link added afterwards therefore meets an engine that already has one.
 */
async function buildAudioGraph(): Promise<void> {
  await page.evaluate(async () => {
    players.engine.loadDemoTracks();
    await players.engine.play();
    players.engine.clearQueue();
  });
}

/**
 * Runs in the page, so it can use players but nothing else from this module. A playing position
 * isn't enough as proof: media from another host without permission moves on in the graph but
 * yields only zeros.
 */
function isAudible(): boolean {
  const samples = new Float32Array(256);
  players.engine.getAnalyser()?.getFloatTimeDomainData(samples);
  return samples.some((sample) => Math.abs(sample) > 0.01);
}

test('a link plays straight from its host while there is no audio graph', async () => {
  // This path sends no permission header, yet a media element may play it as long as the sound
  // doesn't go through an audio graph.
  await addLink('/closed.wav');
  await passes(0.2);
  expect((await state()).currentTrack?.usingProxy).toBeUndefined();
  expect(await page.evaluate(() => players.engine.getAnalyser())).toBeNull();
});

test.each([
  ['/open.wav', undefined],
  ['/closed.wav', true],
])('%s is heard through the audio graph', async (path, usingProxy) => {
  await buildAudioGraph();
  await addLink(path);
  await passes(1);
  await expect.poll(() => page.evaluate(isAudible), PATIENCE).toBe(true);
  expect((await state()).currentTrack?.usingProxy).toBe(usingProxy);
});

test.each([true, false])("the proxy takes over at the party's position (playing: %s)", async (playing) => {
  await buildAudioGraph();
  const track = {
    id: 'a',
    title: 'a',
    artist: '',
    kind: 'audio',
    src: onSite('/closed.wav'),
    isObjectUrl: false,
  } as const;
  await page.evaluate((party) => players.engine.syncRemoteState([party.track], 0, party), {
    track,
    playing,
    targetTime: 70,
  });
  await reaches({ playing, duration: 120, currentTrack: { usingProxy: true } });
  // A playing track has moved on since it was placed at 70, so the position may be larger but
  // never smaller.
  expect(await page.evaluate(() => players.engine.getMediaElement().currentTime)).toBeGreaterThanOrEqual(70);
  expect(await page.evaluate(() => players.engine.getMediaElement().paused)).toBe(!playing);
});

test('a refused signature is renewed, and playback goes on where it was', async () => {
  await addLink('/closed.wav');
  await passes(0);
  // Only the first signature is replaced by a useless one. With times set to 1, the request for a
  // new one reaches the server.
  await page.route('**/api/media/sign', (route) => route.fulfill({ json: { mt: 'expired' } }), { times: 1 });
  await page.evaluate(() => {
    // The jump comes before the switch to the proxy, so second 70 has to survive both the change
    // of source and the refusal.
    players.engine.seek(70);
    players.engine.enableProxyForCurrentTrack();
  });
  // Had playback started over, it would need more than 70 seconds to get here, and the poll gives
  // up after 20.
  await passes(70.2);
  expect(await state()).toMatchObject({ playing: true, error: null, currentTrack: { usingProxy: true } });
});

test('a web page is called one', async () => {
  await addLink('/page');
  await reaches({ error: 'Ссылка ведёт не на прямой медиафайл, а на веб-страницу (422)', playing: false });
});

test('the banner rests while a track plays; at logout it goes and the audio graph stops', async () => {
  await buildAudioGraph();
  await addLink('/closed.wav');
  await passes(0);
  // A handle keeps hold of the very object in the page. evaluate would return a copy, which
  // couldn't be compared by identity.
  const banner = await page.evaluateHandle(() => players.banner.getState());
  await passes((await state()).currentTime + 0.5);
  // The same object after half a second of playback means that the passing time didn't replace the
  // banner's state.
  expect(await banner.evaluate((before) => before.playing && before === players.banner.getState())).toBe(true);
  await page.evaluate(() => players.session.logout());
  await reaches({ queue: [], playing: false });
  expect(await page.evaluate(() => players.banner.getState().currentTrack)).toBeNull();
  await expect.poll(() => page.evaluate(() => players.engine.getAnalyser()?.context.state), PATIENCE).toBe('suspended');
});

test('a party hears of a refused autoplay', async () => {
  const browser = await chromium.launch(launchOptions());
  // Registered right after the launch, so the browser is closed even when a later step fails.
  onTestFinished(() => browser.close());
  const untouched = await browser.newPage();
  // The page acts by itself: to the browser, a call from the test is a user's gesture.
  await untouched.addInitScript(() =>
    addEventListener('load', () => {
      const { engine } = players;
      engine.loadDemoTracks();
      engine.setExternalSyncMode(true, { onAutoplayBlocked: () => console.log('blocked') });
      engine.syncRemoteState(engine.getState().queue, 1, { playing: true, targetTime: 0 });
    }),
  );
  // The page may log before goto resolves, so both waits start together.
  await Promise.all([
    untouched.waitForEvent('console', (line) => line.text() === 'blocked'),
    untouched.goto(town.server.url),
  ]);
  // A refused autoplay leaves the track stopped but doesn't count as an error. The play() below
  // comes from the test and is therefore allowed.
  expect(await untouched.evaluate(() => players.engine.getState())).toMatchObject({ playing: false, error: null });
  await untouched.evaluate(() => players.engine.play());
  await expect.poll(() => untouched.evaluate(isAudible), PATIENCE).toBe(true);
});
