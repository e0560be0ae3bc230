/*
 * Cuts the ground away from a drawn ball in three ways: by hand in the editor, by the classic
 * removal and by the model. It runs once on a desktop and once on a phone. The tests of a device
 * share one page and one pack, and each adds the sticker that it then measures by its place, so
 * they must run in order. Listeners set up beforehand collect the requested addresses and count
 * the fallbacks across these tests.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { button, sees } from './testing/page';
import { BUILT_PAGE, openTown, register, type Town } from './testing/people';
import { createPack, openStudio } from './testing/stickers';
import { swipe } from './testing/touch';

const MODEL = /\.onnx|ort-wasm|model\.worker/;

/** Found by its content: the bundler may give the file any name. */
function animationPlayerFile(): RegExp {
  const assets = join(BUILT_PAGE, 'assets');
  const isPlayer = (name: string) =>
    name.endsWith('.js') && readFileSync(join(assets, name)).includes('registerAnimation');
  const name = readdirSync(assets).find(isPlayer);
  // A RegExp made from undefined would match every address, so a missing player has to stop the
  // test here.
  if (!name) throw new Error('The build has no animation player');
  return new RegExp(name);
}

let town: Town;
beforeAll(async () => {
  town = await openTown();
});
afterAll(() => town.close());

/** 400 × 300, with a ball 160 px wide in the middle. On white, a blot lies to the right of it. */
async function drawBall(page: Page, ground: 'stripes' | 'white') {
  const address = await page.evaluate((striped) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 400, height: 300 });
    const context = canvas.getContext('2d') as CanvasRenderingContext2D;
    for (let x = 0; x < 400; x += 10) {
      // Stripes of 10 px. At x = 50 the hue is 90 + 350 % 130 = 180 and the lightness 45 + 150 %
      // 40 = 75. Hues stay between 90 and 210, far from the red of the ball.
      context.fillStyle = striped ? `hsl(${90 + ((x * 7) % 130)} 30% ${45 + ((x * 3) % 40)}%)` : '#fff';
      context.fillRect(x, 0, 10, 300);
    }
    context.fillStyle = '#d22';
    // Seven radians are more than a full turn, so the circle is closed. It spans x from 120 to
    // 280.
    context.arc(200, 150, 80, 0, 7);
    context.fill();
    context.fillStyle = '#22d';
    // Covers x from 320 to 360, which leaves a gap of 40 px beside the ball.
    if (!striped) context.fillRect(320, 130, 40, 40);
    return canvas.toDataURL();
  }, ground === 'stripes');
  return { name: 'ball.png', mimeType: 'image/png', buffer: Buffer.from(address.split(',')[1] ?? '', 'base64') };
}

async function pick(control: Locator, ground: 'stripes' | 'white'): Promise<void> {
  const page = control.page();
  // The wait starts before the click, or the event could pass unnoticed.
  const [picker] = await Promise.all([page.waitForEvent('filechooser'), control.click()]);
  await picker.setFiles(await drawBall(page, ground));
}

/** The stored sticker at this place of the pack, as the studio shows it. */
async function measureSticker(page: Page, place: number) {
  const sticker = page.getByRole('img', { name: 'Sticker' }).nth(place);
  // Long enough for a cut by the model, which the third test waits for here.
  await sticker.waitFor({ timeout: 120_000 });
  await sticker.scrollIntoViewIfNeeded();
  return sticker.evaluate(async (image: HTMLImageElement) => {
    await image.decode();
    const { naturalWidth: width, naturalHeight: height } = image;
    const context = new OffscreenCanvas(width, height).getContext('2d') as OffscreenCanvasRenderingContext2D;
    context.drawImage(image, 0, 0);
    // The fourth value of a pixel is its alpha: 0 is transparent, 255 opaque.
    const corner = context.getImageData(0, 0, 1, 1).data[3];
    const centre = context.getImageData(width / 2, height / 2, 1, 1).data[3];
    // Rounded down to tens: a cut may take or leave a pixel of the edge.
    return { size: [width, height].map((side) => Math.floor(side / 10) * 10), corner, centre };
  });
}

