/*
 * Checks that a desktop and a phone show the same moment of the same video, whether it is an
 * uploaded film, a YouTube player or a stream found by the server. The tests run in order in one
 * room: the first creates it and uploads the film, and later ones go on from the place and the
 * play state that the previous one left. The film lasts 600 s and most seeks go to its middle, so
 * times around 300 recur. YouTube, yt-dlp and the media host are all local fakes.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { createFakeYtDlp, playableFormat } from '../server/media/testing/fakeYtDlp';
import { type MediaHost, serveBytes, startMediaHost } from '../server/media/testing/mediaHost';
import { type FakeYouTubePlayer, fakePlayerFrame, serveFakeYouTube } from '../src/media/youtube/testing/fakeYouTube';
import { reopenParty } from './testing/apps';
import * as compact from './testing/compact';
import { makeFilm } from './testing/film';
import { beginAt, button, sees } from './testing/page';
import { openTown, register, type Town } from './testing/people';
import * as wide from './testing/wide';

/**
 * Exists only inside the player's frame, not in this process. It may be used just in functions
 * that are sent there through `inPlayer`. The tests add `isFirst` themselves, to recognise a
 * player later.
 */
declare const fakeYouTubePlayer: FakeYouTubePlayer & { isFirst?: boolean };

const ytDlp = createFakeYtDlp();
/**
 * Only `localhost` gets an address, and all other names get none, so the server can't wander off
 * to a real host through this lookup.
 */
const resolveHost = async (name: string) => (name === 'localhost' ? ['127.0.0.1'] : []);
let town: Town;
let host: MediaHost;
let film: Buffer;
/** At a desktop, where YouTube's script drives the player. */
let anna: Page;
/** At a phone, where the bridge page does. */
let boris: Page;

const mark = (page: Page, name: string) => page.locator(`[data-qel-wp-${name}]`);
const poll = <Value>(read: () => Promise<Value>) => expect.poll(read, { timeout: 20_000 });
/**
 * Copies two plain values out of the element, since the element itself can't leave the page.
 */
const readVideo = (page: Page) =>
  page.locator('video').evaluate(({ paused, currentTime }: HTMLVideoElement) => ({ paused, currentTime }));
const timeOf = async (page: Page) => (await readVideo(page)).currentTime;
/**
 * The frame is looked up anew on each call. `read` runs inside it, so it can't use variables of
 * the test around it.
 */
const inPlayer = <Value>(page: Page, read: () => Value) => fakePlayerFrame(page).evaluate(read);

async function seekToMiddle(page: Page): Promise<void> {
  // Playwright clicks the centre of an element, which on a 600 s bar is about 300 s.
  await mark(page, 'seekbar').click();
}

async function playLink(videoId: string): Promise<void> {
  await mark(anna, 'queue-clear').click();
  await button(anna.getByRole('dialog'), 'Очистить').click();
  // Waiting for the guest's empty queue makes sure that what he shows afterwards belongs to the
  // new link and is not left from the old one.
  await sees(boris, 'Очередь пуста — добавьте ссылку или файл');
  await mark(anna, 'url-input').fill(`https://youtu.be/${videoId}`);
  await mark(anna, 'url-input').press('Enter');
}

beforeAll(async () => {
  town = await openTown({ ytDlp: ytDlp.program, mediaHosts: ['localhost'], resolveHost });
  [anna, boris] = await Promise.all([
    town.arrive({ viewport: { width: 1280, height: 800 } }, '/', { host: 'qel.localhost' }),
    town.phone(),
  ]);
  await Promise.all([
    register(anna, 'anna'),
    register(boris, 'boris'),
    serveFakeYouTube(anna),
    serveFakeYouTube(boris),
  ]);
  // The request has to exist before Boris can accept it, so these two steps can't run side by
  // side.
  await wide.requestFriendship(anna, 'boris');
  await compact.acceptFriendship(boris, 'anna');
  film = await makeFilm(anna, 600);
  host = await startMediaHost({ '/film.webm': serveBytes(film, 'video/webm') });
});
beforeEach(async () => {
  // Only the first test starts without a room. The others may find a page in a chat or on another
  // tab, and go back from there.
  if (town.server.rows('SELECT id FROM parties').length === 0) return;
  for (const page of [anna, boris]) await beginAt(page.locator('[data-qel-watch-party-room]'), () => reopenParty(page));
});
afterAll(async () => {
  // `host` comes last in `beforeAll` and may be missing after a failure, while `ytDlp` is made
  // when the module loads and is there in any case.
  host?.close();
  ytDlp.remove();
  await town?.close();
});

