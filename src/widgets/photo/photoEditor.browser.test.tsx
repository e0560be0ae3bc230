/*
 * Drives the photo editor in a real browser, with real mouse and keys, and compares the pixels it
 * shows with the pixels it hands over. Most tests make a picture on a canvas, open it in the
 * modal, edit it through the visible controls and read the result back. The later groups skip the
 * modal and call opening, exporting and colour filtering directly. The patterns are chosen so that
 * a few numbers tell whether something is hidden: a red square for a face, and fine black stripes
 * for small print.
 */
import '../look/scale.css';
import '../look/ground.css';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { invokeTopBackHandler } from '../overlays/backHandlers';
import { filterColours } from './colourFilter';
import { exportEditedPhoto } from './exportPhoto';
import { openPicture } from './openPicture';
import { PhotoEditorModal } from './PhotoEditorModal';
import { DEFAULT_SNAPSHOT, FILTER_PRESETS, type PhotoEditSnapshot } from './snapshot';

const WIDTH = 600;
const HEIGHT = 400;
/** What must not be seen by anybody else: a red face in the upper left of a striped picture. */
const FACE = { x: 0.2, y: 0.25, size: 24 };

function draw(width: number, height: number, paint: (context: CanvasRenderingContext2D) => void) {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d') as unknown as CanvasRenderingContext2D;
  paint(context);
  return { canvas, context };
}

function photoWithFace() {
  const { canvas } = draw(WIDTH, HEIGHT, (context) => {
    // Twelve stripes of 50 px, each with a red of only 40, so `hasFace` can't take one for the
    // face.
    for (let stripe = 0; stripe < 12; stripe += 1) {
      context.fillStyle = `rgb(40 ${60 + stripe * 12} ${200 - stripe * 9})`;
      context.fillRect((stripe * WIDTH) / 12, 0, WIDTH / 12, HEIGHT);
    }
    context.fillStyle = 'rgb(255 0 0)';
    context.fillRect(FACE.x * WIDTH - FACE.size / 2, FACE.y * HEIGHT - FACE.size / 2, FACE.size, FACE.size);
  });
  return canvas.convertToBlob().then((blob) => new File([blob], 'Двор.png', { type: blob.type }));
}

async function readPixels(source: Blob | HTMLCanvasElement) {
  const image = await createImageBitmap(source);
  const { context } = draw(image.width, image.height, (target) => target.drawImage(image, 0, 0));
  return context.getImageData(0, 0, image.width, image.height);
}

/** Comparing a million numbers one by one takes seconds. */
async function fingerprint({ data, width, height }: ImageData): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', data));
  // The size is part of the text, since the same bytes could also belong to a picture of another
  // shape.
  return `${width} × ${height}: ${digest.join()}`;
}

/**
 * `some` runs over single bytes, four to a pixel; the remainder picks out the red ones, and the
 * next two are green and blue.
 */
const hasFace = ({ data }: ImageData) =>
  data.some((red, at) => at % 4 === 0 && red > 200 && (data[at + 1] ?? 0) < 60 && (data[at + 2] ?? 0) < 60);

/** Between the lightest and the darkest pixel around the middle of a row, as seen on white. */
function contrastInRow({ data, width, height }: ImageData, y: number): number {
  // Index of the pixel 20 to the left of the middle. At 600 × 400 and y = 0.5 that is 200 × 600 +
  // 300 − 20 = 120280.
  const first = Math.round(y * height) * width + Math.round(width / 2) - 20;
  const lights = Array.from({ length: 40 }, (_, x) => {
    const [red = 0, , , alpha = 0] = data.subarray((first + x) * 4);
    // Red stands for all colours, as the patterns measured here are black on white or on nothing.
    // A transparent pixel counts as 255, an opaque black one as 0.
    return 255 - ((255 - red) * alpha) / 255;
  });
  return Math.max(...lights) - Math.min(...lights);
}

const preview = page.getByRole('img', { name: 'Фото' });
/**
 * Reads the canvas anew at every call, so it has to be called again after each change.
 */
