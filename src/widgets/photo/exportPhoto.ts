import { cropPixels } from './crop';
import { EXPORT_SIDE } from './measures';
import { staysPng } from './openPicture';
import { contextOf, type Picture, renderBaseToCanvas } from './renderPhoto';
import type { PhotoEditSnapshot } from './snapshot';

const JPEG_QUALITY = 0.92;

/** The picture as the editor shows it, in a new file. */
export async function exportEditedPhoto(picture: Picture, snapshot: PhotoEditSnapshot, picked: File): Promise<File> {
  const whole = document.createElement('canvas');
  const size = renderBaseToCanvas(picture, snapshot, whole, EXPORT_SIDE);
  const { left, top, width, height } = cropPixels(snapshot.crop, size);

  const kept = document.createElement('canvas');
  kept.width = width;
  kept.height = height;
  contextOf(kept).drawImage(whole, -left, -top);

  const type = staysPng(picked) ? 'image/png' : 'image/jpeg';
  const blob = await new Promise<Blob | null>((resolve) => kept.toBlob(resolve, type, JPEG_QUALITY));
  if (!blob) throw new Error('The picture could not be encoded');
  return new File([blob], exportName(picked), { type: blob.type });
}

export function exportName(picked: File, now = Date.now()): string {
  const base = picked.name.replace(/\.[^.]*$/, '') || `photo_${now}`;
  return `${base}.${staysPng(picked) ? 'png' : 'jpg'}`;
}
