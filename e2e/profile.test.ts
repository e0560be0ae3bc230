/*
 * Checks how a profile is edited, stored and shown, between Anna at a desktop and Vera on a phone,
 * who are friends in one town. The first group runs with each of them as the owner and the other
 * as the onlooker; the tests after it go into one layout or into uploads, limits and keys. They
 * run in order and build on each other: a saved status is what later tests find again, and
 * panoramas are deleted so that the galleries are empty before they are filled to the limit.
 */
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { buildGif } from '../src/profile/gif/testing/buildGif';
import { ownProfileOf } from '../src/profile/ownProfile';
import { administrationOf } from '../src/settings/developer/administration';
import * as compact from './testing/compact';
import { beginAt, button, sees, seesToast } from './testing/page';
import { openTown, PASSWORD, type PageOnLine, register, signIn, type Town } from './testing/people';
import { Person, register as registerSession } from './testing/session/person';
import * as wide from './testing/wide';

const DEV_CODE = 'открой, сезам';
/**
 * Written so that they fit into `rgb()` when painting and equal what `readColours` joins when
 * reading.
 */
const [RED, GREEN, BLUE, WHITE] = ['255,0,0', '0,255,0', '0,0,255', '255,255,255'];

const PATIENCE = { timeout: 20_000 };
const PINK_FRAME = '[style*="244, 114, 182"]';

let town: Town;
/** At a desktop. */
let anna: PageOnLine;
/** On a phone whose browser has no `ImageDecoder`. */
let vera: Page;

const dialog = (page: Page) => page.getByRole('dialog', { name: /^(Профиль|Кастомизация профиля)/ });
/**
 * Empty slots and hidden tiles are left out, so the number of tiles is the number of pictures
 * shown.
 */
const tiles = (place: Page | Locator) =>
  place.locator('[data-qel-gallery-slot]:not([data-qel-gallery-empty])').filter({ visible: true });
const chooseTab = (page: Page, name: string) => dialog(page).getByRole('tab', { name, exact: true }).click();
const statusField = (page: Page) => page.getByRole('textbox', { name: 'Текст статуса' });
const preset = (page: Page, id: string) => page.locator(`[data-qel-panorama-preset="${id}"]`);

/**
 * Whoever is not Anna is taken for a phone. Another desktop page, such as Gleb's below, must open
 * its profile itself.
 */
const openOwnProfile = (page: Page) =>
  page === anna ? page.locator('[data-qel-sidebar-profile]').click() : compact.openTab(page, 'Профиль');

async function openCustomiser(page: Page, tab = 'Основное'): Promise<void> {
  await openOwnProfile(page);
  await button(page, 'Кастомизация профиля').click();
  await chooseTab(page, tab);
}

async function close(page: Page): Promise<void> {
  await page.keyboard.press('Escape');
  await dialog(page).waitFor({ state: 'detached' });
}

async function save(page: Page): Promise<void> {
  await button(page, 'Сохранить оформление').click();
  // The phone closes its form on saving. The desktop keeps it open with a notice, so there it is
  // closed by hand.
  if (page === vera) return dialog(page).waitFor({ state: 'detached' });
  await sees(page, '✅ Профиль успешно обновлён!');
  await close(page);
}

/** Opens the card of the other one of the two. */
async function lookAtFriend(page: Page): Promise<void> {
  if (page === anna) await wide.section(page, 'friends').click();
  else await compact.openTab(page, 'Друзья');
  await page
    .getByText(page === anna ? '@vera' : '@anna')
    .first()
    .click();
  await dialog(page).waitFor();
}

async function pick(control: Locator, name: string, buffer: Buffer): Promise<void> {
  // The wait is set up before the click, or a chooser that opens at once would be missed.
  const [picker] = await Promise.all([control.page().waitForEvent('filechooser'), control.click()]);
  await picker.setFiles({ name, mimeType: '', buffer });
}

