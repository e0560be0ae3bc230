import { EXPORT_SIDE, fitSide } from './measures';
import { contextOf, type Picture, shrinkSmoothly } from './renderPhoto';

const STILL_TYPES = ['image/jpeg', 'image/png', 'image/webp', 'image/bmp'];
const MOVING_OR_DRAWN_TYPES = ['image/gif', 'image/svg+xml'];

/** Only still pictures made of pixels: editing would stop a moving one and blur a drawn one. */
export function canEditPhoto({ type, name }: File): boolean {
  if (MOVING_OR_DRAWN_TYPES.includes(type)) return false;
  return STILL_TYPES.includes(type) || /\.(png|jpe?g|webp|bmp)$/i.test(name);
}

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
