/*
 * Runs the crop dialogs in a real browser, from reading a file to the blob that `onConfirm`
 * receives. Most tests open a striped picture, move it by pointer, wheel, keys or buttons, and
 * then compare the preview's transform or single pixels of the PNG. The expected numbers depend on
 * the page size that is set before each test, because the crop viewport is derived from the
 * window's width.
 */
import '../../widgets/look/scale.css';
import '../../widgets/look/ground.css';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { cleanup, render } from 'vitest-browser-react';
import { readPixels } from '../gif/testing/browserFrames';
import { buildGif } from '../gif/testing/buildGif';
import { AvatarCropModal } from './AvatarCropModal';
import { type CropAspect, readFileForCrop } from './readFileForCrop';
import { stripedPicture } from './testing/stripedPicture';

const [GREEN, BLUE, WHITE, CLEAR] = ['0,255,0,255', '0,0,255,255', '255,255,255,255', '0,0,0,0'];

/**
 * Exact names are needed because "Сбросить" is also the beginning of "Сбросить кадрирование".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const viewport = () => page.getByLabelText('Область кадрирования').element();
const transform = () => page.getByAltText('Предпросмотр').element().style.transform;

async function open(file: File, aspect: CropAspect = '1:1') {
  const [onCancel, onConfirm] = [vi.fn(), vi.fn<(result: Blob, original: File) => void>()];
  const pending = await readFileForCrop(file, aspect);
  const screen = await render(<AvatarCropModal pending={pending} onCancel={onCancel} onConfirm={onConfirm} />);
  return { screen, onCancel, onConfirm };
}

async function openStripes(aspect: CropAspect) {
  const file = await stripedPicture();
  const dialog = await open(file, aspect);
  // The button is enabled only once the picture has loaded and been measured, so gestures made
  // after this meet the real size.
  await expect.element(button('Применить')).toBeEnabled();

  async function apply() {
    await button('Применить').click();
    const [result, original] = await vi.waitUntil(() => dialog.onConfirm.mock.lastCall, { timeout: 15_000 });
    expect([result.type, original]).toEqual(['image/png', file]);
    const bitmap = await createImageBitmap(result);
    const { width, height } = bitmap;
    const pixels = readPixels(bitmap, width, height);
    // Joins the four RGBA bytes of one pixel into text such as "0,0,255,255", to compare with the
    // colours above.
    const at = (x: number, y: number) => pixels.slice((y * width + x) * 4, (y * width + x + 1) * 4).join();
    return { size: [width, height], at };
  }
  return { ...dialog, apply };
}

/**
 * The event's `button` is 0 by default, which the viewport requires of a press. Waiting for a
 * frame lets React render, since the next move reads the gesture from the last render.
 */
async function finger(type: 'down' | 'move' | 'up', pointerId: number, clientX: number, clientY = 0) {
  viewport().dispatchEvent(new PointerEvent(`pointer${type}`, { pointerId, clientX, clientY, bubbles: true }));
  await new Promise(requestAnimationFrame);
}

beforeEach(() => page.viewport(390, 844));
afterEach(async () => {
  await cleanup();
  vi.restoreAllMocks();
});

it('an avatar is the round 512 × 512 piece that was dragged in', async () => {
  const { apply } = await openStripes('1:1');
  // Half a square to the left, and downwards, where there is no room.
  await userEvent.dragAndDrop(viewport(), viewport(), {
    sourcePosition: { x: 180, y: 100 },
    targetPosition: { x: 60, y: 140 },
  });
  const { size, at } = await apply();
  expect(size).toEqual([512, 512]);
  // The viewport is 240 px wide and shows half of the green and half of the blue square. Moved
  // left by 120 px, it holds just the blue one. The points lie close to the rim of the circle.
  expect([at(3, 256), at(508, 256), at(256, 3), at(256, 508)]).toEqual([BLUE, BLUE, BLUE, BLUE]);
  // Corners outside the circle are transparent.
  expect([at(0, 0), at(511, 511)]).toEqual([CLEAR, CLEAR]);
});

it('a banner is filled to its edges, also where the viewport is not exactly 16:9', async () => {
  await page.viewport(326, 700);
  const { size, at } = await (await openStripes('16:9')).apply();
  expect(size).toEqual([1280, 720]);
  // The edge between green and blue is at 640, the middle of 1280, so 630 and 650 lie on either
  // side of it.
  expect([at(0, 0), at(630, 0), at(650, 719), at(1279, 719)]).toEqual([GREEN, GREEN, BLUE, BLUE]);
});