/** A PNG of squares side by side. */
async function paintSquares(side: number, colours: string[]): Promise<Buffer> {
  // Painted in Anna's page whoever uploads it, so she must have arrived. Four colours with a side
  // of 1000 give 4000 × 1000.
  const dataUrl = await anna.evaluate(
    ([size, fills]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: size * fills.length, height: size });
      const context = canvas.getContext('2d') as CanvasRenderingContext2D;
      for (const [place, fill] of fills.entries()) {
        context.fillStyle = `rgb(${fill})`;
        context.fillRect(place * size, 0, size, size);
      }
      return canvas.toDataURL();
    },
    [side, colours] as const,
  );
  return Buffer.from(dataUrl.split(',')[1] ?? '', 'base64');
}

/** The colour in the middle of each picture or canvas, all read in the same moment. */
const readColours = (pictures: Locator) =>
  pictures.evaluateAll((elements) =>
    elements.map((element) => {
      // Scaled down to 3 × 3, the pixel at 1, 1 is the middle. Alpha is cut off, which leaves text
      // like '255,0,0'.
      const context = new OffscreenCanvas(3, 3).getContext('2d') as OffscreenCanvasRenderingContext2D;
      context.drawImage(element as HTMLImageElement, 0, 0, 3, 3);
      return context.getImageData(1, 1, 1, 1).data.slice(0, 3).join();
    }),
  );

async function expectSeamlessPanorama(place: Page | Locator): Promise<void> {
  const readTiles = async () => {
    // Out of sight, browsers put off what is left of a picture. Another tile may take the place of this one.
    await tiles(place).evaluateAll((elements) => elements[2]?.scrollIntoView({ block: 'nearest' }));
    return readColours(tiles(place).locator('img'));
  };
  await expect.poll(readTiles, PATIENCE).toEqual([RED, GREEN, BLUE]);
  // The distance from a tile's upper left corner to the upper right one of the tile before, which
  // is `boxes[place]` because `slice(1)` shifts the index. A gap of 4 px fails, a rounding of 0.3
  // passes, and a tile that wraps into the next row fails too. The colours are checked first, for
  // with fewer than two tiles the maximum is -Infinity and would pass.
  const readSeams = () =>
    tiles(place).evaluateAll((elements) => {
      const boxes = elements.map((element) => element.getBoundingClientRect());
      return boxes
        .slice(1)
        .map(({ left, top }, place) => Math.hypot(left - (boxes[place]?.right ?? 0), top - (boxes[place]?.top ?? 0)));
    });
  // The block that joins the tiles is stored after the last of them.
  await expect.poll(async () => Math.max(...(await readSeams())), PATIENCE).toBeLessThan(0.5);
}

async function deletePanorama(page: Page): Promise<void> {
  await page.locator('[data-qel-block-delete]').click();
  // The three tiles go as one block. The wait fits a gallery with a single block.
  await page.locator('[data-qel-block-item]').waitFor({ state: 'detached' });
}

beforeAll(async () => {
  town = await openTown({ devCode: DEV_CODE });
  [anna, vera] = await Promise.all([town.desktop(), town.phone()]);
  // An init script works from the next document on, so the page is reloaded before anyone
  // registers. It also holds for the reloads in the tests.
  await vera.addInitScript('delete globalThis.ImageDecoder');
  await vera.reload();
  await Promise.all([register(anna, 'anna', { displayName: 'Анна' }), register(vera, 'vera', { displayName: 'Вера' })]);
  await wide.requestFriendship(anna, 'vera');
  await compact.acceptFriendship(vera, 'anna');
});
afterAll(() => town.close());

