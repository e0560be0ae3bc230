/*
 * Takes the sticker studio through uploading, sharing and importing in both layouts, and then
 * through the developer's bot settings, with a fake bot API in place of Telegram. Both pages and
 * the tiny media files are made once, and both pages are brought to the studio before each test.
 * Within a layout the order counts, because the sharing test uses the pack that the upload test
 * made. Meanwhile the server's answers pile up in one list, which is searched for the bot token at
 * the end of the import and of the settings test.
 */
import { gzipSync } from 'node:zlib';
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { BOT_TOKEN, type FakeBotApi, startFakeBotApi } from '../server/testing/fakeBotApi';
import { animation, fill, group, layer, square } from '../src/stickers/element/testing/animations';
import * as compact from './testing/compact';
import { beginAt, button, sees } from './testing/page';
import { openTown, register, type Town } from './testing/people';
import { createPack, openStudio } from './testing/stickers';

/**
 * For expect.poll, whose default of one second is short for media that must first load and start.
 */
const PATIENCE = { timeout: 20_000 };

let api: FakeBotApi;
let town: Town;
let pages: Record<'anna' | 'boris', Page>;
let media: Record<'webp' | 'webm' | 'tgs', Buffer>;
/** Everything that the server has answered about stickers and its bot. */
const answers: Promise<string>[] = [];

const openTab = (page: Page, tab: string) => page.locator(`[data-qel-studio-tab=${tab}]`).click();
const tiles = (page: Page) => page.getByRole('list', { name: 'Стикеры пака' }).getByRole('listitem');
const selectedPack = (page: Page) => page.getByRole('list', { name: 'Стикерпаки' }).locator('[aria-current]');

/** A still picture, a film and a vector animation, all real and tiny. */
async function makeMedia(page: Page): Promise<typeof media> {
  const { webp, webm } = await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 64, height: 64 });
    const context = canvas.getContext('2d') as CanvasRenderingContext2D;
    // Without a frame rate, captureStream takes a frame when the canvas is repainted, so the loop
    // below has to keep drawing.
    const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm;codecs=vp8' });
    const chunks: Blob[] = [];
    recorder.ondataavailable = ({ data }) => data.size > 0 && chunks.push(data);
    // Hands out a chunk about every 100 ms. The loop stops at six, so the film lasts a little over
    // half a second.
    recorder.start(100);
    for (let hue = 0; chunks.length < 6; hue += 10) {
      context.fillStyle = `hsl(${hue} 80% 60%)`;
      context.fillRect(8, 8, 48, 48);
      // Gives control back to the browser. Without this pause no chunk could arrive, and the loop
      // would never end.
      await new Promise(requestAnimationFrame);
    }
    recorder.stop();
    // The stop event is sent later, not within stop(), so listening now is early enough. The last
    // chunk comes before it.
    await new Promise((resolve) => recorder.addEventListener('stop', resolve));
    const film = new Uint8Array(await new Blob(chunks).arrayBuffer());
    return { webp: canvas.toDataURL('image/webp').split(',')[1] ?? '', webm: [...film] };
  });
  const linear = { i: { x: [1], y: [1] }, o: { x: [0], y: [0] } };
  // A rotation from 0 to 90 degrees between frames 0 and 60, at an even pace.
  const turn = {
    a: 1,
    k: [
      { t: 0, s: [0], ...linear },
      { t: 60, s: [90] },
    ],
  };
  // Spreads the default transform first, so that only the rotation is replaced and the other
  // properties stay.
  const turning = layer({ ty: 4, shapes: [group(square, fill)], ks: { ...layer({}).ks, r: turn } });
  // A .tgs file is a Lottie animation packed with gzip.
  return { webp: Buffer.from(webp, 'base64'), webm: Buffer.from(webm), tgs: gzipSync(animation([turning])) };
}

async function expectToMove(sticker: Locator): Promise<void> {
  await sticker.scrollIntoViewIfNeeded();
  // A film moves on in its playing time. The vector player changes the markup inside its element,
  // so there the markup is compared.
  const read = () =>
    sticker.evaluate((shown) => (shown instanceof HTMLVideoElement ? shown.currentTime : shown.innerHTML));
  const first = await read();
  await expect.poll(read, PATIENCE).not.toBe(first);
}

