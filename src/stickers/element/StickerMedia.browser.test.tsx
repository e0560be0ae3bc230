/*
 * Checks in a real browser how stickers load, play, fail and recover. The tests render the
 * components with files made on the spot and read the result from the page: the drawn markup, the
 * video's state or the placeholder icon. Loading, visibility and playback settle asynchronously,
 * so most expectations are polled until they hold.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { sampleCircle } from '../../widgets/testing/sampleCircle';
import { stickersOf } from '../client/stickersOf';
import { PIXEL, sessionWithPacks } from '../testing/standInPacks';
import { embeddedPixels } from './embeddedPicture';
import { PackSticker } from './PackSticker';
import { StickerMedia } from './StickerMedia';
import { animation, fill, fixed, layer, movingSquare, repeater, shapeLayer, square } from './testing/animations';

const SIZE = { width: 100, height: 100 };
/**
 * A blob address has no file extension, so tests of animations and films also pass a fileName that
 * tells the kind.
 */
const urlOf = (text: string) => URL.createObjectURL(new Blob([text]));
const sticker = () => page.getByRole('img', { name: 'Стикер' });
const drawing = () => sticker().element().innerHTML;
const isPlaceholder = () => sticker().element().querySelector('.lucide') !== null;

/**
 * Compares the markup over six frames. A still drawing leaves one entry in the set, a playing one
 * several.
 */
async function isMoving(): Promise<boolean> {
  const drawings = new Set<string>();
  for (let frame = 0; frame < 6; frame += 1) {
    await new Promise(requestAnimationFrame);
    drawings.add(drawing());
  }
  return drawings.size > 1;
}

test('an animation loads when it comes into view, and plays only there', async () => {
  // With the player there, one that is out of sight would soon draw too.
  const { unmount } = await render(<StickerMedia src={urlOf(movingSquare())} fileName="a.tgs" style={SIZE} />);
  await expect.poll(drawing).toContain('<path');
  await unmount();

  const { container } = await render(
    <div style={{ height: 100, overflow: 'auto' }}>
      <div style={{ height: 500 }} />
      <StickerMedia src={urlOf(movingSquare())} fileName="a.tgs" style={SIZE} />
    </div>,
  );
  // The array is evaluated in order, so six frames pass before the drawing is read. An empty
  // string means that nothing has been built.
  expect([await isMoving(), drawing()]).toEqual([false, '']);
  // The content is 600 high in a box of 100, so 500 is the end of the scroll and shows the whole
  // sticker.
  container.firstElementChild?.scrollTo(0, 500);
  await expect.poll(() => drawing().includes('<path')).toBe(true);
  await expect.poll(isMoving).toBe(true);
  container.firstElementChild?.scrollTo(0, 0);
  await expect.poll(isMoving).toBe(false);
});

test('a hover-only animation returns to its first frame', async () => {
  const style = { ...SIZE, marginTop: 300 };
  await render(
    <StickerMedia src={urlOf(movingSquare())} fileName="a.tgs" style={style} autoPlay={false} playOnHover />,
  );
  // The pointer lies wherever the last click on this page has left it.
  await userEvent.unhover(sticker());
  await expect.poll(drawing).toContain('<path');
  // The frame is recorded only once the drawing stands still; otherwise a later frame could be
  // taken for the first.
  await expect.poll(isMoving).toBe(false);
  const firstFrame = drawing();
  await userEvent.hover(sticker());
  await expect.poll(isMoving).toBe(true);
  await userEvent.unhover(sticker());
  await expect.poll(drawing).toBe(firstFrame);
});