// The pairs are functions, because this table is read before `beforeAll` has assigned the pages.
describe.each([
  { device: 'a desktop', people: () => [anna, vera] as const },
  { device: 'a phone', people: () => [vera, anna] as const },
])('on $device', ({ people }) => {
  test('a friend sees a saved look at once, in the open card and in the list', async () => {
    const [owner, friend] = people();
    // The friend's card is open before the change is made, so the new look has to arrive there by
    // itself.
    await lookAtFriend(friend);
    await openCustomiser(owner);
    await owner.getByRole('textbox', { name: 'Имя (ник)' }).fill('Капитан');
    await statusField(owner).fill('На Ладоге');
    await button(owner, /Радуга неон/).click();
    await chooseTab(owner, 'Рамка');
    await button(owner, /Розовый ореол/).click();
    await save(owner);

    await sees(dialog(friend), 'Капитан');
    const status = dialog(friend).locator('[data-qel-status]').filter({ hasText: 'На Ладоге' });
    expect(await status.getAttribute('style')).toContain('gradient');
    await dialog(friend).locator(PINK_FRAME).first().waitFor();
    await close(friend);
    await friend
      .locator('li, button')
      .filter({ hasText: owner === anna ? '@anna' : '@vera' })
      .locator(PINK_FRAME)
      .first()
      .waitFor();
  });

  test('an avatar is the piece that was dragged in, and its upload keeps unsaved edits', async () => {
    const [owner] = people();
    await openCustomiser(owner);
    await statusField(owner).fill('У причала');
    await pick(button(owner, 'Аватарка (Фото / GIF)'), 'wide.png', await paintSquares(1000, [RED, GREEN, BLUE, WHITE]));
    const viewport = owner.getByRole('application', { name: 'Область кадрирования' });
    // A trial click waits until the button could be pressed and presses nothing: by then the
    // picture is ready to be dragged.
    await button(owner, 'Применить').click({ trial: true });
    // Three pulls of 140 px pass the 360 px to the picture's left end.
    for (let pull = 0; pull < 3; pull += 1) {
      await viewport.dragTo(viewport, { sourcePosition: { x: 50, y: 120 }, targetPosition: { x: 190, y: 120 } });
    }
    await button(owner, 'Применить').click();

    const avatar = dialog(owner).locator('[data-qel-avatar-position] img');
    // 420 px of pulling against 360 leaves 60 too many, so the crop has to stop at the edge. Its
    // middle is then red, while an undragged crop would lie between green and blue.
    await expect.poll(() => readColours(avatar), PATIENCE).toEqual([RED]);
    expect(
      await avatar.evaluate(({ naturalWidth, naturalHeight }: HTMLImageElement) => [naturalWidth, naturalHeight]),
    ).toEqual([512, 512]);
    // The avatar is uploaded before the form is saved, and the typed status must survive the
    // answer.
    expect(await statusField(owner).inputValue()).toBe('У причала');
    await save(owner);
  });

  test('a panorama has no seams, after a reload and for others too', async () => {
    const [owner, friend] = people();
    await openCustomiser(owner, 'Фото');
    await pick(preset(owner, '3x1'), 'lake.png', await paintSquares(1000, [RED, GREEN, BLUE]));
    await owner.getByText('Ячейки #1–#3').waitFor();
    await expectSeamlessPanorama(dialog(owner));

    await owner.reload();
    await openOwnProfile(owner);
    await expectSeamlessPanorama(owner);
    await lookAtFriend(friend);
    await expectSeamlessPanorama(dialog(friend));
    await close(friend);
  });

  test('the tiles of an animated panorama show the same frame', async () => {
    const [owner] = people();
    const frames = [0, 1, 2, 3].map((pixels) => ({ pixels, control: { delayCs: 7 } }));
    const customise = button(owner, 'Кастомизация профиля');
    await beginAt(customise, () => openOwnProfile(owner));
    await customise.click();
    await chooseTab(owner, 'Фото');
    // The panorama of the test before is still there, and the checks here count on three tiles.
    await deletePanorama(owner);
    // The bytes are a GIF under a name that ends in .jpg. Its 90 × 30 pixels are cut into three
    // squares of 30.
    await pick(
      preset(owner, '3x1'),
      'waves.jpg',
      Buffer.from(buildGif({ width: 90, height: 30, frames, loopCount: 0 })),
    );
    await owner.getByText('Ячейки #1–#3').waitFor();

    const canvases = dialog(owner).locator('[data-qel-gif-synced=true]');
    await tiles(dialog(owner)).first().scrollIntoViewIfNeeded();
    await canvases.nth(2).waitFor();
    // Samples go on until four different colours have been seen. In each sample the three canvases
    // must agree, so a single one that lags by a frame fails. If a frame did not show, the loop
    // would run until the test times out.
    for (const seen = new Set<string | undefined>(); seen.size < frames.length; ) {
      const [first, ...others] = await readColours(canvases);
      expect(others).toEqual([first, first]);
      seen.add(first);
    }
    await deletePanorama(owner);
    await close(owner);
  });
});

