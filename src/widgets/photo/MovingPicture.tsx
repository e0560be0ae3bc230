import { type HTMLAttributes, useEffect, useEffectEvent, useRef } from 'react';
import type { MovingOrder } from './moving.worker';

interface MovingPictureProps extends HTMLAttributes<HTMLElement> {
  file: Blob;
  alt: string;
  /** The picture's own size, in pixels. */
  width: number;
  height: number;
  /** This browser can't play it, or the file is damaged. */
  onFail: () => void;
}

/** Lives as long as any of these pictures. */
let worker: Worker | null = null;
let pictures = 0;

/**
 * A large animated picture that doesn't hold up the page. The frames of an `img` are decoded before the page is
 * painted, so that each typed letter waits for them. Here a worker decodes and paints, and only what is in view. A still
 * one is drawn once.
 */
export function MovingPicture({ file, alt, width, height, onFail, ...box }: MovingPictureProps) {
  const place = useRef<HTMLCanvasElement>(null);
  const fail = useEffectEvent(onFail);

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
      stop = playPicture(element, file, fail);
    });
    return () => {
      clearTimeout(start);
      stop();
    };
  }, [file, width, height]);

  return <canvas ref={place} {...box} role={alt ? 'img' : 'presentation'} aria-label={alt || undefined} />;
}

function playPicture(element: HTMLCanvasElement, file: Blob, onFail: () => void): () => void {
  const { port1: port, port2 } = new MessageChannel();
  const canvas = element.transferControlToOffscreen();
  worker ??= new Worker(new URL('./moving.worker.ts', import.meta.url), { type: 'module' });
  pictures += 1;
  port.onmessage = onFail;
  worker.postMessage({ canvas, file, port: port2 } satisfies MovingOrder, [canvas, port2]);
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