beforeAll(async () => {
  // Comes before the town, whose server needs the address of the fake API.
  api = await startFakeBotApi();
  town = await openTown({ botApiUrl: api.url, devCode: 'code' });
  pages = { anna: await town.desktop(), boris: await town.phone() };
  for (const [username, page] of Object.entries(pages)) {
    // The sharing test reads the copied code from the clipboard.
    await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
    page.on('response', (answer) => {
      // Stores the promise at once, and the tests await them all when they search. A body that can
      // no longer be read counts as empty, so that it doesn't fail the whole search.
      if (/\/api\/(stickers|dev)\//.test(answer.url())) answers.push(answer.text().catch(() => ''));
    });
    await register(page, username);
  }
  media = await makeMedia(pages.anna);
});
beforeEach(async () => {
  for (const page of Object.values(pages))
    await beginAt(page.locator('[data-qel-studio-tab=mine]'), () => openStudio(page));
});
afterAll(async () => {
  // Either may be undefined if the setup failed halfway.
  await town?.close();
  await api?.close();
});

// The layout, the person who acts in it, and the one who receives the shared pack in the other
// layout.
describe.each([
  ['desktop', 'anna', 'boris'],
  ['phone', 'boris', 'anna'],
] as const)('the studio on a %s', (_, name, otherName) => {
  // Both layouts use the same town, so each needs a pack name of its own.
  const packName = `Пак ${name}`;

  it('stores the good files of a batch, and tells of the broken one', async () => {
    const page = pages[name];
    await openTab(page, 'mine');
    await createPack(page, packName);
    await selectedPack(page).getByText(packName).waitFor();

    const picker = page.waitForEvent('filechooser');
    await button(page, /^Добавить стикеры/).click();
    // The .tgs comes without a MIME type, so the studio has to recognise it in another way. The
    // broken file lies in the middle, to show that the one after it is still stored.
    await (await picker).setFiles([
      { name: 'first.webp', mimeType: 'image/webp', buffer: media.webp },
      { name: 'broken.png', mimeType: 'image/png', buffer: Buffer.from('not a picture') },
      { name: 'last.tgs', mimeType: '', buffer: media.tgs },
    ]);
    await page.getByRole('alert').getByText('(ошибок: 1 из 3)').waitFor();

    // After a reload the count comes from what was stored: two of the three files.
    await page.reload();
    await openStudio(page);
    await selectedPack(page).getByText('2/120').waitFor();
    await tiles(page).first().scrollIntoViewIfNeeded();
    await button(tiles(page).first(), 'Вырезать или подправить фон стикера').waitFor();
    await button(tiles(page).last(), 'Удалить стикер').click();
    await button(page, 'Подтвердить удаление стикера').click();
    await selectedPack(page).getByText('1/120').waitFor();
  });

  it('shares a private pack by its code, not by its name', async () => {
    const [page, other] = [pages[name], pages[otherName]];
    await button(page, 'Поделиться кодом').click();
    await sees(page, 'Код пака скопирован!');
    const code = await page.evaluate(() => navigator.clipboard.readText());

    const search = other.getByPlaceholder('Поиск паков или код...');
    await openTab(other, 'discover');
    await search.fill(code);
    await button(other, 'Добавить себе').waitFor();
    // The code has just found the pack, so an empty result for its name means that it is kept out
    // of the search, not that it is absent.
    await search.fill(packName);
    await sees(other, 'Стикерпаков по вашему запросу пока не найдено.');
    await search.fill(code);
    await button(other, 'Добавить себе').click();
    await button(other, 'Добавлен').waitFor();

    await openTab(other, 'mine');
    await sees(other, `Чужой стикерпак от @${name}`);
    // Leaves the other person with their own packs only.
    await button(other, 'Убрать пак').click();
    await other.getByText(packName).waitFor({ state: 'detached' });
  });

  it('imports a mixed pack with a one-time token', async () => {
    const page = pages[name];
    // A placeholder. The promise runs its callback at once, so the real function is in place
    // before anything uses it.
    let release = () => {};
    const heldUntil = new Promise<void>((resolve) => {
      release = resolve;
    });
    // The third sticker is held back, so that the progress stays at 2 of 3 until the test has seen
    // it. Otherwise the text could vanish too soon.
    api.sets.mixed = {
      title: 'Всякое',
      stickers: [{ bytes: media.webp }, { bytes: media.webm }, { bytes: media.tgs, heldUntil }],
    };
    await openTab(page, 'telegram');
    await sees(page, 'Нужен токен @BotFather');
    await page.locator('[data-qel-tg-pack-input]').fill('https://t.me/addstickers/mixed');
    await page.locator('[data-qel-tg-token-input]').fill(BOT_TOKEN);
    await button(page, 'Импортировать из Telegram').click();
    await sees(page, 'Импорт: 2 из 3...');
    release();

    await sees(page, 'Импортировано 3 стикеров в «Всякое»');
    await selectedPack(page).getByText('Всякое').waitFor();
    // Expects a single image in the pack: the film is shown as a video and the animation as an
    // SVG.
    const picture = tiles(page).locator('img');
    await picture.scrollIntoViewIfNeeded();
    // The width is 0 until the picture has loaded, then 64 as drawn on the canvas.
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth), PATIENCE).toBe(64);
    await expectToMove(tiles(page).locator('video'));
    // Leaves out the icons of the tile's buttons, which are SVGs too.
    await expectToMove(tiles(page).last().locator('svg:not(.lucide)'));
    expect((await Promise.all(answers)).join()).not.toContain(BOT_TOKEN);
  });
});

it('a developer gives the server its bot, and never gets the token back', async () => {
  const { anna, boris } = pages;
  await compact.openSettings(boris);
  // Five clicks on the version badge bring up the field for the code that the town was opened
  // with.
  await boris.locator('[data-qel-version-badge]').click({ clickCount: 5 });
  await boris.getByPlaceholder('Секретный код').fill('code');
  await button(boris, 'Активировать').tap();
  await compact.openTab(boris, 'DEV');
  await boris.getByRole('tab', { name: 'Telegram' }).tap();
  await sees(boris, 'Токен на сервере не задан');
  expect(await button(boris, 'Проверить бота').isDisabled()).toBe(true);

  const token = boris.getByLabel('Токен Telegram-бота (BotFather)');
  await token.fill(BOT_TOKEN);
  await button(boris, 'Сохранить').tap();
  await sees(boris, 'Настройки импорта стикеров из Telegram сохранены.');
  // The field is emptied after saving and doesn't show the stored token.
  expect(await token.inputValue()).toBe('');
  await button(boris, 'Проверить бота').tap();
  await boris.getByText('Подключение успешно: @stickers_bot').waitFor();
  // The token was saved on Boris's page, and Anna's studio can now import without one of her own.
  await openTab(anna, 'telegram');
  await sees(anna, 'Серверный импорт готов');

  await button(boris, 'Очистить сохранённый токен').tap();
  await sees(boris, 'Токен на сервере не задан');
  // The answers of the developer routes are in the list as well, so this covers saving, checking
  // and clearing the token.
  expect((await Promise.all(answers)).join()).not.toContain(BOT_TOKEN);
});