test('a cut goes on when the window narrows and the dialog closes', async () => {
  const slicer = /panorama\.worker/;
  const size = anna.viewportSize() as { width: number; height: number };
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  // The script that cuts is held back until `release` is called, so the cut is surely under way
  // while the window and the dialog change.
  await anna.route(slicer, (route) => released.then(() => route.continue()));
  await openCustomiser(anna, 'Фото');
  await pick(preset(anna, '3x1'), 'lake.png', await paintSquares(100, [RED, GREEN, BLUE]));
  await sees(anna, 'Нарезка...');

  await anna.setViewportSize({ ...size, width: 1100 });
  await anna.locator('[data-qel-profile-editable]').getByText('Нарезка...').waitFor();
  // Closed before the release: the cut has to end without a dialog to show it.
  await close(anna);
  await anna.setViewportSize(size);
  release();

  await openCustomiser(anna, 'Фото');
  await anna.getByText('Ячейки #1–#3').waitFor();
  await anna.unroute(slicer);
  await deletePanorama(anna);
  await close(anna);
});

test('the wide dialog asks before it drops a change, and each answer does what it says', async () => {
  // Makes one attempt to close and gives one answer. The first answer below leaves the form open,
  // the second drops the draft and the third saves it; the text of the status tells which
  // happened.
  const answer = async (text: string) => {
    await button(anna, 'Закрыть профиль').click();
    await button(anna, text).click();
  };
  await openCustomiser(anna);
  await statusField(anna).fill('Черновик');
  await answer('Продолжить редактирование');
  expect(await statusField(anna).inputValue()).toBe('Черновик');
  await answer('Выйти без сохранения');

  await openCustomiser(anna);
  // What the avatar test saved for Anna, so the draft is gone.
  expect(await statusField(anna).inputValue()).toBe('У причала');
  await statusField(anna).fill('Дома');
  await answer('Сохранить и выйти');
  await dialog(anna).waitFor({ state: 'detached' });
  await openOwnProfile(anna);
  await sees(dialog(anna), 'Дома');
  await close(anna);
});

test('a click on the status in the card does not drop a panorama that is being cut', async () => {
  const picture = await paintSquares(8, [RED, GREEN, BLUE]);
  let startCutting = () => {};
  const clicked = new Promise<void>((resolve) => (startCutting = resolve));
  await anna.route(/panorama\.worker/, (route) => clicked.then(() => route.continue()), { times: 1 });
  await openCustomiser(anna, 'Фото');
  await pick(preset(anna, '3x1'), 'lake.png', picture);
  await sees(anna, 'Нарезка...');
  // The button shows the status or, without one, an offer to add it. The pattern takes both, so
  // the test does not hang on what was saved before.
  await button(dialog(anna), /^(Дома|Добавить статус)/).click();
  await statusField(anna).waitFor();
  startCutting();

  await expectSeamlessPanorama(dialog(anna));
  await chooseTab(anna, 'Фото');
  await deletePanorama(anna);
  await close(anna);
});

test('the sheet asks before it drops a change, and each answer does what it says', async () => {
  await openCustomiser(vera);
  await statusField(vera).fill('Черновик');
  await button(vera, 'Отмена').click();
  await button(vera, 'Продолжить').click();
  expect(await statusField(vera).inputValue()).toBe('Черновик');
  await button(vera, 'Отмена').click();
  await button(vera, 'Сбросить и закрыть').click();
  await dialog(vera).waitFor({ state: 'detached' });
  // The status from Vera's own round of the avatar test.
  await sees(vera, 'У причала');
});

test('on a low phone nothing of the form shows below its buttons', async () => {
  const size = vera.viewportSize();
  await vera.setViewportSize({ width: 320, height: 640 });
  await openCustomiser(vera);
  // Looks 4 px above the lower edge, in the middle: whatever is on top there must belong to the
  // footer.
  const isFootAtTheEdge = () =>
    vera.evaluate(() => Boolean(document.elementFromPoint(innerWidth / 2, innerHeight - 4)?.closest('footer')));
  await expect.poll(isFootAtTheEdge, PATIENCE).toBe(true);
  await close(vera);
  // Vera's page is shared, so the next test needs its old size.
  if (size) await vera.setViewportSize(size);
});

