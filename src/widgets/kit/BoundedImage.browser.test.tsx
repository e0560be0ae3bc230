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

const BLACK = 0x44;
const WHITE = 0x4c;
const ENDLESS = [0x21, 0xff, 11, ...new TextEncoder().encode('NETSCAPE2.0'), 3, 1, 0, 0, 0];

/** The one pixel of its frames lies on a screen of this size. */
function gifOf(side: number, colours = [BLACK], loop: number[] = []): Blob {
  const size = [side & 255, side >> 8];
  const screen = [...size, ...size, 0x80, 0, 0, 0, 0, 0, 255, 255, 255];
  const frames = colours.flatMap((colour) => [0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, colour, 1, 0]);
  return new Blob(['GIF89a', new Uint8Array([...screen, ...loop, ...frames, 0x3b])], { type: 'image/gif' });
}
