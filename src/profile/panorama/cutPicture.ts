/*
 * Turns a picked image into tile files, along with the size and rectangles they were cut by. A GIF
 * that parses and has at least two frames goes to the animated slicer; everything else is decoded
 * to a bitmap and cut into PNG tiles one by one. Both ways use `computeTileRects`, so `files[i]`
 * is the piece at `rects[i]`.
 */
import { Failure } from '../../core/failure';
import type { Size } from '../../widgets/photo/crop';
import { ensureCanonicalImageFile } from '../crop/canonicalFile';
import { PICKED_GIF_BUDGET, parseGif } from '../gif/parseGif';
import { sliceAnimatedGifToPanoramaFiles } from './animatedTiles';
import { createTileCanvas } from './tileCanvas';
import { type CutShape, computeTileRects, type TileRect } from './tileRects';

export interface CutPicture {
  size: Size;
  rects: TileRect[];
  files: File[];
}

/**
 * Longest side of a still tile in pixels: a 1000 × 1000 piece comes out as 900 × 900, a smaller
 * one keeps its size.
 */
const STILL_SIDE = 900;

/** Blocks for seconds, so it runs in a worker. A GIF that we can't play is cut as a still. */
export async function cutPicture(picked: File, shape: CutShape): Promise<CutPicture> {
  const { file, isGif } = await ensureCanonicalImageFile(picked, 'panorama');
  const bytes = isGif ? new Uint8Array(await file.arrayBuffer().catch(failToLoad)) : null;
  const gif = bytes && parseGif(bytes);
  // A null from `parseGif` gives no reason, so a second parse without the length limits looks for
  // it. Other refusals fall through to the still cut.
  if (bytes && !gif && isOnlyTooLong(bytes)) {
    throw new Failure('Эта GIF слишком длинная для панорамы. Выберите покороче или меньшего размера');
  }
  if (!gif || gif.frames.length < 2) return cutStill(file, shape);

  const size = { width: gif.width, height: gif.height };
  const rects = computeTileRects(size, shape);
  return { size, rects, files: sliceAnimatedGifToPanoramaFiles(gif, rects) };
}

function isOnlyTooLong(gif: Uint8Array): boolean {
  // Only these two limits are lifted; the rest of the budget still holds.
  const anyLength = { ...PICKED_GIF_BUDGET, totalPixels: Number.POSITIVE_INFINITY, frames: Number.POSITIVE_INFINITY };
  return parseGif(gif, anyLength) !== null;
}

async function cutStill(file: File, shape: CutShape): Promise<CutPicture> {
  const picture = await createImageBitmap(file).catch(failToLoad);
  try {
    const size = { width: picture.width, height: picture.height };
    const rects = computeTileRects(size, shape);
    const files: File[] = [];
    for (const [index, rect] of rects.entries()) {
      files.push(await renderCanvasSliceToFile(picture, rect, `slice-${index + 1}.png`));
    }
    return { size, rects, files };
  } finally {
    // Frees the bitmap at once, also when a tile has failed.
    picture.close();
  }
}

async function renderCanvasSliceToFile(picture: ImageBitmap, rect: TileRect, name: string): Promise<File> {
  const tile = createTileCanvas(rect, STILL_SIDE);
  if (!tile) throw new Failure('Не удалось инициализировать 2D-контекст для нарезки панорамы');
  tile.cutFrom(picture);
  const png = await tile.canvas.convertToBlob({ type: 'image/png' }).catch(() => {
    throw new Failure(`Не удалось создать PNG-фрагмент (${name})`);
  });
  return new File([png], name, { type: 'image/png' });
}

function failToLoad(): never {
  throw new Failure('Не удалось загрузить изображение для нарезки');
}