test.each([
  { width: 390, height: 844 },
  { width: 844, height: 390 },
])('a phone of $width × $height shows the photos together with their settings', async (phone) => {
  const size = vera.viewportSize();
  await vera.setViewportSize(phone);
  await openCustomiser(vera, 'Фото');
  // The topmost element at the target's centre must be the target or lie in it. If something else
  // covers the centre the answer is false; outside the window there is no element, and
  // `contains(null)` is false too.
  const isInSight = (target: Locator) =>
    target.evaluate((element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    });
  const parts = [
    dialog(vera).locator('[data-qel-gallery-slot]').first(),
    dialog(vera).getByRole('tab', { name: 'Фото' }),
    button(vera, 'Сохранить оформление'),
  ];
  await expect.poll(() => Promise.all(parts.map(isInSight)), PATIENCE).toEqual([true, true, true]);
  await close(vera);
  if (size) await vera.setViewportSize(size);
});

test('unsaved edits wait on a phone while something else takes the screen', async () => {
  await openCustomiser(vera);
  await statusField(vera).fill('Черновик');
  // As the Android shell does for a tapped invitation.
  const invitation = { detail: { watchPartyId: 'gone' } };
  // What counts here is that the event closes the dialog without a question, and that the draft is
  // back with the tab.
  await vera.evaluate((init) => dispatchEvent(new CustomEvent('qel:open_watch_party', init)), invitation);
  await dialog(vera).waitFor({ state: 'detached' });
  await compact.openTab(vera, 'Профиль');
  expect(await statusField(vera).inputValue()).toBe('Черновик');
  await button(vera, 'Отмена').click();
  await button(vera, 'Сбросить и закрыть').click();
});

test('a photo goes up without the place where it was taken, and unsaved edits outlast a narrowed window', async () => {
  const gleb = await town.arrive({ viewport: { width: 1280, height: 800 } }, '/');
  await register(gleb, 'fotograf');
  const dataUrl = await gleb.evaluate(() => document.createElement('canvas').toDataURL('image/jpeg'));
  const jpeg = Buffer.from(dataUrl.split(',')[1] ?? '', 'base64');
  // A metadata segment: two bytes of marker, then its length 0x13 = 19, which is 2 for the length
  // itself, 6 for Exif with two zeros and 11 for the text. `latin1` keeps one byte per character.
  const exif = Buffer.from('\xff\xe1\0\x13Exif\0\0GPS 60N 31E', 'latin1');
  const photo = Buffer.concat([jpeg.subarray(0, 2), exif, jpeg.subarray(2)]);

  await gleb.locator('[data-qel-sidebar-profile]').click();
  await button(gleb, 'Кастомизация профиля').click();
  await statusField(gleb).fill('Черновик');
  await gleb.setViewportSize({ width: 700, height: 800 });
  await pick(button(gleb, 'Аватарка (Фото / GIF)'), 'home.jpg', photo);
  await button(gleb, 'Применить').click();
  await dialog(gleb).locator('[data-qel-avatar-position] img').waitFor();
  expect(await statusField(gleb).inputValue()).toBe('Черновик');

  await chooseTab(gleb, 'Фото');
  await pick(gleb.locator('[data-qel-gallery-upload-btn]'), 'home.jpg', photo);
  // One row tells the three paths at once. `->> 0` takes the first picture of the gallery, which
  // is missing until the second upload is stored.
  const findPictures = () =>
    town.server.rows<Record<'cropped' | 'original' | 'shown', string>>(
      `SELECT avatarUrl AS cropped, avatarOriginalUrl AS original, profileMedia ->> 0 AS shown
         FROM users WHERE username = 'fotograf'`,
    )[0];
  await expect.poll(() => findPictures()?.shown).toBeTruthy();
  const { cropped, original = '', shown = '' } = findPictures() ?? {};
  expect(original).not.toBe(cropped);
  for (const path of [original, shown]) {
    const stored = await gleb.request.get(path);
    // A search for the letters finds the place if the bytes were stored as they came; the type
    // shows that the picture is still a JPEG.
    expect([stored.headers()['content-type'], (await stored.body()).includes('GPS')]).toEqual(['image/jpeg', false]);
  }
  await gleb.close();
});