test('an invited friend sees the same film at the same place, also after a reload', async () => {
  await wide.section(anna, 'apps').click();
  await wide.sidebar(anna).locator('[data-qel-app-card=watch_party]').click();
  await mark(anna, 'create-btn').click();
  await mark(anna, 'invite-toggle').click();
  await mark(anna, 'invite-user').click();
  await button(mark(anna, 'invite-panel'), 'Закрыть').click();
  await compact.openTab(boris, 'Приложения 1 приглашение');
  await boris.getByText('Приглашения: 1').click();
  // The id is taken from the invitation while that is still on the screen. It is needed after the
  // reload, to open the room by an event.
  const partyId = await mark(boris, 'accept-invite').getAttribute('data-qel-wp-accept-invite');
  await button(boris, 'Войти').click();

  await anna.locator('input[type=file]').setInputFiles({ name: 'Маяк.webm', mimeType: 'video/webm', buffer: film });
  await mark(boris, 'current-title').getByText('Маяк').waitFor();
  // A time beyond 0.5 s shows that the film really runs, and hasn't merely been loaded.
  for (const page of [anna, boris]) await poll(() => timeOf(page)).toBeGreaterThan(0.5);
  await mark(boris, 'play-btn').click();
  for (const page of [anna, boris]) await poll(() => readVideo(page)).toMatchObject({ paused: true });
  await seekToMiddle(anna);
  // A precision of -1 allows a distance of less than 5 s, as a click on the bar can't hit a second
  // exactly. The next check is the strict one: the two pages may differ by less than 0.05 s.
  for (const page of [anna, boris]) await poll(() => timeOf(page)).toBeCloseTo(300, -1);
  await poll(async () => (await timeOf(boris)) - (await timeOf(anna))).toBeCloseTo(0, 1);
  // Each press goes on from the one before, though none has been answered yet.
  const place = await timeOf(anna);
  // Each press is worth 5 s, so four make 20. If each started from the last confirmed place
  // instead, quick presses would overwrite one another and end nearer to 5.
  for (let press = 0; press < 4; press += 1) await mark(anna, 'seekbar').press('ArrowRight');
  for (const page of [anna, boris]) await poll(() => timeOf(page)).toBeCloseTo(place + 20, 0);

  await boris.reload();
  await compact.tab(boris, 'Чаты').waitFor();
  // Opens the room through the event that the app listens to. The id is sent with spaces around
  // it, so it also has to be accepted untrimmed.
  await boris.evaluate(
    (watchPartyId) => dispatchEvent(new CustomEvent('qel:open_watch_party', { detail: { watchPartyId } })),
    ` ${partyId} `,
  );
  // The film is paused, so Anna's clock stands still and can be read once, while Boris's is polled
  // until it agrees.
  await poll(() => mark(boris, 'time-cur').textContent()).toBe(await mark(anna, 'time-cur').textContent());
});

test('a film that could not be reached loads once the connection is back', async () => {
  await boris.route('**/files/*', (route) => route.abort());
  // The element already holds a part of the film. `load` makes it start over, and its new requests
  // run into the blocked route.
  await boris.locator('video').evaluate((video: HTMLVideoElement) => video.load());
  await mark(anna, 'play-btn').click();
  // Else the cut could come before her own film has started, and she would pass for paused at the end.
  await poll(() => readVideo(anna)).toMatchObject({ paused: false });
  await poll(() => mark(boris, 'play-btn').getAttribute('aria-label')).toBe('Пауза');
  await boris.getByText('Не удалось воспроизвести медиафайл').waitFor();
  await boris.unroute('**/files/*');
  // The file can be fetched again by now, but it is the return of the connection that has to set
  // off the new attempt.
  town.server.dropConnections();
  // The room stands near 320 s after the first test. More than 290 therefore means that Boris
  // rejoined at the common place and didn't start from 0.
  await poll(() => timeOf(boris)).toBeGreaterThan(290);
  await mark(boris, 'play-btn').click();
  for (const page of [anna, boris]) await poll(() => readVideo(page)).toMatchObject({ paused: true });
});

