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

/** Its one pixel lies on a screen of this size. */
function gifOf(side: number): Blob {
  const size = [side & 255, side >> 8];
  const screen = [...size, ...size, 0x80, 0, 0, 0, 0, 0, 255, 255, 255];
  const frame = [0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, 0x44, 1, 0, 0x3b];
  return new Blob(['GIF89a', new Uint8Array([...screen, ...frame])], { type: 'image/gif' });
}
