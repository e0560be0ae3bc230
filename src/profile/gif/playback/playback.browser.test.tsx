/*
 * Plays generated GIFs through `useSyncedGifGroup` in a real browser and reads the result back
 * from the page: the slots marked as synced, and the frame that each canvas shows, told by the
 * colour of its first pixel. Loading and decoding take an unknown time, so most checks poll until
 * the expected state comes. The last test drives the playback clock alone, with faked time.
 */
import { StrictMode } from 'react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { cleanup, render } from 'vitest-browser-react';
import { readPixels } from '../testing/browserFrames';
import { buildGif, type GifSample, RED_GREEN_BLUE_WHITE } from '../testing/buildGif';
import { startPlaybackClock } from './playbackClock';
import { useSyncedGifGroup } from './useSyncedGifGroup';

const PATIENTLY = { timeout: 20_000, interval: 10 };

/** Each frame has the colour of its number. */
function gifUrl(sample: Partial<GifSample> = {}): string {
  // Three hundredths are 30 ms a frame, long enough not to be raised to 100 ms by
  // `clampGifDelayCsToMs`, so a pass of four frames takes about 120 ms.
  const frames = [0, 1, 2, 3].map((pixels) => ({ pixels, control: { delayCs: 3 } }));
  // Each call gives a new address, so equal samples are still separate files to the byte cache.
  return URL.createObjectURL(new Blob([buildGif({ width: 4, height: 4, loopCount: 0, frames, ...sample })]));
}

interface TilesProps {
  urls: string[];
  top?: number;
  /**
   * It is part of each canvas's key: another number makes React replace the canvases while the
   * addresses stay the same.
   */
  generation?: number;
  /** The slot of a tile that is out of sight by itself. */
  away?: number;
}

function Tiles({ urls, top = 0, generation = 0, away }: TilesProps) {
  const entries = urls.map((url, slotIdx) => ({ slotIdx, url }));
  const { containerRef, registerCanvas, syncedSlots } = useSyncedGifGroup(entries);
  return (
    <div ref={containerRef} style={{ position: 'fixed', top }}>
      {entries.map(({ slotIdx, url }) => (
        <canvas
          key={`${url} ${generation}`}
          ref={(canvas) => registerCanvas(slotIdx, canvas)}
          data-synced={syncedSlots.has(slotIdx)}
          style={{ translate: slotIdx === away ? '0 -2000px' : undefined }}
        />
      ))}
    </div>
  );
}

const canvases = () => [...document.querySelectorAll('canvas')];
const synced = () => canvases().map(({ dataset }) => dataset.synced === 'true');
const shownFrames = () =>
  canvases().map((canvas) => {
    const [red = 0, green = 0, blue = 0] = readPixels(canvas, 1, 1);
    // Gives -1 for a colour that belongs to no frame.
    return RED_GREEN_BLUE_WHITE.indexOf((red << 16) | (green << 8) | blue);
  });

/**
 * Taken before a test spies on or fakes `requestAnimationFrame`, so the waiting done here neither
 * counts as a request of the player nor stops with faked time.
 */
const nextRefresh = requestAnimationFrame.bind(window);
async function refreshes(count: number): Promise<void> {
  for (let passed = 0; passed < count; passed += 1) await new Promise(nextRefresh);
}

/** Waits until nobody asks for display refreshes any more. */
async function expectIdle(): Promise<void> {
  const request = vi.spyOn(window, 'requestAnimationFrame');
  // Passes once five refreshes in a row go by without a request. Each new attempt forgets the
  // calls of the one before.
  await vi.waitFor(async () => {
    request.mockClear();
    await refreshes(5);
    expect(request).not.toHaveBeenCalled();
  }, PATIENTLY);
}

