/*
 * Renders `BoundedImage` in a browser with generated pictures and checks which way each one goes:
 * a plain `img`, the fallback, or a canvas. The side lengths fall on either side of the pixel
 * limits in `judge`. Measuring and fetching are asynchronous, so the tests poll, and the canvas's
 * top left pixel tells what has been drawn.
 */
import { StrictMode } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { BLACK, DAMAGED, sampleGif, WHITE } from '../testing/sampleGif';
import { BoundedImage } from './BoundedImage';

test('a broken picture shows its alternative text', async () => {
  await render(<BoundedImage src="data:image/png;base64,AAAA" alt="Анна" />);
  await expect.element(page.getByAltText('Анна')).toHaveStyle({ opacity: '1' });
});

// 3000 × 3000 is 9,000,000 px, above the 2,073,600 allowed for an animation. 300 × 300 is 90,000,
// below `SMALL_PIXELS`, so the file isn't even opened.
test.each([
  ['a picture of 3000 × 3000 px that moves', 3000, 1],
  ['a smaller one', 300, 0],
])('%s waits for a tap: each of its frames could stop the page', async (_, side, count) => {
  const onLoad = vi.fn();
  const src = URL.createObjectURL(sampleGif(side));
  await render(<BoundedImage src={src} alt="Кот" onLoad={onLoad} fallback="Большое фото" />);
  // Either outcome ends the wait, so a wrong one fails at the next line instead of timing out.
  await expect.poll(() => page.getByText('Большое фото').elements().length + onLoad.mock.calls.length).toBe(1);
  expect(page.getByText('Большое фото').elements()).toHaveLength(count);
});

/**
 * Without a canvas this gives `0,0,0,0`, which differs from opaque black, `0,0,0,255`.
 */
function firstPixel(): string {
  const copy = new OffscreenCanvas(1, 1).getContext('2d');
  const canvas = document.querySelector('canvas');
  if (canvas) copy?.drawImage(canvas, 0, 0);
  return String(copy?.getImageData(0, 0, 1, 1).data);
}

test('a large one that moves is played apart from the page, to its last frame', async () => {
  const onLoad = vi.fn();
  // 640,000 px lies between `SMALL_PIXELS` (409,600) and the limit for animations, so `judge` sets
  // `apart`.
  const src = URL.createObjectURL(sampleGif(800, [BLACK, WHITE]));
  await render(<BoundedImage src={src} alt="Кот" style={{ width: 800 }} onLoad={onLoad} />, { wrapper: StrictMode });
  await expect.poll(firstPixel).toBe('255,255,255,255');
  await expect.element(page.getByRole('img', { name: 'Кот' })).toBeVisible();
  expect(onLoad).toHaveBeenCalledOnce();
});

test("one that can't be played apart shows as an img", async () => {
  const src = URL.createObjectURL(sampleGif(800, [DAMAGED, DAMAGED]));
  await render(<BoundedImage src={src} alt="Кот" />);
  await expect.element(page.getByAltText('Кот')).toHaveStyle({ opacity: '1' });
});

test('an endless one moves only where it can be seen', async () => {
  const isMoving = async () => {
    const seen = new Set<string>();
    // More than one colour within 30 animation frames counts as movement.
    for (let frame = 0; frame < 30; frame += 1) {
      await new Promise(requestAnimationFrame);
      seen.add(firstPixel());
    }
    return seen.size > 1;
  };
  const src = URL.createObjectURL(sampleGif(800, [BLACK, WHITE], true));
  const { container } = await render(
    <div style={{ height: 200, overflow: 'auto' }}>
      <BoundedImage src={src} alt="Кот" style={{ width: 800 }} />
      <div style={{ height: 500 }} />
    </div>,
  );
  await expect.poll(isMoving).toBe(true);
  // The spacer of 500 px is taller than the box of 200 px, so at the end of the scroll the picture
  // is out of sight.
  container.firstElementChild?.scrollTo(0, 1200);
  await expect.poll(isMoving).toBe(false);
});

test('of a photo of 20 megapixels only a small copy is kept', async () => {
  const src = URL.createObjectURL(bmp(4000, 5000));
  await render(<BoundedImage src={src} alt="Анна" style={{ width: 40, height: 50 }} />);
  await expect.poll(firstPixel).toBe('0,0,0,255');
  expect(document.querySelector('canvas')?.width).toBeLessThan(200);
});

/** One bit for each pixel, from the bottom up: no browser writes these. */
function bmp(width: number, height: number): Blob {
  // For 4000 × 5000: 500 × 2500 = 1,250,000 bytes. Rows get no padding here, so the width must be
  // a multiple of 32 and the height even.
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
  // The white half comes first and is therefore the lower one, which makes the top left pixel
  // black. `slice(2)` leaves room for the two bytes of `BM`.
  return new Blob(['BM', header.buffer.slice(2), new Uint8Array(half).fill(255), new Uint8Array(half)], {
    type: 'image/bmp',
  });
}
