import { contextOf, loadImageFromFile } from './canvas';
import { doPixelJob, type PixelJob, readScaled } from './pixelJobs';
import { connectWorker } from './workerCalls';

// Apart from the model's worker: the classic removal must not wait behind a model that has run out of time.
const callWorker = connectWorker<PixelJob | Blob, ImageData | null>(
  () => new Worker(new URL('./pixels.worker.ts', import.meta.url), { type: 'module' }),
  { ms: 15_000, message: 'The pixel worker did not answer' },
);

/** Null if the page has to do the work itself, as when the worker's script can't be fetched. */
function tryInWorker(input: PixelJob | Blob): Promise<ImageData | null> {
  return callWorker(input).catch((error) => {
    console.warn('Sticker pixels are processed without a worker:', error);
    return null;
  });
}

/** The job's result as a new picture; the given one stays as it is. */
export async function runPixelJob(job: PixelJob): Promise<ImageData> {
  return (await tryInWorker(job)) ?? doPixelJob(structuredClone(job));
}

/** A file's pixels, upright and at most as large as a sticker. */
export async function loadStickerPixels(file: Blob): Promise<ImageData> {
  const decoded = await tryInWorker(file);
  return decoded ?? readScaled(await loadImageFromFile(file), contextOf(document.createElement('canvas')));
}
