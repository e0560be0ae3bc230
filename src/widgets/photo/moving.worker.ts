import { createLatest } from '../../core/tools/latest';
import { createMutex } from '../../core/tools/mutex';
import { wait } from '../../core/tools/wait';
import { canRepeatFrames, openFrames } from './frames';

/** Its port takes whether the picture is in view, and null once it is gone. It answers only if nothing can be drawn. */
export interface MovingOrder {
  canvas: OffscreenCanvas;
  file: Blob;
  port: MessagePort;
}

/** One frame at a time, however many pictures are in view: they move more slowly then, and the device stays usable. */
const oneByOne = createMutex();

/** Browsers show a frame that asks for next to no time for a tenth of a second. */
const frameMs = (microseconds: number | null) => (microseconds && microseconds > 10_000 ? microseconds / 1000 : 100);

self.onmessage = ({ data: { canvas, file, port } }: MessageEvent<MovingOrder>) => {
  const context = canvas.getContext('2d');
  // A large photo in a small frame would lose every other line.
  if (context) context.imageSmoothingQuality = 'medium';
  const views = createLatest();
  /** Holds the file and whole frames, so it lives only while the picture is in view. */
  let decoder: ImageDecoder | null = null;
  let next = 0;
  let passes = 0;
  let isDrawn = false;
  let isGone = false;

  async function play(isInView: () => boolean): Promise<void> {
    // As a stream, a large file would take twice as long.
    const opened = await openFrames(file, await file.arrayBuffer());
    decoder = opened;
    try {
      await Promise.all([opened.tracks.ready, opened.completed]);
      const { frameCount = 0, repetitionCount = 0 } = opened.tracks.selectedTrack ?? {};
      if (frameCount > 1 && !(await canRepeatFrames(opened))) throw new Error('Only an img can play it again');
      // The first frame is drawn in any case.
      while (!isGone && passes <= repetitionCount && (isInView() || !isDrawn)) {
        const start = performance.now();
        const duration = await oneByOne(() => draw(opened));
        next = (next + 1) % frameCount;
        if (next === 0) passes += 1;
        await wait(frameMs(duration) - (performance.now() - start));
      }
    } finally {
      opened.close();
    }
  }

  async function draw(opened: ImageDecoder): Promise<number | null> {
    const { image } = await opened.decode({ frameIndex: next });
    const { duration } = image;
    context?.clearRect(0, 0, canvas.width, canvas.height);
    context?.drawImage(image, 0, 0, canvas.width, canvas.height);
    image.close();
    isDrawn = true;
    return duration;
  }

  port.onmessage = ({ data: isInView }: MessageEvent<boolean | null>) => {
    isGone = isInView === null;
    const view = views.begin();
    if (isDrawn || isGone) decoder?.close();
    if (isGone) return;
    if (!isInView && isDrawn) return;
    // A frame that can't be decoded, or that nobody waits for any more, leaves the one before it.
    play(() => isInView === true && view.isLatest()).catch(() => isDrawn || isGone || port.postMessage(null));
  };
};
