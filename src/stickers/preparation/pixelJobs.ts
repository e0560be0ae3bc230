import { fitSide } from '../../widgets/photo/measures';
import { removeBackgroundSmart } from '../pixels/classicRemoval';
import { refineAndDecontaminateAlpha } from '../pixels/edgeRefinement';
import type { Pixels } from '../pixels/grid';
import { removeSmallForegroundIslands } from '../pixels/islands';
import { postProcessAiCutout } from '../pixels/modelCutout';
import { magicWandEraseAtPoint, type WandOptions } from '../pixels/wand';

/** The longest side of a still sticker. */
export const MAX_STICKER_DIM = 512;

/** Work on a whole picture, which takes too long for the page's thread. */
export type PixelJob = { picture: ImageData } & (
  | { kind: 'classicCut'; tolerance: number }
  | { kind: 'finishModelCut'; source: Pixels }
  | { kind: 'refineEdge'; strength: number }
  | { kind: 'removeHalo' }
  | { kind: 'wand'; source: Pixels; x: number; y: number; options: WandOptions }
);

/** Changes the job's picture in place, and returns it. */
export function doPixelJob(job: PixelJob): ImageData {
  const { data, width, height } = job.picture;
  switch (job.kind) {
    case 'classicCut':
      removeBackgroundSmart(data, width, height, job.tolerance);
      break;
    case 'finishModelCut':
      postProcessAiCutout(data, job.source, width, height);
      break;
    case 'refineEdge':
      refineAndDecontaminateAlpha(data, width, height, null, job.strength);
      break;
    case 'removeHalo':
      removeSmallForegroundIslands(data, width, height);
      refineAndDecontaminateAlpha(data, width, height, null, 1);
      break;
    case 'wand':
      magicWandEraseAtPoint(data, job.source, width, height, job.x, job.y, job.options);
      break;
  }
  return job.picture;
}

/** The picture at a sticker's size; a small one is not enlarged. */
export function readScaled(
  image: ImageBitmap | HTMLImageElement,
  context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
): ImageData {
  const { width, height } = fitSide(image, MAX_STICKER_DIM);
  context.canvas.width = width;
  context.canvas.height = height;
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, width, height);
  return context.getImageData(0, 0, width, height);
}
