import { Failure } from '../../core/failure';
import { fitForUpload } from '../../widgets/photo/fitForUpload';
import { isSvgFile } from '../../widgets/photo/imageFormat';
import type { CutPicture } from './cutPicture';
import type { CutReply, CutRequest } from './panorama.worker';
import type { CutShape } from './tileRects';

/** What the slicer reads of a row of the panorama cuts. */
export interface PanoramaCut extends CutShape {
  recommendedLayout: string;
  recommendedGap: string;
  recommendedSpans?: readonly string[];
}

/** All lists are in tile order, with one entry for each tile. */
export interface PanoramaSliceResult<Cut extends PanoramaCut = PanoramaCut> {
  files: File[];
  presetId: Cut['id'];
  cols: number;
  rows: number;
  /** Width over height of the whole picture. */
  totalAspectRatio: number;
  recommendedLayout: Cut['recommendedLayout'];
  recommendedGap: Cut['recommendedGap'];
  recommendedSpans: string[];
  recommendedAspects: string[];
}

const SLICING_FAILED = 'Не удалось нарезать изображение';

/** Cuts a still picture into PNG tiles and an animated GIF into GIF tiles, without holding up the page. */
export async function sliceImageToPanoramaFiles<Cut extends PanoramaCut>(
  file: File,
  cut: Cut,
): Promise<PanoramaSliceResult<Cut>> {
  const { id, cols, rows } = cut;
  // A worker can't decode a drawing.
  const picture = isSvgFile(file) ? await fitForUpload(file) : file;
  const { size, rects, files } = await cutInWorker({ file: picture, shape: { id, cols, rows } });
  return {
    files,
    presetId: id,
    cols,
    rows,
    totalAspectRatio: Number((size.width / size.height).toFixed(4)),
    recommendedLayout: cut.recommendedLayout,
    recommendedGap: cut.recommendedGap,
    recommendedSpans: rects.map((_, index) => cut.recommendedSpans?.[index] ?? 'auto'),
    recommendedAspects: rects.map(({ sw, sh }) => (sw / sh).toFixed(4)),
  };
}

/** A worker for each picture: ending it frees all its memory. */
async function cutInWorker(request: CutRequest): Promise<CutPicture> {
  const worker = new Worker(new URL('./panorama.worker.ts', import.meta.url), { type: 'module' });
  try {
    const reply = await new Promise<CutReply>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<CutReply>) => resolve(data);
      worker.onerror = () => reject(new Failure(SLICING_FAILED));
      worker.postMessage(request);
    });
    if ('error' in reply) throw new Failure(reply.error || SLICING_FAILED);
    return reply;
  } finally {
    worker.terminate();
  }
}
