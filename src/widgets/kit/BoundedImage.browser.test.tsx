import { StrictMode } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { BoundedImage } from './BoundedImage';

test('a broken picture shows its alternative text', async () => {
  await render(<BoundedImage src="data:image/png;base64,AAAA" alt="Анна" />);
  await expect.element(page.getByAltText('Анна')).toHaveStyle({ opacity: '1' });
});

test.each([
  ['a picture of 3000 × 3000 px that moves', 3000, 1],
  ['a smaller one', 300, 0],
])('%s waits for a tap: each of its frames could stop the page', async (_, side, count) => {
  const onLoad = vi.fn();
  const src = URL.createObjectURL(gifOf(side));
  await render(<BoundedImage src={src} alt="Кот" onLoad={onLoad} fallback="Большое фото" />);
  await expect.poll(() => page.getByText('Большое фото').elements().length + onLoad.mock.calls.length).toBe(1);
  expect(page.getByText('Большое фото').elements()).toHaveLength(count);
});

function firstPixel(): string {
  const copy = new OffscreenCanvas(1, 1).getContext('2d');
  const canvas = document.querySelector('canvas');
  if (canvas) copy?.drawImage(canvas, 0, 0);
  return String(copy?.getImageData(0, 0, 1, 1).data);
}

test('a large one that moves is played apart from the page, to its last frame', async () => {
  const onLoad = vi.fn();
  const src = URL.createObjectURL(gifOf(800, [BLACK, WHITE]));
  await render(<BoundedImage src={src} alt="Кот" style={{ width: 800 }} onLoad={onLoad} />, { wrapper: StrictMode });
  await expect.poll(firstPixel).toBe('255,255,255,255');
  await expect.element(page.getByRole('img', { name: 'Кот' })).toBeVisible();
  expect(onLoad).toHaveBeenCalledOnce();
});

test('an endless one moves only where it can be seen', async () => {
  const isMoving = async () => {
    const seen = new Set<string>();
    for (let frame = 0; frame < 30; frame += 1) {
      await new Promise(requestAnimationFrame);
      seen.add(firstPixel());
    }
    return seen.size > 1;
  };
  const src = URL.createObjectURL(gifOf(800, [BLACK, WHITE], ENDLESS));
  const { container } = await render(
    <div style={{ height: 200, overflow: 'auto' }}>
      <BoundedImage src={src} alt="Кот" style={{ width: 800 }} />
      <div style={{ height: 500 }} />
    </div>,
  );
  await expect.poll(isMoving).toBe(true);
  container.firstElementChild?.scrollTo(0, 1200);
  await expect.poll(isMoving).toBe(false);
});

test.each([
  ['a photo among faces', photo('image/jpeg'), true],
  ['a drawing among them', photo('image/png'), true],
  ['a photo of 20 megapixels', bmp(4000, 5000), false],
])('of %s only a small copy is kept, upright', async (_, file, keepsSmallCopy) => {
  const src = URL.createObjectURL(await file);
  await render(<BoundedImage keepsSmallCopy={keepsSmallCopy} src={src} alt="Анна" style={{ width: 40, height: 50 }} />);
  const canvas = () => document.querySelector('canvas');
  const colourAt = (x: number, y: number) => {
    const copy = new OffscreenCanvas(1, 1).getContext('2d');
    const drawn = canvas();
    if (drawn) copy?.drawImage(drawn, -x * drawn.width, -y * drawn.height);
    return copy?.getImageData(0, 0, 1, 1).data.join();
  };
  await expect.poll(() => colourAt(0.9, 0.1)).toBe('0,0,0,255');
  expect(colourAt(0.1, 0.9)).toBe('255,255,255,255');
  expect(canvas()?.width).toBeLessThan(200);
});

test('a face that was shown before needs no second look into its file', async () => {
  const openFile = vi.spyOn(window, 'fetch');
  const src = URL.createObjectURL(bmp(512, 512));
  for (const name of ['Анна', 'Анна ещё раз']) {
    const onLoad = vi.fn();
    const face = await render(<BoundedImage keepsSmallCopy src={src} alt={name} onLoad={onLoad} />);
    await expect.poll(() => onLoad.mock.calls.length).toBe(1);
    await face.unmount();
  }
  expect(openFile).toHaveBeenCalledOnce();
});

