import { exportName } from './exportPhoto';
import { openPicture, staysPng } from './openPicture';

const JPEG_QUALITY = 0.92;

/** A camera writes its Exif block, which is at most 64 KiB long, at the start of a JPEG. */
const HEADER_BYTES = 128 * 1024;

/**
 * Anybody can fetch the pictures of a profile or a room, and a photo's metadata tells where it was taken.
 * Redrawing drops it. Only for still pictures: a canvas keeps a single frame.
 */
export async function redrawWithoutMetadata(file: File): Promise<File> {
  const picture = await openPicture(file);
  const type = staysPng(file) ? 'image/png' : 'image/jpeg';
  const blob = await new Promise<Blob | null>((resolve) => picture.toBlob(resolve, type, JPEG_QUALITY));
  if (!blob) throw new Error('The picture could not be encoded');
  return new File([blob], exportName(file), { type });
}

/** Redraws a camera's JPEG. Other pictures stay as they are, with their animation and transparency. */
export async function withoutCameraMetadata(file: File): Promise<File> {
  if (file.type !== 'image/jpeg') return file;
  const header = new TextDecoder('latin1').decode(await file.slice(0, HEADER_BYTES).arrayBuffer());
  return header.includes('Exif\0\0') ? redrawWithoutMetadata(file) : file;
}