afterEach(async () => {
  await cleanup();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** Like Firefox's: a frame is the same object every time, also after it was closed. */
class CachingDecoder extends ImageDecoder {
  private results: Promise<ImageDecodeResult>[] = [];
  override decode({ frameIndex = 0 }: ImageDecodeOptions = {}) {
    // Once a caller closes the image, a later call for the same index hands out that closed image
    // again. A decoder that can't repeat its frames has to be turned down in favour of our own.
    this.results[frameIndex] ??= super.decode({ frameIndex });
    return this.results[frameIndex];
  }
}

// The stub `undefined` makes the `typeof` check in `openImageDecoder` fail, which leads straight
// to our own decoder.
describe.each([
  ["the browser's decoder", ImageDecoder],
  ['a decoder that returns closed frames', CachingDecoder],
  ['our own decoder', undefined],
])('with %s', (_, decoder) => {
  it('all tiles show the same frame at every refresh, pass after pass', async () => {
    vi.stubGlobal('ImageDecoder', decoder);
    // The large tile has far more pixels to decode than its neighbours and must not fall behind
    // them. In development, `StrictMode` also runs effects, cleans them up and runs them again, so
    // the group has to survive a restart.
    await render(<Tiles urls={[gifUrl(), gifUrl({ width: 600, height: 600 }), gifUrl()]} />, { wrapper: StrictMode });
    await expect.poll(synced, PATIENTLY).toEqual([true, true, true]);

    const seen = new Set<number>();
    // A frame number that drops, as from 3 to 0, marks a new pass. A slow machine may skip frames,
    // so the loop goes on until all four were seen and two passes began.
    for (let previous = 0, passes = 0; seen.size < 4 || passes < 2; await refreshes(1)) {
      const [frame = -1, ...others] = shownFrames();
      expect(others).toEqual([frame, frame]);
      if (frame < previous) passes += 1;
      seen.add(frame);
      previous = frame;
    }
    expect(seen).toEqual(new Set([0, 1, 2, 3]));
  });

  it('a missing, a still and an oversized GIF stay plain pictures beside those that play', async () => {
    vi.stubGlobal('ImageDecoder', decoder);
    const missing = gifUrl();
    URL.revokeObjectURL(missing);
    // 2000 × 2000 is 4,000,000 pixels, beyond the 1,048,576 that a tile may have, although each
    // frame is a single dot.
    const oversized = gifUrl({ width: 2000, height: 2000, frames: Array(2).fill({ pixels: 0, rect: [0, 0, 1, 1] }) });
    await render(<Tiles urls={[gifUrl(), missing, gifUrl({ frames: [{ pixels: 0 }] }), oversized, gifUrl()]} />);
    await expect.poll(synced, PATIENTLY).toEqual([true, false, false, false, true]);
  });
});

it('stops on the last frame after the last pass, and draws it on a canvas that comes later', async () => {
  const urls = [gifUrl({ loopCount: 1 }), gifUrl({ loopCount: 2 })];
  const screen = await render(<Tiles urls={urls} />);
  await expect.poll(shownFrames, PATIENTLY).toEqual([3, 3]);
  // Both tiles also show frame 3 in the middle of playing, so only the lack of further requests
  // proves that they stopped.
  await expectIdle();
  // The new canvases start empty and no tick is due any more, so the last frame has to be drawn
  // because they were registered.
  await screen.rerender(<Tiles urls={urls} generation={1} />);
  await expect.poll(shownFrames, PATIENTLY).toEqual([3, 3]);
});

it('costs nothing off screen or once it is gone, and plays on when it is back', async () => {
  const close = vi.spyOn(ImageDecoder.prototype, 'close');
  const urls = [gifUrl(), gifUrl()];
  const screen = await render(<Tiles urls={urls} top={-1000} />);
  // Off screen the group still loads and counts as synced; only the refreshes must cease.
  await expect.poll(synced, PATIENTLY).toEqual([true, true]);
  await expectIdle();

  const paused = shownFrames();
  await screen.rerender(<Tiles urls={urls} />);
  await expect.poll(shownFrames, PATIENTLY).not.toEqual(paused);

  await screen.unmount();
  // One call for each GIF, counted from the start of the test, so going off screen must not have
  // closed a decoder either.
  expect(close).toHaveBeenCalledTimes(2);
  await expectIdle();
});

it('a tile out of sight rests, and is in step again when it is back', async () => {
  const movingTiles = async () => {
    const seen = canvases().map(() => new Set<number>());
    // Twenty refreshes are about 330 ms at 60 Hz, more than two passes, so a tile that plays shows
    // more than one frame.
    for (let passed = 0; passed < 20; passed += 1) {
      await refreshes(1);
      for (const [slot, frame] of shownFrames().entries()) seen[slot]?.add(frame);
    }
    return seen.map(({ size }) => size > 1);
  };
  const urls = [gifUrl(), gifUrl()];
  const screen = await render(<Tiles urls={urls} away={1} />);
  await expect.poll(synced, PATIENTLY).toEqual([true, true]);
  // The tile that is away stays synced but keeps its picture, while its neighbour plays on.
  await expect.poll(movingTiles, PATIENTLY).toEqual([true, false]);
  await screen.rerender(<Tiles urls={urls} />);
  await expect.poll(movingTiles, PATIENTLY).toEqual([true, true]);
});

it('a GIF that is left alone goes back to its plain picture', async () => {
  const first = gifUrl();
  const screen = await render(<Tiles urls={[first, gifUrl()]} />);
  await expect.poll(synced, PATIENTLY).toEqual([true, true]);
  await screen.rerender(<Tiles urls={[first]} />);
  // Checked without polling: the mark must be gone as soon as the new list is rendered.
  expect(synced()).toEqual([false]);
});

it('the time while the page is hidden does not count', () => {
  vi.useFakeTimers({ toFake: ['performance', 'requestAnimationFrame', 'cancelAnimationFrame'] });
  const visibility = vi.spyOn(document, 'visibilityState', 'get');
  const spend = (state: DocumentVisibilityState, ms: number) => {
    visibility.mockReturnValue(state);
    // Mocking the getter fires no event, so the clock has to be told of the change.
    document.dispatchEvent(new Event('visibilitychange'));
    vi.advanceTimersByTime(ms);
  };
  const ticks: number[] = [];
  const clock = startPlaybackClock(null, (elapsedMs) => ticks.push(elapsedMs));
  spend('visible', 160);
  clock.requestTick();
  spend('hidden', 16_000);
  spend('visible', 160);
  clock.dispose();
  vi.useRealTimers();
  // 160 ms in sight before the request, and 16 ms until the first faked refresh after the return.
  // The 16,000 hidden ms are left out, and one request gives one tick.
  expect(ticks).toEqual([176]);
});