const shown = () => readPixels(preview.element() as HTMLCanvasElement);
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const choose = (role: 'tab' | 'radio', name: string) => page.getByRole(role, { name, exact: true }).click();

/** With the real mouse, from one place of the picture to another (fractions of it). */
async function drag(from: [x: number, y: number], to: [x: number, y: number]) {
  const box = preview.element().getBoundingClientRect();
  // Measured on the box on the page, not in the canvas's own pixels: the picture may be displayed
  // at another size.
  const place = ([x, y]: [number, number]) => ({ x: x * box.width, y: y * box.height });
  await userEvent.dragAndDrop(preview, preview, {
    sourcePosition: place(from),
    targetPosition: place(to),
    force: true, // the crop's handles lie above the picture
  });
}

async function open(file: File, initialCaption = '') {
  const onConfirm = vi.fn<(file: File, caption: string) => void>();
  const onCancel = vi.fn();
  await render(
    <PhotoEditorModal file={file} initialCaption={initialCaption} onConfirm={onConfirm} onCancel={onCancel} />,
  );
  return { onConfirm, onCancel };
}

async function send(onConfirm: ReturnType<typeof vi.fn<(file: File, caption: string) => void>>) {
  await press('Отправить');
  // The edited file is encoded after the click has returned, so the call has to be waited for.
  await expect.poll(() => onConfirm).toHaveBeenCalledOnce();
  const [file, caption] = onConfirm.mock.calls[0] ?? [];
  if (!file) throw new Error('Nothing was sent');
  return { file, caption };
}

beforeEach(() => page.viewport(390, 844));
afterEach(() => vi.restoreAllMocks());

