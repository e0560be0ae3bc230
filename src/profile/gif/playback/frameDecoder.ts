import { wait } from '../../../core/tools/wait';
import { canRepeatFrames } from '../../../widgets/photo/frames';
import { createCompositor } from '../compositor';
import { type GifBudget, type ParsedGif, parseGif } from '../parseGif';
import { fetchGifBytes } from './gifBytes';
import { buildTimeline, type Timeline } from './timeline';

export interface GifFrameDecoder extends Timeline {
  width: number;
  height: number;
  /** One call at a time. Null when the frame can't be had, or after `dispose`. */
  renderFrameToSource(index: number): Promise<RenderedFrame | null>;
  dispose(): void;
}

export interface RenderedFrame {
  source: CanvasImageSource;
  close(): void;
}

/** A stranger's gallery opens up to 27 GIFs without a tap. The tiles of a panorama are at most 600 × 600. */
const TILE_BUDGET: GifBudget = { screenPixels: 1024 * 1024, totalPixels: 2 ** 28, frames: 5000 };

/** How long our own decoder may work before the page gets its turn. */
const TIME_SLICE_MS = 8;

/** Null for what is better left to a picture element: unreachable, damaged, still or too large. */
export async function createSliceDecoder(url: string): Promise<GifFrameDecoder | null> {
  const bytes = await fetchGifBytes(url);
  // Also for the browser's decoder, which gets only what is within the budget.
  const gif = bytes && parseGif(bytes, TILE_BUDGET);
  if (!bytes || !gif || gif.frames.length < 2) return null;
  return (await tryCreateWebCodecsDecoder(bytes, gif)) ?? createFallbackParsedGifDecoder(gif);
}

async function tryCreateWebCodecsDecoder(bytes: Uint8Array, gif: ParsedGif): Promise<GifFrameDecoder | null> {
  const decoder = await openImageDecoder(bytes, gif.frames.length);
  if (!decoder) return null;
  return {
    ...buildTimeline(gif),
    width: gif.width,
    height: gif.height,
    renderFrameToSource: (frameIndex) =>
      decoder.decode({ frameIndex }).then(
        ({ image }) => ({ source: image, close: () => image.close() }),
        () => null,
      ),
    dispose: () => decoder.close(),
  };
}

async function openImageDecoder(bytes: Uint8Array, frameCount: number): Promise<ImageDecoder | null> {
  if (typeof ImageDecoder === 'undefined') return null;
  let decoder: ImageDecoder | undefined;
  try {
    decoder = new ImageDecoder({ data: bytes, type: 'image/gif' });
    await Promise.all([decoder.tracks.ready, decoder.completed]);
    // Of a damaged file the browser may read other frames than those of our timeline.
    if (decoder.tracks.selectedTrack?.frameCount === frameCount && (await canRepeatFrames(decoder))) return decoder;
  } catch {
    // Our own decoder is more lenient and gets its try.
  }
  decoder?.close();
  return null;
}

function createFallbackParsedGifDecoder(gif: ParsedGif): GifFrameDecoder | null {
  const { width, height } = gif;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) return null;
  const compositor = createCompositor(gif);
  const picture = new ImageData(compositor.rgba, width, height);
  let isDisposed = false;

  return {
    ...buildTimeline(gif),
    width,
    height,
    async renderFrameToSource(index) {
      let sliceStart = performance.now();
      while (!isDisposed && !compositor.stepTowards(index)) {
        if (performance.now() - sliceStart < TIME_SLICE_MS) continue;
        await wait(0);
        sliceStart = performance.now();
      }
      if (isDisposed) return null;
      context.putImageData(picture, 0, 0);
      return { source: canvas, close() {} };
    },
    dispose() {
      isDisposed = true;
      // Frees the pixels at once: phones allow only so much memory for canvases.
      canvas.width = 0;
      canvas.height = 0;
    },
  };
}
