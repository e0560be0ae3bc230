import { Failure } from '../../core/failure';
import { findTrimBounds } from '../pixels/transparency';

const WEBP_QUALITY = 0.92;

export function contextOf(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Failure('Canvas 2D недоступен');
  return context;
}

export function canvasOf(picture: ImageData): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = picture.width;
  canvas.height = picture.height;
  contextOf(canvas).putImageData(picture, 0, 0);
  return canvas;
}

export async function loadImageFromFile(file: Blob): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = 'anonymous';
  const url = URL.createObjectURL(file);
  try {
    return await new Promise((resolve, reject) => {
      image.onload = () => resolve(image);
      image.onerror = () => reject(new Failure('Не удалось загрузить изображение для стикера'));
      image.src = url;
    });
  } finally {
    URL.revokeObjectURL(url);
  }
}

/** A new canvas with the visible content and a small margin; the same one if there is nothing to trim. */
export function trimTransparentMargins(canvas: HTMLCanvasElement): HTMLCanvasElement {
  const { width, height } = canvas;
  try {
    const context = contextOf(canvas);
    const bounds = findTrimBounds(context.getImageData(0, 0, width, height).data, width, height);
    if (!bounds || (bounds.width === width && bounds.height === height)) return canvas;
    return canvasOf(context.getImageData(bounds.left, bounds.top, bounds.width, bounds.height));
  } catch {
    // An untrimmed sticker is still a sticker.
    return canvas;
  }
}

/** WebP, or PNG in a browser that can't write it. */
export async function canvasToStickerFile(canvas: HTMLCanvasElement, baseName = 'sticker'): Promise<File> {
  for (const format of ['webp', 'png']) {
    const type = `image/${format}`;
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, WEBP_QUALITY));
    // Asked for a type that it doesn't know, a browser silently writes another.
    if (blob?.type === type && blob.size > 0) return new File([blob], `${baseName}.${format}`, { type });
  }
  throw new Failure('Не удалось экспортировать стикер');
}