describe('the photo editor', () => {
  it('sends exactly what it shows, after every step was undone and done again', async () => {
    const { onConfirm } = await open(await photoWithFace(), '  У дома ');
    // One entry for each step of the history: below, every entry is undone by a single press.
    // Choosing a tab or a tool inside an entry must therefore not count as a step.
    const steps = [
      () => drag([1, 1], [0.7, 0.6]),
      () => press('Повернуть вправо'),
      async () => {
        await choose('tab', 'Кисть / Замазать');
        await drag([0.3, 0.5], [0.7, 0.8]);
      },
      async () => {
        await choose('radio', 'Замазать (мозаика)');
        await drag([0.72, 0.14], [0.78, 0.26]);
      },
      async () => {
        await choose('tab', 'Фильтры');
        await press('Винтаж');
      },
      () => userEvent.fill(page.getByRole('slider', { name: 'Яркость' }), '130'),
    ];
    await expect.element(preview).toBeVisible();
    // Holds the untouched picture first and then one print per step, seven for six steps. Going
    // back, the last is left out because it is on the screen already.
    const seen = [await fingerprint(await shown())];
    for (const step of steps) {
      await step();
      seen.push(await fingerprint(await shown()));
    }
    for (const before of seen.slice(0, -1).reverse()) {
      await press('Отменить');
      expect(await fingerprint(await shown())).toBe(before);
    }
    await expect.element(page.getByRole('button', { name: 'Отменить' })).toBeDisabled();
    for (const _ of steps) await press('Повторить');

    const whole = await shown();
    const { file, caption } = await send(onConfirm);
    const sent = await readPixels(file);
    // 0.7 × 0.6 of the picture from its upper left, which after the turn is its upper right.
    expect([file.name, caption, sent.width, sent.height]).toEqual(['Двор.png', 'У дома', 240, 420]);
    // The turned picture is 400 wide and the kept part 240, at its right edge. Shifting by −160
    // brings that part to the left edge of a canvas of the sent size.
    const { context } = draw(sent.width, sent.height, (target) => target.putImageData(whole, -(HEIGHT - 240), 0));
    const expected = context.getImageData(0, 0, sent.width, sent.height).data;
    // The soft edge of a stroke is rasterised a little differently where the crop cuts it.
    const differences = [...sent.data].map((value, at) => Math.abs(value - (expected[at] ?? 0))).filter(Boolean);
    // Fewer than 0.5% of the bytes may differ, and the next line keeps each of them within 23 of
    // 255. A misplaced crop or stroke would break both limits.
    expect(differences.length / expected.length).toBeLessThan(0.005);
    expect(Math.max(...differences)).toBeLessThan(24);
  });

  it('keeps a face covered however the picture is turned and mirrored', async () => {
    const { onConfirm } = await open(await photoWithFace());
    await expect.element(preview).toBeVisible();
    expect(hasFace(await shown())).toBe(true);
    await choose('tab', 'Кисть / Замазать');
    await press('Цвет #ffffff');
    // 0.08 of the shorter side is 32 px, more than the 24 px of the face. The round ends reach
    // past it on the left and right.
    await userEvent.fill(page.getByRole('slider', { name: 'Размер' }), '0.08');
    await drag([FACE.x - 0.03, FACE.y], [FACE.x + 0.03, FACE.y]);
    await choose('tab', 'Обрезка');
    // The stroke was drawn before these changes, so it has to move with the picture. The face is
    // looked for after each one, as a later change could hide a slip of an earlier one.
    for (const change of ['Повернуть вправо', 'Отразить горизонтально', 'Повернуть влево', 'Отразить вертикально']) {
      await press(change);
      expect(hasFace(await shown()), change).toBe(false);
    }
    expect(hasFace(await readPixels((await send(onConfirm)).file))).toBe(false);
  });

  it('makes the mosaic of the picture, not of what was painted on it', async () => {
    await open(await photoWithFace());
    await choose('tab', 'Кисть / Замазать');
    await press('Цвет #ec4899');
    await drag([0.4, 0.7], [0.9, 0.7]);
    await choose('radio', 'Замазать (мозаика)');
    await userEvent.fill(page.getByRole('slider', { name: 'Размер' }), '0.08');
    await drag([0.4, 0.7], [0.9, 0.7]);
    const { data } = await shown();
    // First byte, the red one, of the pixel at x = 360, y = 280: (280 × 600 + 360) × 4. It lies on
    // both drawn lines.
    const at = (0.7 * HEIGHT * WIDTH + 0.6 * WIDTH) * 4;
    expect(data[at]).toBeLessThan(60); // the stripes have little red, the painted line has much
  });

  it.each([
    { ground: 'white', type: 'image/png', name: 'Карта.png' },
    { ground: 'transparent', type: 'image/png', name: 'Карта.png' },
    { ground: 'transparent', type: 'image/webp', name: 'Карта.webp' },
  ])('leaves no fine print under the mosaic: $name on $ground', async ({ ground, type, name }) => {
    const { canvas } = draw(WIDTH, HEIGHT, (context) => {
      context.fillStyle = ground;
      context.fillRect(0, 0, WIDTH, HEIGHT);
      context.fillStyle = 'black';
      // Lines of 2 px with gaps of 2 px. A mosaic cell is about 13 px wide and so blends some
      // three pairs of them into one tone.
      for (let x = 0; x < WIDTH; x += 4) context.fillRect(x, 0, 2, HEIGHT);
    });
    const { onConfirm } = await open(new File([await canvas.convertToBlob({ type })], name, { type }));
    await choose('tab', 'Кисть / Замазать');
    await choose('radio', 'Замазать (мозаика)');
    await userEvent.fill(page.getByRole('slider', { name: 'Размер' }), '0.08');
    await drag([0.2, 0.5], [0.8, 0.5]);

    for (const pixels of [await shown(), await readPixels((await send(onConfirm)).file)]) {
      // The row at 0.2 lies outside the stroke and shows that the stripes are still there to be
      // hidden; without it, a blank picture would pass as well.
      expect(contrastInRow(pixels, 0.2)).toBeGreaterThan(200);
      expect(contrastInRow(pixels, 0.5)).toBeLessThan(60);
    }
  });

  describe('when the picture cannot be saved', () => {
    beforeEach(() => {
      // `toBlob` hands over null when a picture can't be encoded. The outer `afterEach` puts the
      // real one back.
      vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation((done) => done(null));
    });

    it('never sends the original of an edited one', async () => {
      const { onConfirm } = await open(await photoWithFace());
      await press('Повернуть вправо');
      await press('Отправить');
      await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось сохранить изменения');
      expect(onConfirm).not.toHaveBeenCalled();

      // With encoding working again, the same open editor sends the edit: the failure must neither
      // close it nor lose the change.
      vi.restoreAllMocks();
      expect((await send(onConfirm)).file.size).toBeGreaterThan(0);
    });

    it('sends an unedited one as it was picked', async () => {
      const file = await photoWithFace();
      const { onConfirm } = await open(file);
      // The very same object, not a copy. Encoding fails in this group, so this passes only if an
      // unedited photo is not encoded at all.
      expect((await send(onConfirm)).file).toBe(file);
    });
  });

  it('cannot send what it cannot read, but can be closed', async () => {
    const { onCancel } = await open(new File(['?'], 'Письмо.png', { type: 'image/png' }));
    await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось открыть фото');
    await expect.element(page.getByRole('button', { name: 'Отправить' })).toBeDisabled();
    await userEvent.keyboard('{Escape}');
    expect(onCancel).toHaveBeenCalledOnce();
  });

  it.each([
    ['Escape', () => userEvent.keyboard('{Escape}')],
    ['the back button', async () => void invokeTopBackHandler()],
    ['its cross', () => press('Закрыть')],
  ])('asks before %s discards a change', async (_, leave) => {
    const { onCancel } = await open(await photoWithFace());
    await press('Повернуть вправо');
    await leave();
    await press('Продолжить');
    expect(onCancel).not.toHaveBeenCalled();

    // With the only change undone there is nothing to lose, so leaving now closes at once, without
    // the question.
    await press('Отменить');
    await leave();
    expect(onCancel).toHaveBeenCalledOnce();
  });

  it('undoes and repeats by keys wherever the focus is', async () => {
    await open(await photoWithFace());
    await expect.element(preview).toBeVisible();
    const { width } = await shown();
    await press('Повернуть вправо');
    // The pressed button is disabled now, and the focus is nowhere.
    await press('Отменить');
    expect((await shown()).width).toBe(width);
    await userEvent.keyboard('{Control>}{Shift>}z{/Shift}{/Control}');
    // The turn swaps the sides, so the former width comes back as the height. The keys don't wait
    // for the drawing, hence the poll.
    await expect.poll(async () => (await shown()).height).toBe(width);
  });

  it('crops by keyboard, one step for each held key', async () => {
    await open(await photoWithFace());
    await expect.element(preview).toBeVisible();
    const corner = page.getByRole('button', { name: 'Левый верхний угол обрезки' });
    (corner.element() as HTMLElement).focus();
    // The first key is held for ten presses of 0.01 each, the second is pressed once.
    await userEvent.keyboard('{ArrowRight>10/}{ArrowDown}');
    const crop = (side: string) => {
      const box = corner.element().parentElement as HTMLElement;
      return Number(box.style.getPropertyValue(side));
    };
    expect([crop('--x'), crop('--y')]).toEqual([expect.closeTo(0.1), expect.closeTo(0.01)]);
    // Takes back only the single press down. The next undo takes back all ten presses to the right
    // together.
    await userEvent.keyboard('{Control>}z{/Control}');
    expect([crop('--x'), crop('--y')]).toEqual([expect.closeTo(0.1), 0]);
    await userEvent.keyboard('{Control>}z{/Control}');
    expect(crop('--x')).toBe(0);
  });
});

