import { groundFor, staysPng } from './openPicture';
import { type Picture, renderCrop } from './renderPhoto';
import type { PhotoEditSnapshot } from './snapshot';

const JPEG_QUALITY = 0.92;

/** The picture as the editor shows it, in a new file. */
export async function exportEditedPhoto(picture: Picture, snapshot: PhotoEditSnapshot, picked: File): Promise<File> {
  // Decoded again: a camera's original is too large to keep in memory while editing.
  const original = await createImageBitmap(picked);
  let kept: Picture;
  try {
    kept = renderCrop(original, picture, snapshot, groundFor(picked));
  } finally {
    original.close();
  }

  const type = staysPng(picked) ? 'image/png' : 'image/jpeg';
  const blob = await new Promise<Blob | null>((resolve) => kept.toBlob(resolve, type, JPEG_QUALITY));
  if (!blob) throw new Error('The picture could not be encoded');
  return new File([blob], exportName(picked), { type: blob.type });
}

export function exportName(picked: File, now = Date.now()): string {
  const base = picked.name.replace(/\.[^.]*$/, '') || `photo_${now}`;
  return `${base}.${staysPng(picked) ? 'png' : 'jpg'}`;
}