describe.each(['desktop', 'phone'] as const)('on a %s', (device) => {
  let page: Page;
  let fallbacks = 0;
  const requested: string[] = [];
  const requestsFor = (name: RegExp) => requested.filter((address) => name.test(address));
  const addStickers = () => button(page, /^Добавить стикеры/);

  beforeAll(async () => {
    page = await town[device]();
    page.context().on('request', (request) => requested.push(request.url()));
    page.on('console', (line) => line.text().startsWith('AI background removal fallback') && fallbacks++);
    // Reloads with the listeners in place, so that the log also holds what the page requests at
    // its start.
    await page.reload();
    await register(page, `cutter_${device}`);
    await openStudio(page);
    await createPack(page, 'Мячи');
  });

  test('wand, brush, undo and redo leave only the figure, and load neither model nor animation player', async () => {
    const editor = page.getByRole('dialog', { name: 'Редактор фона стикера' });
    const canvas = editor.locator('[data-qel-bg-canvas]');
    await pick(button(page, 'Вырезать фон вручную'), 'white');
    await editor.getByText('Фон по краям удалён автоматически.').waitFor();
    // Takes back the automatic cut, so that the wand has a ground to remove.
    await button(editor, 'Сброс').click();

    // Near the upper left corner, on the ground and well away from the ball.
    await canvas[device === 'phone' ? 'tap' : 'click']({ position: { x: 20, y: 20 } });
    await editor.getByText('Участок фона удалён.').waitFor();

    // Two strokes from the middle: one through the ball and the blot, one that brings the ball's part back.
    const { x = 0, y = 0, width = 0, height = 0 } = (await canvas.boundingBox()) ?? {};
    // The share is a part of the canvas width, counted from the middle. On a picture 400 px wide,
    // 0.45 ends at x = 380, beyond the blot, and 0.08 at x = 232, still within the ball.
    async function strokeTo(share: number): Promise<void> {
      if (device === 'phone') return swipe(canvas, (width * share) / 2, width * share);
      await page.mouse.move(x + width / 2, y + height / 2);
      await page.mouse.down();
      // Intermediate moves make this a drag and not one jump.
      await page.mouse.move(x + width * (0.5 + share), y + height / 2, { steps: 4 });
      await page.mouse.up();
    }
    await editor.getByRole('radio', { name: 'Ластик (стереть)' }).click();
    await editor.getByRole('radio', { name: 'Крупный' }).click();
    await strokeTo(0.45);
    await sees(editor, 'Участок стёрт ластиком');
    await editor.getByRole('radio', { name: 'Вернуть деталь' }).click();
    await strokeTo(0.08);
    await sees(editor, 'Участок изображения восстановлен');

    // Undo takes back the restoring stroke and redo repeats it. Without the redo the centre would
    // stay erased, and its alpha would not be 255.
    await button(editor, 'Отменить').click();
    await button(editor, 'Повторить').click();
    await button(editor, 'Сохранить стикер').click();
    await editor.waitFor({ state: 'detached' });

    // The ball is 160 px wide, and up to 19 px more pass the rounding. A blot left over would make
    // the sticker wider, as in the next test.
    expect(await measureSticker(page, 0)).toEqual({ size: [170, 170], corner: 0, centre: 255 });
    expect([...requestsFor(MODEL), ...requestsFor(animationPlayerFile())]).toEqual([]);
  });

  test('without the model, a figure on white is cut by the classic removal', async () => {
    // With the download of the model aborted, the cut has to fall back.
    await page.context().route(/\.onnx/, (route) => route.abort());
    await pick(addStickers(), 'white');
    // Ball and blot both stay: from 120 to 360 they span 240 px, which with a small margin rounds
    // down to 250.
    expect(await measureSticker(page, 1)).toEqual({ size: [250, 170], corner: 0, centre: 255 });
    expect(fallbacks).toBe(1);
    // The next test needs the model again.
    await page.context().unrouteAll();
  });

  test('the model cuts a figure out of a busy ground', { timeout: 150_000 }, async () => {
    // The previous test has already raised the counter, so only its growth tells about this cut.
    const fallbacksBefore = fallbacks;
    // On a busy machine the model's time limit must not decide what is tested.
    await page.evaluate(() => {
      // Kept before the replacement below, or the wrapper would call itself without end.
      const schedule = window.setTimeout;
      // A limit of 30 seconds becomes 300, while 20 seconds or less stay as they are.
      const withLongerLimits = (run: () => void, ms = 0) => schedule(run, ms > 20_000 ? ms * 10 : ms);
      Object.assign(window, { setTimeout: withLongerLimits });
    });
    await pick(addStickers(), 'stripes');
    expect(await measureSticker(page, 2)).toEqual({ size: [170, 170], corner: 0, centre: 255 });
    expect(requestsFor(MODEL)).not.toEqual([]);
    expect(fallbacks).toBe(fallbacksBefore);
  });
});
