import { MAX_PHOTO_PIXELS } from '../../../protocol/limits';
import { createMutex } from '../../core/tools/mutex';
import { measurePicture } from './measurePicture';
import type { ShrinkOrder } from './shrink.worker';
import ShrinkWorker from './shrink.worker?worker&inline';

/** One at a time: a photo of 12 megapixels takes 48 MB while it is unpacked. */
const oneByOne = createMutex();

/** A small copy, upright, with this many pixels on its shorter side. Null for what is no picture, or unpacks to too much. */
export function shrinkPicture(file: Blob, side: number, signal: AbortSignal): Promise<ImageBitmap | null> {
  return oneByOne(
    async () => {
      const whole = await measurePicture(file);
      if (!whole || whole.width * whole.height > MAX_PHOTO_PIXELS) return null;
      const scale = Math.min(1, side / Math.min(whole.width, whole.height));
      return shrinkInWorker({
        file,
        size: {
          resizeWidth: Math.ceil(whole.width * scale),
          resizeHeight: Math.ceil(whole.height * scale),
          resizeQuality: 'medium',
        },
      });
    },
    { signal },
  );
}

/**
 * On the page, the shrinking alone would hold up a phone for a third of a second. The worker comes with the page: somebody
 * may choose a photo without a network.
 */
async function shrinkInWorker(order: ShrinkOrder): Promise<ImageBitmap | null> {
  const worker = new ShrinkWorker();
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<ImageBitmap | null>) => resolve(data);
      worker.onerror = reject;
      worker.postMessage(order);
    });
  } finally {
    worker.terminate();
  }
}