// In animationCost each element ahead of a repeater costs at least 100 to build. With 20,000
// copies and the original, one such element alone comes to 2,000,100, above the limit of
// 1,500,000.
test.each([
  ['a broken picture', 'a.png', 'no picture'],
  ['a broken video', 'a.webm', 'no video'],
  ['an animation that is too large', 'a.tgs', animation([shapeLayer(square, fill, repeater(fixed(20_000)))])],
  ['an animation that the player fails to build', 'a.tgs', animation([layer({ ty: 4, shapes: [{ ty: 'fl' }] })])],
  ['an animation without a version', 'a.tgs', animation([shapeLayer(square, fill)], { v: 5 })],
])('%s leaves the placeholder until another file comes', async (_, fileName, text) => {
  const onError = vi.fn();
  const { rerender } = await render(<StickerMedia src={urlOf(text)} {...{ fileName, onError }} style={SIZE} />);
  await expect.poll(() => onError.mock.calls.length).toBeGreaterThan(0);
  await expect.poll(isPlaceholder).toBe(true);
  // The new src changes the key inside StickerMedia, which mounts a fresh StickerFile without the
  // failed state.
  await rerender(<StickerMedia src={PIXEL} style={SIZE} />);
  await expect.element(sticker()).toHaveAttribute('src', PIXEL);
});

test('a film plays, but in full HD it would slow the page, and stays at its first frame', async () => {
  const src = URL.createObjectURL(await sampleCircle());
  // Null until there is a video, then whether its metadata has arrived and whether it is paused.
  const state = () => {
    const film = document.querySelector('video');
    return film && [film.readyState > 0, film.paused];
  };
  const screen = await render(<StickerMedia key="small" src={src} fileName="a.webm" style={SIZE} />);
  await expect.poll(state).toEqual([true, false]);
  // The width is faked on the prototype, where the component reads it when metadata arrives. At
  // 7680 wide, a film more than 136 high exceeds 1024 × 1024 pixels.
  const width = vi.spyOn(HTMLVideoElement.prototype, 'videoWidth', 'get').mockReturnValue(1920 * 4);
  // The src stays the same, so only a new outer key mounts another video and has its metadata
  // measured again.
  await screen.rerender(<StickerMedia key="large" src={src} fileName="a.webm" style={SIZE} />);
  await expect.poll(state).toEqual([true, true]);
  // Unpacked, even that frame would take a gigabyte.
  width.mockReturnValue(1_000_000);
  await screen.rerender(<StickerMedia key="huge" src={src} fileName="a.webm" style={SIZE} />);
  await expect.poll(isPlaceholder).toBe(true);
  width.mockRestore();
});

test('a small file with a huge picture leaves the placeholder', async () => {
  const canvas = new OffscreenCanvas(4200, 4200);
  // Chromium refuses to convert a canvas that has no rendering context. The empty picture
  // compresses well, yet unpacks to 17,640,000 pixels.
  canvas.getContext('2d');
  await render(<StickerMedia src={URL.createObjectURL(await canvas.convertToBlob())} style={SIZE} />);
  await expect.poll(isPlaceholder).toBe(true);
});

test('a sticker whose plain address is refused follows the signed one', async () => {
  const session = sessionWithPacks({});
  vi.spyOn(stickersOf(session), 'resolveSignedStickerUrl').mockResolvedValue(PIXEL);
  // The blob holds plain text, so the picture fails to load, and that error makes PackSticker ask
  // for the signed address.
  const refused = { id: '1', packId: 'a', imageUrl: urlOf('refused'), mimeType: 'image/gif', emoji: '' };
  await render(
    <SessionProvider session={session}>
      <PackSticker sticker={refused} style={SIZE} />
    </SessionProvider>,
  );
  await expect.element(sticker()).toHaveAttribute('src', PIXEL);
});

// WebP comes twice because Chromium encodes quality 1 without loss, and the two forms store their
// size differently.
test.each([
  ['image/png', 1],
  ['image/jpeg', 0.8],
  ['image/webp', 0.8],
  ['image/webp', 1],
])('an embedded %s of quality %d is measured by its header', (type, quality) => {
  // For a type that the browser can't encode, toDataURL falls back to PNG, and that row then
  // measures a PNG header.
  const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 700 });
  expect(embeddedPixels(canvas.toDataURL(type, quality))).toBe(300 * 700);
});
