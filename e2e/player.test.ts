/*
 * Drives the player in a browser: the same tests run at a desktop and on a phone, and one more
 * turns a tablet. A local media host and a fake YouTube stand in for the outside world. Within a
 * layout the tests share one signed-in page and run in order, since each begins where the one
 * before left the player: open, though its queue is not empty each time.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { type MediaHost, serveBytes, startMediaHost } from '../server/media/testing/mediaHost';
import { serveFakeYouTube } from '../src/media/youtube/testing/fakeYouTube';
import * as compact from './testing/compact';
import { makeFilm } from './testing/film';
import { button, sees, seesToast } from './testing/page';
import { openTown, register, type Town } from './testing/people';
import * as wide from './testing/wide';

/**
 * `device` is also the name of the method that opens the page and the end of the user name, so the
 * two layouts can share one town.
 */
const LAYOUTS = [
  {
    device: 'desktop',
    banner: '[data-qel-global-player-mini]',
    showApps: (page: Page) => wide.section(page, 'apps').click(),
    showChats: (page: Page) => wide.section(page, 'chats').click(),
  },
  {
    device: 'phone',
    banner: '[data-qel-player-mini-banner]',
    showApps: (page: Page) => compact.openTab(page, 'Приложения'),
    showChats: (page: Page) => compact.openTab(page, 'Чаты'),
  },
] as const;

/** Keeps the loudest level of the analyser that the visualiser reads. As text: it runs in the page. */
const WATCH_ANALYSER = `{
  const read = AnalyserNode.prototype.getByteFrequencyData;
  AnalyserNode.prototype.getByteFrequencyData = function (levels) {
    read.call(this, levels);
    const decibels = new Float32Array(this.frequencyBinCount);
    this.getFloatFrequencyData(decibels);
    window.loudest = Math.max(window.loudest ?? -Infinity, ...decibels);
  };
}`;

const poll = <Value>(read: () => Promise<Value>) => expect.poll(read, { timeout: 20_000 });

let town: Town;
let host: MediaHost;

beforeAll(async () => {
  host = await startMediaHost({ '/article': serveBytes(Buffer.from('<!doctype html><p>Статья</p>'), 'text/html') });
  town = await openTown({ mediaHosts: ['localhost'] });
});
afterAll(async () => {
  host.close();
  await town.close();
});

