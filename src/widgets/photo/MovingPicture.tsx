import { type HTMLAttributes, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { BoundedCache } from '../../core/tools/boundedCache';
import type { MovingOrder } from './moving.worker';

interface MovingPictureProps extends HTMLAttributes<HTMLElement> {
  file: Blob;
  alt: string;
  /** The picture's own size, in pixels. */
  width: number;
  height: number;
  /** The same file will come up again, as faces do: then a snapshot of it shows until it is drawn anew. */
  keepsSnapshot: boolean;
  /** The address of a picture that shows while there is no snapshot. */
  placeholder?: string;
  /** The script that plays it can't be had. */
  onFail: () => void;
}

/** Lives as long as any of these pictures. */
let worker: Worker | null = null;
let pictures = 0;

const snapshots = new BoundedCache<Blob, string>({ maxEntries: 200, release: (url) => URL.revokeObjectURL(url) });

/**
 * A large animated picture that doesn't hold up the page. The frames of an `img` are decoded before the page is
 * painted, so that each typed letter waits for them. Here a worker decodes and paints, and only what is in view. A still
 * one is drawn once.
 */
export function MovingPicture({
  file,
  alt,
  width,
  height,
  keepsSnapshot,
  placeholder,
  onFail,
  ...box
}: MovingPictureProps) {
  const place = useRef<HTMLCanvasElement>(null);
  const fail = useEffectEvent(onFail);

  useLayoutEffect(() => {
    const element = place.current;
    const picture = snapshots.get(file) ?? placeholder;
    if (element && picture) element.style.background = `center / cover url(${JSON.stringify(picture)})`;
  }, [file, placeholder]);

  useEffect(() => {
    const element = place.current;
    if (!element) return undefined;
    const shown = Math.max(element.clientWidth / width, element.clientHeight / height) * devicePixelRatio;
    const scale = Math.min(1, shown || 1);
    element.width = Math.ceil(width * scale);
    element.height = Math.ceil(height * scale);

    let stop = () => {};
    // A canvas can be handed over only once, and strict mode runs each effect a second time.
    const start = setTimeout(() => {
      stop = playPicture(element, file, keepsSnapshot, fail);
    });
    return () => {
      clearTimeout(start);
      stop();
    };
  }, [file, width, height, keepsSnapshot]);

  return <canvas ref={place} {...box} role={alt ? 'img' : 'presentation'} aria-label={alt || undefined} />;
}

function playPicture(element: HTMLCanvasElement, file: Blob, keepsSnapshot: boolean, onFail: () => void): () => void {
  const { port1: port, port2 } = new MessageChannel();
  const canvas = element.transferControlToOffscreen();
  worker ??= new Worker(new URL('./moving.worker.ts', import.meta.url), { type: 'module' });
  pictures += 1;
  port.onmessage = ({ data: snapshot }: MessageEvent<Blob | null>) => {
    if (snapshot) snapshots.set(file, URL.createObjectURL(snapshot));
    // The frame may reach the screen a moment later than this message.
    setTimeout(() => element.style.removeProperty('background'), 100);
  };
  const wantsSnapshot = keepsSnapshot && !snapshots.has(file);
  worker.postMessage({ canvas, file, wantsSnapshot, port: port2 } satisfies MovingOrder, [canvas, port2]);
  worker.addEventListener('error', onFail);

  let isInView = false;
  const report = () => port.postMessage(isInView && !document.hidden);
  const observer = new IntersectionObserver((entries) => {
    isInView = entries.at(-1)?.isIntersecting ?? false;
    report();
  });
  observer.observe(element);
  document.addEventListener('visibilitychange', report);

  return () => {
    observer.disconnect();
    document.removeEventListener('visibilitychange', report);
    port.postMessage(null);
    port.close();
    worker?.removeEventListener('error', onFail);
    pictures -= 1;
    if (pictures > 0) return;
    worker?.terminate();
    worker = null;
  };
}