describe('a large photo', () => {
  /** A screenshot of 600 × 12000 with fine stripes. */
  async function exportLong(edit: Partial<PhotoEditSnapshot>) {
    const { canvas } = draw(600, 12_000, (context) => {
      for (let x = 0; x < 600; x += 4) context.fillRect(x, 0, 2, 12_000);
    });
    const file = new File([await canvas.convertToBlob()], 'Снимок.png', { type: 'image/png' });
    // `openPicture` shrinks this one to 102 × 2048, too narrow for 150 stripes. Sharp stripes in
    // the result can only come from `file`.
    return readPixels(await exportEditedPhoto(await openPicture(file), { ...DEFAULT_SNAPSHOT, ...edit }, file));
  }

  it('is cropped at its full sharpness, and what was hidden stays hidden', async () => {
    // Points are fractions of the uncropped picture. The crop runs from 0.5 to 0.55, so 0.525 ends
    // up in the middle row of what is sent.
    const points = [0.2, 0.8].map((x) => ({ x, y: 0.525 }));
    const strokes = [{ tool: 'mosaic', color: '#ffffff', size: 0.08, points } as const];
    const sent = await exportLong({ crop: { x: 0, y: 0.5, w: 1, h: 0.05 }, strokes });
    expect([sent.width, sent.height]).toEqual([600, 600]);
    expect(contrastInRow(sent, 0.2)).toBe(255);
    expect(contrastInRow(sent, 0.5)).toBeLessThan(60);
  });

  it('is limited after the crop', async () => {
    // Turned, the picture is 12000 × 600, and its right half 6000 × 600. Scaled by 2048 / 6000 the
    // height is 204.8, rounded to 205. Limiting before the crop would leave a width of only 1024.
    const sent = await exportLong({ rotation: 90, crop: { x: 0.5, y: 0, w: 0.5, h: 1 } });
    expect([sent.width, sent.height]).toEqual([2048, 205]);
  });
});

