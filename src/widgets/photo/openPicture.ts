import { EXPORT_SIDE, fitSide } from './measures';
import { contextOf, type Picture, shrinkSmoothly } from './renderPhoto';

/** A PNG stays one. Everything else becomes a JPEG. */
export function staysPng({ type, name }: File): boolean {
  return type === 'image/png' || /\.png$/i.test(name);
}

/** The photo upright, as its camera meant it, and no larger than it would be sent uncropped. */
export async function openPicture(file: File): Promise<Picture> {
  const bitmap = await createImageBitmap(file);
  const picture = document.createElement('canvas');
  shrinkSmoothly(bitmap, picture, fitSide(bitmap, EXPORT_SIDE));
  bitmap.close();
  const ground = groundFor(file);
  if (ground) putOnGround(picture, ground);
  return picture;
}

/** A JPEG knows nothing of transparency: without a ground, see-through parts would arrive black. */
export function groundFor(file: File): string | undefined {
  return staysPng(file) || file.type === 'image/jpeg' ? undefined : '#fff';
}

function putOnGround(picture: Picture, ground: string): void {
  const context = contextOf(picture);
  context.globalCompositeOperation = 'destination-over';
  context.fillStyle = ground;
  context.fillRect(0, 0, picture.width, picture.height);
}