test('the film floats over a chat and docks again without a break', async () => {
  await mark(anna, 'play-btn').click();
  for (const page of [anna, boris]) {
    await poll(() => readVideo(page)).toMatchObject({ paused: false });
    // Leaves a trace on the element if playback is paused or its source is dropped, even for a
    // moment. A check at the end alone would miss a break that has already healed.
    await page.locator('video').evaluate((video) => {
      for (const type of ['pause', 'emptied'])
        video.addEventListener(type, () => video.setAttribute('data-break', type));
    });
  }
  const before = await timeOf(anna);

  await wide.writeTo(anna, 'boris');
  await wide.send(anna, 'Смотришь?');
  await mark(boris, 'compact-back').click();
  // The list of chats shows the newest line, so Anna's message is enough to find the chat.
  await compact.openChat(boris, 'Смотришь?');
  for (const page of [anna, boris]) await mark(page, 'floating-pip').locator('video').waitFor();
  // On a small phone too, the film leaves the newest message in sight.
  const size = boris.viewportSize();
  await boris.setViewportSize({ width: 320, height: 568 });
  await compact.send(boris, 'Смотрю!');
  // A trial click performs the checks without clicking. It fails when something else would receive
  // the press, such as the film lying over the message.
  await compact.message(boris, 'Смотрю!').click({ trial: true });
  // A turned one with an open keyboard has no room for it.
  await boris.setViewportSize({ width: 568, height: 180 });
  await compact.messageField(boris).fill('И смеюсь');
  await button(boris, 'Отправить сообщение').click({ trial: true });
  // Takes back the draft, which served only to bring up the send button.
  await compact.messageField(boris).fill('');
  if (size) await boris.setViewportSize(size);

  const floating = mark(anna, 'floating-pip');
  // Accepts a gap from 7 to 9 pixels, so that rounding doesn't matter.
  const nearEdge = expect.toSatisfy((gap: number) => Math.abs(gap - 8) <= 1);
  await floating.getByText('Маяк').hover();
  await anna.mouse.down();
  // Pulls the film towards the very corner, further than it may go. It has to stop about 8 pixels
  // from both edges, and stay there when the next press changes its size.
  await anna.mouse.move(1, 1, { steps: 4 });
  await anna.mouse.up();
  await mark(anna, 'pip-size-btn').click();
  await poll(() => floating.boundingBox()).toMatchObject({ x: nearEdge, y: nearEdge, width: 340 });
  await mark(anna, 'pip-expand').click();
  await mark(boris, 'pip-collapse').click();
  await boris.locator('video').waitFor({ state: 'hidden' });
  await button(mark(boris, 'mini-banner'), 'Открыть').click();

  for (const page of [anna, boris]) {
    await page.locator('[data-qel-watch-party-room] video').waitFor();
    // `before` was taken before the film began to float, so a restart from 0 would stay below it.
    await poll(() => timeOf(page)).toBeGreaterThan(before);
    expect(await page.locator('video').getAttribute('data-break')).toBeNull();
  }
});

test('full screen has its own controls, and the Android picture-in-picture has none', async () => {
  await button(anna, 'На весь экран').click();
  await button(mark(anna, 'fullscreen-controls'), 'Пауза').click();
  // The pause was pressed in Anna's full screen and is checked on Boris's page, so it must have
  // reached the room and not only her own player.
  await poll(() => readVideo(boris)).toMatchObject({ paused: true });
  await button(anna, 'Свернуть').click();
  await mark(anna, 'fullscreen-controls').waitFor({ state: 'detached' });

  // Plays the part of the Android shell, which reports the change of mode by this event.
  const setPip = (active: boolean) =>
    boris.evaluate((detail) => dispatchEvent(new CustomEvent('qel:pip-mode-changed', { detail })), { active });
  await setPip(true);
  // In this mode the video alone fills the whole viewport, from its upper left corner on.
  await poll(() => boris.locator('video').boundingBox()).toEqual({ x: 0, y: 0, ...boris.viewportSize() });
  expect(await button(boris, 'На весь экран').count()).toBe(0);
  await setPip(false);
});

