import { Failure } from '../../core/failure';
import { createCompositor } from '../gif/compositor';
import { createGifWriter } from '../gif/gifWriter';
import { clampGifDelayCsToMs, type ParsedGif } from '../gif/parseGif';
import { createTileCanvas } from './tileCanvas';
import type { TileRect } from './tileRects';

const MAX_TILE_BYTES = 14.5 * 1024 * 1024;
const FULL_SIDE = 600;
const REDUCED_SIDE = 360;
/** A shorter animation would stutter with every second frame gone. */
const MAX_FRAMES_KEPT_WHOLE = 24;

interface Quality {
  maxSide: number;
  frameStep: number;
}

/** One animated GIF for each rectangle, all with the same timing. If one is too heavy, all are cut again, coarser. */
export function sliceAnimatedGifToPanoramaFiles(
  gif: ParsedGif,
  rects: TileRect[],
  maxTileBytes = MAX_TILE_BYTES,
): File[] {
  const reduced = { maxSide: REDUCED_SIDE, frameStep: gif.frames.length > MAX_FRAMES_KEPT_WHOLE ? 2 : 1 };
  let writers = writeTiles(gif, rects, { maxSide: FULL_SIDE, frameStep: 1 }, maxTileBytes);
  if (writers.some(({ size }) => size > maxTileBytes)) writers = writeTiles(gif, rects, reduced);
  return writers.map((writer, index) => new File([writer.finish()], `slice-${index + 1}.gif`, { type: 'image/gif' }));
}

/** Composites each frame once for all tiles. Stops early when a tile has outgrown `maxBytes`. */
function writeTiles(gif: ParsedGif, rects: TileRect[], quality: Quality, maxBytes = Number.POSITIVE_INFINITY) {
  const screen = new OffscreenCanvas(gif.width, gif.height).getContext('2d', { willReadFrequently: true });
  if (!screen) throw new Failure('Не удалось создать 2D-контекст для нарезки GIF');
  const compositor = createCompositor(gif);
  const picture = new ImageData(compositor.rgba, gif.width, gif.height);
  const tiles = rects.map((rect) => {
    const tile = createTileCanvas(rect, quality.maxSide);
    if (!tile) throw new Failure('Не удалось создать 2D-контекст фрагмента GIF');
    return { tile, writer: createGifWriter(tile.canvas.width, tile.canvas.height, gif.loopCount) };
  });

  for (const { index, delayCs } of keptFrames(gif, quality.frameStep)) {
    compositor.seek(index);
    screen.putImageData(picture, 0, 0);
    for (const { tile, writer } of tiles) {
      tile.cutFrom(screen.canvas);
      writer.addFrame(tile.readPixels(), delayCs);
    }
    if (tiles.some(({ writer }) => writer.size > maxBytes)) break;
  }
  return tiles.map(({ writer }) => writer);
}

/** Every `step`th frame and the last one. Each takes over the time of those skipped before it. */
function* keptFrames({ frames }: ParsedGif, step: number) {
  let pendingCs = 0;
  for (const [index, frame] of frames.entries()) {
    pendingCs += step === 1 ? frame.delayCs : clampGifDelayCsToMs(frame.delayCs) / 10;
    if (index % step !== 0 && index !== frames.length - 1) continue;
    yield { index, delayCs: pendingCs };
    pendingCs = 0;
  }
}
