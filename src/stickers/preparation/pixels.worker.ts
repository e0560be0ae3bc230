import { doPixelJob, type PixelJob, readScaled } from './pixelJobs';
import { answerCalls } from './workerCalls';

answerCalls((input: PixelJob | Blob) => (input instanceof Blob ? decode(input) : doPixelJob(input)));

/** Null for a file that a worker can't decode: a broken one, or an SVG. */
async function decode(file: Blob): Promise<ImageData | null> {
  const bitmap = await createImageBitmap(file).catch(() => null);
  if (!bitmap) return null;
  try {
    const context = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
    return context && readScaled(bitmap, context);
  } finally {
    bitmap.close();
  }
}