test('a YouTube video is in step by both drivers, and its player outlives floating and a change of layout', async () => {
  // Holds back YouTube's script on both pages until `admitPlayers` is called, so the provisional
  // title "YouTube (abcdefghijk)" can be seen before a player supplies the real one. The promise
  // runs its function at once, so the empty function is replaced before anybody calls it.
  let admitPlayers = () => {};
  const admitted = new Promise<void>((resolve) => {
    admitPlayers = resolve;
  });
  // This route was added later than the one of `serveFakeYouTube`, so it is asked first.
  // `fallback` then hands the request on to that one, which answers it.
  for (const page of [anna, boris]) await page.route('**/iframe_api', (route) => admitted.then(() => route.fallback()));
  await playLink('abcdefghijk');
  await mark(boris, 'current-title').getByText('YouTube (abcdefghijk)').waitFor();
  admitPlayers();
  for (const page of [anna, boris]) await mark(page, 'current-title').getByText('Ролик abcdefghijk').waitFor();
  // The title comes from whoever's player is ready first: the other one may have yet to load.
  const arePlayersInPage = async () => [anna, boris].map((page) => fakePlayerFrame(page) === page.mainFrame());
  // Tells the two drivers apart: Anna's player lives in the page itself, Boris's in a frame of its
  // own.
  await poll(arePlayersInPage).toEqual([true, false]);
  await seekToMiddle(boris);
  for (const page of [anna, boris]) {
    await poll(() => inPlayer(page, () => fakeYouTubePlayer.getCurrentTime())).toBeGreaterThan(290);
    // Marks the living player object. A player that was created anew would lack the mark, so
    // finding it at the end proves that the old one survived.
    await inPlayer(page, () => Object.assign(fakeYouTubePlayer, { isFirst: true }).isFirst);
  }

  await mark(boris, 'compact-back').click();
  await mark(boris, 'pip-expand').click();
  // At a width of 500 the desktop page turns into the phone's layout, and at 1280 it turns back.
  await anna.setViewportSize({ width: 500, height: 800 });
  await mark(anna, 'compact-back').waitFor();
  await anna.setViewportSize({ width: 1280, height: 800 });
  await wide.sidebar(anna).waitFor();
  for (const page of [anna, boris]) {
    await page.locator('[data-qel-watch-party-room] iframe').waitFor();
    expect(await inPlayer(page, () => fakeYouTubePlayer.isFirst)).toBe(true);
  }
});

test('a video that may not be embedded says why, and plays once the server has a stream', async () => {
  await playLink('error150___');
  for (const page of [anna, boris]) await button(mark(page, 'yt-error'), 'Попробовать через сервер').waitFor();
  expect(await mark(boris, 'yt-error').textContent()).toContain('Владелец видео запретил встроенный просмотр');

  // The answer is given only now, after both pages have shown the error, so the film can't have
  // come before the button was pressed.
  ytDlp.answer('error150___', { title: 'Поток', duration: 600, formats: [playableFormat(`${host.url}/film.webm`)] });
  await button(boris, 'Попробовать через сервер').click();
  await boris.locator('video').waitFor();

  // This time the stream is known before the link is played. Nobody presses the button, and the
  // pages have to change over by themselves.
  ytDlp.answer('error150_b_', { title: 'Поток', duration: 600, formats: [playableFormat(`${host.url}/film.webm`)] });
  await playLink('error150_b_');
  for (const page of [anna, boris]) {
    await page.locator('video').waitFor();
    // `videoWidth` is 0 until the browser has read the video, so 320 shows that the stream was
    // really opened.
    await poll(() => page.locator('video').evaluate((video: HTMLVideoElement) => video.videoWidth)).toBe(320);
  }
});

test('a film that was added behind a dead link starts by itself', async () => {
  // The media host knows only `/film.webm`, so the first link leads nowhere.
  for (const name of ['gone.webm', 'film.webm']) {
    await mark(anna, 'url-input').fill(`${host.url}/${name}`);
    // Unlike Enter, a click waits until the last link's answer is there.
    await mark(anna, 'url-submit').click();
    await mark(anna, 'queue').getByText(name).waitFor();
  }
  // Starts the dead one on purpose. Nobody touches the queue afterwards, so only a step of the
  // room itself can bring the second film.
  await mark(anna, 'queue').getByText('gone.webm').click();
  for (const page of [anna, boris]) {
    await mark(page, 'current-title').getByText('film.webm').waitFor();
    await poll(() => timeOf(page)).toBeGreaterThan(0.5);
  }
});

test('on a phone the film stays below the chat’s header when the bar of a call appears and goes', async () => {
  const callBar = boris.locator('[data-qel-mobile-call-dock]');
  await mark(boris, 'compact-back').click();
  // "Смотрю!" was sent in the test about floating and is still the newest line of this chat, which
  // is how it is found here.
  await compact.openChat(boris, 'Смотрю!');
  const isRightBelowHeader = () =>
    mark(boris, 'floating-pip').evaluate((film) => {
      // With its banners.
      const header = document.querySelector('main header')?.parentElement?.getBoundingClientRect();
      const gap = film.getBoundingClientRect().top - (header?.bottom ?? 0);
      // The film must neither touch or overlap the header nor hang far below it: a gap of 8
      // passes, while 0 and 16 don't.
      return gap > 0 && gap < 16;
    });
  await poll(isRightBelowHeader).toBe(true);
  // The call is begun only to be minimised, because its bar moves the header down and the film has
  // to follow.
  await button(boris, 'Голосовой звонок').click();
  await button(boris, 'Свернуть звонок').click();
  await callBar.waitFor();
  await poll(isRightBelowHeader).toBe(true);
  await button(boris, 'Завершить звонок').click();
  await callBar.waitFor({ state: 'detached' });
  await poll(isRightBelowHeader).toBe(true);
});