it('two fingers zoom, the remaining one drags on, and zooming out pulls the picture back over the viewport', async () => {
  const { apply } = await openStripes('1:1');
  await finger('down', 1, 100);
  await finger('down', 2, 140);
  // The distance between the fingers grows from 40 to 200, five times as much, but the zoom stops
  // at 3.
  await finger('move', 2, 300);
  await expect.poll(transform).toBe('translate(0px, 0px) scale(3)');
  await finger('up', 2, 300);
  await finger('move', 1, -5000, 5000);
  // The picture covers 960 × 240 at zoom 1. At zoom 3 it can move by (2880 - 240) / 2 = 1320
  // sideways and (720 - 240) / 2 = 240 up or down.
  await expect.poll(transform).toBe('translate(-1320px, 240px) scale(3)');

  await page.getByRole('slider', { name: 'Масштаб' }).fill('1');
  // At zoom 1 the room shrinks to (960 - 240) / 2 = 360 sideways and none vertically.
  await expect.poll(transform).toBe('translate(-360px, 0px) scale(1)');
  expect((await apply()).at(3, 256)).toBe(WHITE);
});

it('buttons, wheel and keys change the framing, and the result follows the zoom', async () => {
  const { apply } = await openStripes('1:1');
  await button('Увеличить').click();
  const wheel = () => viewport().dispatchEvent(new WheelEvent('wheel', { deltaY: -100, cancelable: true }));
  // `dispatchEvent` returns false when the default was prevented, so this shows that the page
  // would not scroll. Both events come before a render and still count: 1.2 + 0.1 + 0.1 = 1.4.
  expect([wheel(), wheel()]).toEqual([false, false]);
  await expect.poll(transform).toContain('scale(1.4)');
  await button('Сбросить кадрирование').click();
  // After the reset this asks for 0.8, and the framing stays at 1.
  await button('Уменьшить').click();
  await expect.poll(transform).toBe('translate(0px, 0px) scale(1)');

  await page.getByRole('slider').fill('3');
  viewport().focus();
  await userEvent.keyboard('{ArrowRight}');
  // At zoom 3 the edge between green and blue stands 16 px right of the middle: at 290 of 512.
  const { at } = await apply();
  // 16 px of the 240 px viewport are about 34 of the 512 px result, and 256 + 34 = 290.
  expect([at(284, 256), at(296, 256)]).toEqual([GREEN, BLUE]);
});

it('asks before a chosen part is given up', async () => {
  const { onCancel } = await openStripes('1:1');
  await button('Увеличить').click();
  await button('Отмена').click();
  await button('Продолжить').click();
  // Escape raises the question again instead of closing, because the zoom is still changed.
  await userEvent.keyboard('{Escape}');
  expect(onCancel).not.toHaveBeenCalled();
  await button('Сбросить').click();
  expect(onCancel).toHaveBeenCalledOnce();
});

it('a GIF named ".jpg" is passed on whole, as a GIF', async () => {
  const bytes = buildGif({ width: 2, height: 2, frames: [{ pixels: 0 }, { pixels: 1 }] });
  const { onConfirm } = await open(new File([bytes], 'cat.jpg', { type: 'image/jpeg' }), '16:9');
  await expect.element(page.getByRole('dialog', { name: 'GIF для шапки 16:9' })).toBeVisible();
  await button('Установить').click();
  const [result, original] = onConfirm.mock.lastCall ?? [];
  // Result and original are one and the same file, already renamed by its content.
  expect([original?.name, original?.type, result]).toEqual(['cat.gif', 'image/gif', original]);
  expect(await result?.arrayBuffer()).toEqual(await new Blob([bytes]).arrayBuffer());
});

// The content has no known format, so the name alone decides which of the two dialogs opens.
it.each([
  ['photo.png', 'Применить'],
  ['film.gif', 'Установить'],
])('%s that is no picture says so', async (name, confirm) => {
  const { onCancel } = await open(new File(['only some words'], name));
  await expect.element(page.getByRole('alert')).toHaveTextContent('не открывается как картинка');
  await expect.element(button(confirm)).toBeDisabled();
  // Nothing was chosen, so the dialog closes without a question.
  await userEvent.keyboard('{Escape}');
  expect(onCancel).toHaveBeenCalledOnce();
});

it('a failed encoding says so, and a result that comes after cancelling is dropped', async () => {
  const { screen, onConfirm } = await openStripes('1:1');
  // Only the first call fails; a null blob is how a canvas reports that it could not encode.
  const toBlob = vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementationOnce((done) => done(null));
  await button('Применить').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось обработать картинку');

  // This call never answers by itself, which leaves the encoding pending until the test finishes
  // it below.
  toBlob.mockImplementationOnce(() => undefined);
  await button('Применить').click();
  await screen.unmount();
  // Answers the pending call by hand after the dialog is gone. The extra frame gives a wrong
  // `onConfirm` time to show up.
  toBlob.mock.lastCall?.[0](new Blob(['png']));
  await new Promise(requestAnimationFrame);
  expect(onConfirm).not.toHaveBeenCalled();
});