describe('opening a photo', () => {
  it('holds it upright, as the camera noted', async () => {
    const { canvas } = draw(40, 20, (context) => context.fillRect(0, 0, 20, 20));
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg' });
    // A note "turn me a quarter to the right" (orientation 6), placed after the first two bytes.
    const note = [0xff, 0xe1, 0, 34, 69, 120, 105, 102, 0, 0, 77, 77, 0, 42, 0, 0, 0, 8, 0, 1];
    const entry = [1, 18, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0];
    const file = new File([jpeg.slice(0, 2), new Uint8Array([...note, ...entry]), jpeg.slice(2)], 'a.jpg');
    const picture = await openPicture(file);
    // Stored as 40 × 20; only a picture turned as the note asks has its sides swapped.
    expect([picture.width, picture.height]).toEqual([20, 40]);
  });

  it('puts see-through pictures on white when they become a JPEG', async () => {
    // Nothing is painted, so every pixel stays transparent.
    const { canvas } = draw(10, 10, () => undefined);
    const blob = await canvas.convertToBlob({ type: 'image/webp' });
    // The files have no type, so the name alone decides whether one counts as a PNG, though both
    // hold the same WebP bytes.
    const corner = async (name: string) => [
      ...(await readPixels(await openPicture(new File([blob], name)))).data.slice(0, 4),
    ];
    expect(await corner('a.webp')).toEqual([255, 255, 255, 255]);
    expect(await corner('a.png')).toEqual([0, 0, 0, 0]);
  });
});

it.each(FILTER_PRESETS.slice(1))('filters "$label" without the help of the canvas, too', ({ filter }) => {
  // A second function in front checks that a chain is worked through in order, not just a single
  // filter.
  const all = `brightness(90%) ${filter}`;
  const paint = (context: CanvasRenderingContext2D) => {
    for (const [index, colour] of ['#405060', '#8a7660', '#5f8f70', '#777', '#9a6a8a'].entries()) {
      context.fillStyle = colour;
      context.fillRect(index, 0, 1, 1);
    }
  };
  const own = draw(5, 1, paint).context;
  // `filterColours` changes pixels that are already there, while `context.filter` acts only on
  // what is drawn after it is set. So here painting comes first, and below it comes last.
  filterColours(own, all);
  const native = draw(5, 1, (context) => {
    context.filter = all;
    paint(context);
  }).context;
  const expected = native.getImageData(0, 0, 5, 1).data;
  own.getImageData(0, 0, 5, 1).data.forEach((value, at) => {
    // Up to 3 of 255 is allowed for rounding. The message names the byte: 6 would be the blue of
    // the second colour.
    expect(Math.abs(value - (expected[at] ?? 0)), `${at}`).toBeLessThanOrEqual(3);
  });
});