test.each([
  ['that moves', () => gifOf(400, [BLACK, WHITE], ENDLESS)],
  ['as large as a photo', () => photo('image/jpeg')],
])('a face %s shows at once when it comes up again', async (_, open) => {
  const src = URL.createObjectURL(await open());
  const keepSnapshot = vi.spyOn(URL, 'createObjectURL').mockClear();
  const show = () => render(<BoundedImage keepsSmallCopy src={src} alt="Анна" style={{ width: 40, height: 50 }} />);
  const placeholder = () => document.querySelector('canvas')?.style.backgroundImage;
  const first = await show();
  await expect.poll(() => keepSnapshot.mock.results[0]?.value).toMatch(/^blob:/);
  await first.unmount();

  const seen: unknown[] = [];
  new MutationObserver(() => seen.push(placeholder())).observe(document.body, { childList: true, subtree: true });
  await show();
  expect(seen.find(Boolean)).toBe(`url("${keepSnapshot.mock.results[0]?.value}")`);
  // Its transparent parts would show it for good.
  await expect.poll(placeholder).toBe('');
});

test('a damaged one gives way to the fallback: it would be tried again with each frame', async () => {
  const src = URL.createObjectURL(gifOf(400, [NO_COLOUR, NO_COLOUR]));
  await render(<BoundedImage keepsSmallCopy src={src} alt="Кот" fallback="КО" />);
  await expect.element(page.getByText('КО')).toBeVisible();
});

const BLACK = 0x44;
const WHITE = 0x4c;
const NO_COLOUR = 0xff;
const ENDLESS = [0x21, 0xff, 11, ...new TextEncoder().encode('NETSCAPE2.0'), 3, 1, 0, 0, 0];

/** The one pixel of its frames lies on a screen of this size. */
function gifOf(side: number, colours = [BLACK], loop: number[] = []): Blob {
  const size = [side & 255, side >> 8];
  const screen = [...size, ...size, 0x80, 0, 0, 0, 0, 0, 255, 255, 255];
  const frames = colours.flatMap((colour) => [0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, colour, 1, 0]);
  return new Blob(['GIF89a', new Uint8Array([...screen, ...loop, ...frames, 0x3b])], { type: 'image/gif' });
}

/** 800 × 1000, black above white. A JPEG lies on its side, as a camera leaves it, with a note which way up it is. */
async function photo(type: string): Promise<Blob> {
  const isTurned = type === 'image/jpeg';
  const [width, height] = isTurned ? [1000, 800] : [800, 1000];
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  context?.fillRect(0, 0, width, height);
  if (context) context.fillStyle = 'white';
  context?.fillRect(isTurned ? 500 : 0, isTurned ? 0 : 500, width, height);
  const file = await canvas.convertToBlob({ type, quality: 1 });
  return isTurned
    ? new Blob([file.slice(0, 2), Uint8Array.from(TURNED, (sign) => sign.charCodeAt(0)), file.slice(2)], { type })
    : file;
}

/** "Turn me a quarter to the right". */
const TURNED = '\xff\xe1\0\x22Exif\0\0MM\0*\0\0\0\b\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0';

/** One bit for each pixel, from the bottom up: no browser writes these. */
function bmp(width: number, height: number): Blob {
  const half = (width / 8) * (height / 2);
  const header = new DataView(new ArrayBuffer(62));
  const fields = [
    [10, 62],
    [14, 40],
    [18, width],
    [22, height],
    [26, 0x10001],
    [58, 0xffffff],
  ] as const;
  for (const [at, value] of fields) header.setUint32(at, value, true);
  return new Blob(['BM', header.buffer.slice(2), new Uint8Array(half).fill(255), new Uint8Array(half)], {
    type: 'image/bmp',
  });
}