describe.each(LAYOUTS)('on a $device', ({ device, banner, showApps, showChats }) => {
  let page: Page;
  const mark = (name: string) => page.locator(`[data-qel-dev-player-${name}]`);
  // Music plays in the `video` element as well, so this reads the state of songs and films alike.
  const video = <Value>(expression: string) => page.evaluate<Value>(`document.querySelector('video').${expression}`);

  async function openLink(link: string): Promise<void> {
    await mark('url-input').fill(link);
    await mark('url-submit').click();
  }

  beforeAll(async () => {
    page = await town[device]();
    await serveFakeYouTube(page);
    // Patching the prototype reaches the player's analyser whenever it is made, as long as the
    // page is not reloaded. The patch reads decibels as floats, because the byte levels are cut
    // off at both ends of their range.
    await page.evaluate(WATCH_ANALYSER);
    await register(page, `anna_${device}`);
    await showApps(page);
    await page.locator('[data-qel-app-card=player]').first().click();
  });

  test('music goes on behind the chats, and its banner pauses, opens and closes it', async () => {
    await mark('load-demo').click();
    // The label names the mode in force, so the second click waits until the first has worked.
    await button(page, 'Повтор: off').click();
    await button(page, 'Повтор: all').click();
    await mark('play').click();
    await button(page, 'Пауза').waitFor();
    expect(await page.locator(banner).count()).toBe(0);

    await showChats(page);
    await sees(page.locator(banner), 'QEL Ambient Synth (Demo)');
    const position = await video<number>('currentTime');
    // A position that moves proves more than a flag: the music really plays on.
    await poll(() => video('currentTime')).not.toBe(position);
    await button(page.locator(banner), 'Пауза').click();
    await poll(() => video('paused')).toBe(true);

    await button(page.locator(banner), 'Открыть').click();
    await sees(page, 'Очередь воспроизведения (2)');
    // Typed but not sent: the text must outlast the closing of the player, which empties the
    // queue.
    await mark('url-input').fill('https://films.invalid/половина');
    await showChats(page);
    await button(page, 'Закрыть плеер').click();
    await page.locator(banner).waitFor({ state: 'detached' });
    await showApps(page);
    await page.locator('[data-qel-app-card=player]').first().click();
    await sees(page, 'Очередь воспроизведения (0)');
    expect(await mark('url-input').inputValue()).toBe('https://films.invalid/половина');
  });

  test('the equaliser changes what the analyser sees', async () => {
    const setAllBands = async (gain: string) => {
      for (const fader of await mark('eq').getByRole('slider').all()) await fader.fill(gain);
    };
    // Reads and resets in one evaluation, so no level is lost between the two. Without a reading
    // it gives -Infinity.
    const takeLoudest = () => page.evaluate<number>('[window.loudest ?? -Infinity, (window.loudest = undefined)][0]');

    await mark('load-demo').click();
    await mark('eq-toggle').click();
    await setAllBands('-12');
    await mark('play').click();
    await poll(() => video('currentTime')).toBeGreaterThan(0.75);
    await takeLoudest(); // The music of the test before was louder, and the analyser fades it out.
    await poll(() => video('currentTime')).toBeGreaterThan(1.5);
    const lowered = await takeLoudest();
    // Guards the comparison below: with -Infinity for silence it would pass whatever the equaliser
    // does.
    expect(lowered).toBeGreaterThan(-100);

    await setAllBands('12');
    await sees(mark('eq'), '+12 дБ');
    // The faders rise by 24 dB and half of that is asked for: from -60 the level must pass -48.
    // Each try takes the loudest since the try before.
    await poll(takeLoudest).toBeGreaterThan(lowered + 12);
    await button(page, 'Очистить').click();
  });

  test('a lower quality is drawn into a smaller canvas', async () => {
    await mark('load-demo-video').click();
    await sees(page, '1280×720');
    await mark('quality').selectOption('360p');
    await sees(page, '640×360 • 360p');
    // The last pixel of 640 × 360. A blank canvas has alpha 0 there, so 255 shows that the picture
    // reaches the far corner.
    const alpha = `document.querySelector('[data-qel-dev-player-scaled-canvas]').getContext('2d').getImageData(639, 359, 1, 1).data[3]`;
    await poll(() => page.evaluate(alpha)).toBe(255);

    await mark('quality').selectOption('auto');
    await mark('scaled-canvas').waitFor({ state: 'detached' });
  });

  test('a dropped film fills the screen, and its small window closes when there is no picture for it', async () => {
    const isDetached = () => page.evaluate('document.pictureInPictureElement !== null');
    // A drop event needs a DataTransfer that lives in the page. The film crosses over as a plain
    // array of numbers and becomes a File there.
    const dataTransfer = await page.evaluateHandle(
      (bytes) => {
        const transfer = new DataTransfer();
        transfer.items.add(new File([new Uint8Array(bytes)], 'Море.webm'));
        return transfer;
      },
      [...(await makeFilm(page, 5))],
    );
    const detach = async () => {
      await mark('track="0"').getByText('Море').click();
      // The size shows that the film's picture is there, without which no small window can open.
      await sees(page, '320×180');
      await button(page, 'Картинка в картинке').click();
      await poll(isDetached).toBe(true);
    };

    await button(page, 'Очистить').click();
    await mark('lab').locator('h2').dispatchEvent('drop', { dataTransfer });
    await button(page, 'На весь экран').click();
    await button(page, 'Выйти из полноэкранного режима').click();

    // The film was dropped into an empty queue and is track 0; the demo's tracks follow it.
    await mark('load-demo').click();
    await detach();
    await mark('track="1"').getByText('Аудио').click();
    await poll(isDetached).toBe(false);
    await detach();
    await button(page, 'Очистить').click();
    await poll(isDetached).toBe(false);
  });

  test('a link to a web page says so, also to whoever starts it from a chat', async () => {
    const text = 'Ссылка ведёт не на прямой медиафайл, а на веб-страницу (422)';
    await openLink(`${host.url}/article`);
    await sees(page, text);

    await showChats(page);
    await button(page.locator(banner), /^(Пуск|Воспроизвести)$/).click();
    await seesToast(page, text);
    await button(page.locator(banner), 'Открыть').click();
  });

  test('a video that may not be embedded is asked of the server once, and again only by hand', async () => {
    let answer: object = { ok: false, error: 'Потока нет.' };
    let requests = 0;
    // `answer` is read at each request, so setting it anew below changes what the server seems to
    // say.
    await page.route('**/api/media/yt-resolve?*', (route) => {
      requests += 1;
      return route.fulfill({ json: answer });
    });

    await openLink('https://youtu.be/error150___');
    await sees(page, 'Владелец видео запретил его просмотр на сторонних площадках. Потока нет.');
    // Changing the quality shows a message without the server's part, and the count proves that it
    // was not asked again.
    await mark('quality').selectOption('480p');
    await sees(page, 'Не удалось воспроизвести видео YouTube во встроенном плеере (код 150).');
    expect(requests).toBe(1);

    answer = { ok: true, streamUrl: `${host.url}/film.mp4` };
    await button(page, 'Повторить через сервер').click();
    await page.locator('[data-qel-dev-player-video-frame=native]').waitFor();
    await sees(page, 'Ролик error150___');
  });
});

test('a tablet that is turned goes on showing what it plays', async () => {
  const upright = { width: 744, height: 1133 };
  const page = await town.arrive({ viewport: upright, screen: upright, hasTouch: true, isMobile: true }, '/');
  await register(page, 'vera');
  await compact.openTab(page, 'Приложения');
  await page.locator('[data-qel-app-card=player]').click();
  await page.locator('[data-qel-dev-player-load-demo]').click();
  await page.locator('[data-qel-dev-player-play]').click();
  // Upright the page has the tabs, turned it has the sidebar, so the player changes its layout
  // while it plays.
  await page.setViewportSize({ width: 1133, height: 744 });
  await poll(() => page.evaluate<number>("document.querySelector('video').currentTime")).toBeGreaterThan(2);
  await sees(page, 'Очередь воспроизведения (2)');
  await button(page, 'Назад').click();
  await wide.sidebar(page).waitFor();
});
