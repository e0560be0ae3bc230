/*
 * Drives a browser page against a fake YouTube player, through two hosts that lead to two ways of
 * embedding it, and checks that commands go in and events come out. One built folder and one town
 * serve all the tests, while `show` opens a new page for each. `hears` then waits for events that
 * the page gathers in `players.events`. The last two tests concern only the bridge page: how it
 * answers a malformed id, and which messages it and its driver ignore.
 */
import { rmSync } from 'node:fs';
import type { Page } from 'playwright';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { type FakeYouTubePlayer, fakePlayerFrame, serveFakeYouTube } from '../src/media/youtube/testing/fakeYouTube';
import { buildMediaPage } from './testing/mediaPage/buildMediaPage';
import type { Players } from './testing/mediaPage/players';
import { openTown, type Town } from './testing/people';

/**
 * Both exist only in the browser: callbacks given to `evaluate` use them, the first in the page,
 * the second in the player's frame.
 */
declare const players: Players;
declare const fakeYouTubePlayer: FakeYouTubePlayer;

const VIDEO = 'abcdefghijk';
let folder: string;
let town: Town;

beforeAll(async () => {
  folder = await buildMediaPage();
  town = await openTown({ page: folder });
});
afterAll(async () => {
  // Unset if the town failed to open; the folder must still be removed then.
  await town?.close();
  rmSync(folder, { recursive: true, force: true });
});

async function show(host: string, videoId: string, isScriptBlocked = false): Promise<Page> {
  const page = await town.arrive({}, '/', { host });
  await serveFakeYouTube(page, { isScriptBlocked });
  await page.evaluate((id) => players.showYouTube(id), videoId);
  return page;
}

/**
 * Polls, since events arrive asynchronously. An event that came earlier counts too, and fields not
 * named in `event` are ignored.
 */
const hears = (page: Page, event: object) =>
  expect
    .poll(() => page.evaluate(() => players.events), { timeout: 20_000 })
    .toContainEqual(expect.objectContaining(event));

describe.each([
  ['the bridge page', '127.0.0.1'],
  ['the script', 'qel.localhost'],
])('through %s', (_, host) => {
  test('commands reach the player, and its own controls are reported', async () => {
    const page = await show(host, VIDEO);
    await hears(page, { event: 'ready', title: `Ролик ${VIDEO}`, author: 'Тестовый канал', duration: 600 });
    const frame = fakePlayerFrame(page);
    // Through the script the player runs in the page itself, through the bridge in a frame of its
    // own.
    expect(frame === page.mainFrame()).toBe(host === 'qel.localhost');

    await page.evaluate(() => {
      players.driver?.setVolume(0.4, true);
      players.driver?.setPlaybackRate(2);
      players.driver?.play();
      players.driver?.seekTo(95);
    });
    await hears(page, { event: 'timeupdate', currentTime: 95 });
    // The seek went to 95, so more than 96 shows that playback runs on from there.
    await expect
      .poll(() => page.evaluate(() => players.driver?.getCurrentTime()), { timeout: 20_000 })
      .toBeGreaterThan(96);
    const settings = await frame.evaluate(() => [
      fakeYouTubePlayer.volume,
      fakeYouTubePlayer.muted,
      fakeYouTubePlayer.rate,
    ]);
    // The driver's 0.4 reaches the player as 40.
    expect(settings).toEqual([40, true, 2]);

    // Called on the player, not the driver, as its own pause button would do. State 2 is "paused"
    // in YouTube's API.
    await frame.evaluate(() => fakeYouTubePlayer.pauseVideo());
    await hears(page, { event: 'stateChange', state: 2 });
    await hears(page, { event: 'timeupdate', state: 2 });
    await page.evaluate(() => players.driver?.destroy());
    expect(await page.locator('#stage').innerHTML()).toBe('');
  });

  test('an error is passed on', async () => {
    await hears(await show(host, 'error150___'), { event: 'error', code: 150 });
  });

  test('without the script the plain embed shows', async () => {
    const page = await show(host, VIDEO, true);
    await expect
      .poll(() => page.frames().map((frame) => frame.url()), { timeout: 20_000 })
      .toContainEqual(expect.stringContaining(`https://www.youtube-nocookie.com/embed/${VIDEO}?playsinline=1`));
  });
});

test('the bridge page refuses an id that is none', async () => {
  await hears(await show('127.0.0.1', '../../x?a'), { event: 'error', code: 2 });
});

test('the bridge page and its driver listen only to each other', async () => {
  const page = await show('127.0.0.1', VIDEO);
  await hears(page, { event: 'ready' });
  const frame = fakePlayerFrame(page);
  // Each of these messages has one thing wrong: it comes from the window itself, or names another
  // video or bridge.
  await frame.evaluate(() => {
    postMessage({ type: 'qel-yt-cmd', cmd: 'setVolume', volume: 1 }, '*');
    parent.postMessage({ type: 'qel-yt-event', event: 'error', code: 5, videoId: 'another' }, '*');
  });
  await page.evaluate(() => {
    postMessage({ type: 'qel-yt-event', event: 'error', code: 5 }, '*');
    window[0]?.postMessage({ type: 'qel-yt-cmd', cmd: 'setVolume', volume: 1, bridgeId: 'another' }, '*');
    players.driver?.seekTo(7);
  });
  // The seek was sent after the stray messages, so once it is reported their effects would show as
  // well.
  await hears(page, { event: 'timeupdate', currentTime: 7 });
  expect(await frame.evaluate(() => fakeYouTubePlayer.volume)).toBe(100);
  expect(await page.evaluate(() => players.events.filter(({ event }) => event === 'error'))).toEqual([]);
});