test('the late answer to an upload does not undo what was saved meanwhile', async () => {
  const person = await registerSession(town.server, 'pozdno');
  const { session } = person;
  const { server } = session.environment;
  const { fetch } = server;
  // The first request reaches the server, but before its answer is handed over a second change is
  // saved. The answer is then older than the state. That the mock works once matters: the request
  // inside goes through the real `fetch`.
  vi.spyOn(server, 'fetch').mockImplementationOnce(async (...request) => {
    const answer = await fetch(...request);
    await ownProfileOf(session).updateProfile({ statusText: 'Новый' });
    return answer;
  });
  await ownProfileOf(session).uploadBanner(new Blob([new Uint8Array(await paintSquares(8, [BLUE]))]));
  expect(session.store.getState().user).toMatchObject({
    statusText: 'Новый',
    bannerUrl: expect.stringMatching(/png$/),
  });
  person.close();
});

test('with 26 pictures no panorama has room, and the server refuses a 28th', async () => {
  const buffer = await paintSquares(8, [BLUE]);
  const uploadButton = anna.locator('[data-qel-gallery-upload-btn]');
  await openCustomiser(anna, 'Фото');
  const { delayMs } = anna.line;
  anna.line.delayMs = 0; // one after the other
  const [picker] = await Promise.all([anna.waitForEvent('filechooser'), uploadButton.click()]);
  await picker.setFiles(
    Array.from({ length: 26 }, (_, number) => ({ name: `${number}.png`, mimeType: 'image/png', buffer })),
  );
  // Each upload redraws the dialog: slow where there is no graphics card.
  await anna.getByText('Расстановка фото (26/27)', { exact: true }).first().waitFor({ timeout: 90_000 });
  anna.line.delayMs = delayMs;
  const presets = await anna.locator('[data-qel-panorama-preset]').allTextContents();
  // A set of `true` alone means that every preset says so; with no presets at all the set would be
  // empty and the test would fail.
  expect(new Set(presets.map((text) => text.includes('нет места')))).toEqual(new Set([true]));
  await close(anna);

  // Her other device fills the gallery while the picker is open on the phone.
  const elsewhere = await Person.arrive(town.server, 'login', 'vera', { password: PASSWORD });
  await openCustomiser(vera, 'Фото');
  // The chooser opens while there is still room, so the page lets the upload begin and the refusal
  // has to come from the server.
  const [phonePicker] = await Promise.all([
    vera.waitForEvent('filechooser'),
    vera.locator('[data-qel-gallery-upload-btn]').click(),
  ]);
  elsewhere.line.delayMs = 0;
  for (let slot = 0; slot < 27; slot += 1)
    await ownProfileOf(elsewhere.session).uploadGalleryMedia(new Blob([new Uint8Array(buffer)]));
  elsewhere.close();
  await phonePicker.setFiles({ name: 'last.png', mimeType: 'image/png', buffer });
  await seesToast(vera, 'Максимум 27 фото в профиле');
  await sees(vera, 'Расстановка фото (27/27)');
});

test("a friend's changed key warns in the dialog until it is confirmed", async () => {
  const warning = anna.locator('[data-qel-tofu-warning]');
  await lookAtFriend(anna);
  // Without this wait a count of 0 could mean that the card has not loaded yet.
  await anna.locator('[data-qel-safety-number-card]').waitFor();
  expect(await warning.count()).toBe(0);

  const gleb = await registerSession(town.server, 'gleb');
  await administrationOf(gleb.session).activateDev(DEV_CODE);
  const [account] = (await gleb.session.search('vera')).users;
  await administrationOf(gleb.session).devResetUserPassword(account?.id ?? '', 'новый пароль');
  gleb.close();
  await signIn(vera, 'vera', 'новый пароль');

  // Anna's dialog has stayed open since the check above, so the warning has to reach it by itself.
  await sees(warning, 'Ключ шифрования @vera изменился. Сверьте Safety Number перед подтверждением.');
  await button(warning, 'Подтвердить ключ').click();
  await warning.waitFor({ state: 'detached' });
});
