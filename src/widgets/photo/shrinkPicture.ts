import { MAX_PHOTO_PIXELS } from '../../../protocol/limits';
import { createMutex } from '../../core/tools/mutex';
import { measurePicture } from './measurePicture';
import type { ShrinkOrder } from './shrink.worker';
import ShrinkWorker from './shrink.worker?worker&inline';

/** A long strip has fewer pixels across, or its copy would be as heavy as the strip. */
const LONGEST = 4;

/** One at a time: a photo of 12 megapixels takes 48 MB while it is unpacked. */
const oneByOne = createMutex();

/**
 * A small copy, upright, with this many pixels on its shorter side. It is a data address: nobody has to release it, and it
 * shows at once. Null for what is damaged, or unpacks to too much.
 */
export function shrinkPicture(picture: Blob | VideoFrame, side: number, signal: AbortSignal): Promise<string | null> {
  return oneByOne(
    async () => {
      const whole =
        picture instanceof Blob
          ? await measurePicture(picture)
          : { width: picture.displayWidth, height: picture.displayHeight };
      if (!whole) throw new Error('No picture');
      if (whole.width * whole.height > MAX_PHOTO_PIXELS) return null;
      const [short = 0, long = 0] = [whole.width, whole.height].sort((a, b) => a - b);
      const scale = Math.min(1, side / short, (side * LONGEST) / long);
      return shrinkInWorker({
        picture,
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

let worker: Worker | null = null;

/**
 * On the page, the shrinking alone would hold up a phone for a third of a second. The worker comes with the page: somebody
 * may choose a photo without a network.
 */
async function shrinkInWorker(order: ShrinkOrder): Promise<string | null> {
  const helper = worker ?? new ShrinkWorker();
  worker = helper;
  return new Promise((resolve, reject) => {
    helper.onmessage = ({ data }: MessageEvent<string | null>) => resolve(data);
    helper.onerror = (problem) => {
      worker = null;
      reject(problem);
    };
    helper.postMessage(order, order.picture instanceof Blob ? [] : [order.picture]);
  });
}
