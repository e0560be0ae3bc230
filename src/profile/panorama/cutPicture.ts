import { Failure } from '../../core/failure';
import type { Size } from '../../widgets/photo/crop';
import { ensureCanonicalImageFile } from '../crop/canonicalFile';
import { parseGif } from '../gif/parseGif';
import { sliceAnimatedGifToPanoramaFiles } from './animatedTiles';
import { createTileCanvas } from './tileCanvas';
import { type CutShape, computeTileRects, type TileRect } from './tileRects';

export interface CutPicture {
  size: Size;
  rects: TileRect[];
  files: File[];
}

const STILL_SIDE = 900;

/** Blocks for seconds, so it runs in a worker. A GIF that we can't play, or that is too large, is cut as a still. */
export async function cutPicture(picked: File, shape: CutShape): Promise<CutPicture> {
  const { file, isGif } = await ensureCanonicalImageFile(picked, 'panorama');
  const gif = isGif ? parseGif(new Uint8Array(await file.arrayBuffer().catch(failToLoad))) : null;
  if (!gif || gif.frames.length < 2) return cutStill(file, shape);

  const size = { width: gif.width, height: gif.height };
  const rects = computeTileRects(size, shape);
  return { size, rects, files: sliceAnimatedGifToPanoramaFiles(gif, rects) };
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
