/*
 * Runs the whole preparation in a real browser, with real workers, model and encoders, from a
 * drawn file to the finished sticker. `drawnFile` makes the input, and `prepare` processes it and
 * decodes the exported file again, so sizes and alpha are checked on what would be uploaded.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { alphaAt } from '../pixels/grid';
import { canvasOf, canvasToStickerFile, contextOf } from './canvas';
import { loadStickerPixels } from './pixelWorker';
import { processStickerImage } from './processStickerImage';

// On a busy machine the model's time limit must not decide what is tested.
beforeEach(() => {
  // Nothing advances these two, so a limit set with them never runs out; other clock functions
  // stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function drawnFile(width: number, height: number, draw: (context: CanvasRenderingContext2D) => void) {
  const canvas = canvasOf(new ImageData(width, height));
  draw(contextOf(canvas));
  // Without a type `toBlob` writes PNG, which keeps the drawn pixels and their transparency
  // exactly.
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  return new File([blob ?? ''], 'picked.png', { type: 'image/png' });
}

function fillWhite(context: CanvasRenderingContext2D): void {
  context.fillStyle = '#fff';
  context.fillRect(0, 0, context.canvas.width, context.canvas.height);
}

async function prepare(file: File, removeBg: boolean) {
  const statuses: string[] = [];
  const sticker = await processStickerImage(file, { removeBg, onStatus: (text) => statuses.push(text) });
  const { data, width, height } = await loadStickerPixels(sticker.file);
  // For a sticker of 36 × 56 this is pixel 28 * 36 + 18 = 1026.
  const centre = alphaAt(data, (height >> 1) * width + (width >> 1));
  return { ...sticker, statuses, size: [width, height], corner: alphaAt(data, 0), centre };
}

test.each([
  [2000, 1000, [512, 256]],
  [300, 200, [300, 200]],
  [3000, 1, [512, 1]],
])('an opaque picture of %d × %d becomes a WebP of %j', async (width, height, size) => {
  const { file } = await processStickerImage(await drawnFile(width, height, fillWhite), { removeBg: false });
  // Decoded directly, because `loadStickerPixels` would shrink a file that is too large and hide
  // the mistake.
  const stored = await createImageBitmap(file);
  expect([file.name, file.type, [stored.width, stored.height]]).toEqual(['sticker.webp', 'image/webp', size]);
});

test('the model cuts a ball out of a striped ground, and the result is trimmed', async () => {
  const file = await drawnFile(400, 300, (context) => {
    for (let x = 0; x < 400; x += 10) {
      // Lightness jumps through 45, 75, 65 and 55% from stripe to stripe, so the ground has no
      // single colour to remove.
      context.fillStyle = `hsl(${90 + ((x * 7) % 130)} 30% ${45 + ((x * 3) % 40)}%)`;
      context.fillRect(x, 0, 10, 300);
    }
    context.fillStyle = '#d11';
    context.arc(160, 150, 70, 0, 2 * Math.PI);
    context.fill();
  });
  const sticker = await prepare(file, true);
  expect(sticker).toMatchObject({ hasTransparency: true, corner: 0, centre: 255 });
  // The classic removal would have announced itself last, so this status shows that the model's
  // cut was used.
  expect(sticker.statuses.at(-1)).toContain('ИИ вырезает фон');
  // The ball is 140 pixels across, and a margin of 8 on each side makes 156.
  for (const side of sticker.size) expect(Math.abs(side - 156)).toBeLessThan(8);
});

// When a cut leaves no figure, the source is exported instead, without transparency.
test('a picture in which everything is background stays whole', async () => {
  const sticker = await prepare(await drawnFile(60, 60, fillWhite), true);
  expect(sticker).toMatchObject({ hasTransparency: false, size: [60, 60], corner: 255 });
});

// The drawn 20 × 40 block gains 8 pixels on each side. With removal wanted, only its edge is
// refined, so no status is told.
test.each([true, false])('a cut-out is only trimmed (removeBg: %s)', async (removeBg) => {
  const sticker = await prepare(await drawnFile(100, 100, (context) => context.fillRect(40, 30, 20, 40)), removeBg);
  expect(sticker).toMatchObject({ hasTransparency: true, size: [36, 56], centre: 255, statuses: [] });
});

// The worker answers null for an SVG, and the page then loads it through an image element.
test('an SVG, which a worker cannot decode, is drawn by the page', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><rect width="40" height="30"/></svg>';
  const sticker = await prepare(new File([svg], 'a.svg', { type: 'image/svg+xml' }), false);
  expect(sticker).toMatchObject({ hasTransparency: false, size: [40, 30] });
});

// Both settings end in `exportSticker`, which refuses a picture without visible bounds.
test.each([true, false])('an invisible picture is refused (removeBg: %s)', async (removeBg) => {
  const preparing = processStickerImage(await drawnFile(50, 50, () => undefined), { removeBg });
  await expect(preparing).rejects.toThrow('Картинка полностью прозрачная');
});

test('an animated file is passed on as it is', async () => {
  // Six bytes are no decodable picture, so success also shows that nothing tried to decode them.
  const gif = new File(['GIF89a'], 'cat.gif');
  const { file, hasTransparency } = await processStickerImage(gif, { removeBg: true });
  expect([file === gif, hasTransparency]).toEqual([true, true]);
});

test('a broken picture is refused with a sentence', async () => {
  const preparing = processStickerImage(new File(['no picture'], 'a.png'), { removeBg: true });
  await expect(preparing).rejects.toThrow('Не удалось загрузить изображение для стикера');
});

test('a browser without a WebP encoder gives a PNG, and one without any a sentence', async () => {
  const canvas = canvasOf(new ImageData(4, 4));
  // Bound before the spy replaces the method; otherwise the mock would call itself.
  const toBlob = canvas.toBlob.bind(canvas);
  // The requested type is ignored: the WebP attempt is rejected for its mismatched type, and the
  // PNG attempt then succeeds.
  const encoder = vi.spyOn(canvas, 'toBlob').mockImplementation((done) => toBlob(done, 'image/png'));
  expect(await canvasToStickerFile(canvas)).toMatchObject({ name: 'sticker.png', type: 'image/png' });

  encoder.mockImplementation((done) => done(null));
  await expect(canvasToStickerFile(canvas)).rejects.toThrow('Не удалось экспортировать стикер');
});
