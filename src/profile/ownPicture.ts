import { Failure } from '../core/failure';
import { detectImageFormatFromBlob } from '../widgets/photo/imageFormat';
import { openPicture, staysPng } from '../widgets/photo/openPicture';

const SIDE = 512;

export interface OwnPicture {
  face: File;
  isGif: boolean;
}

/**
 * The middle of a photo, as large as any screen shows it. Drawn anew, it no longer tells where it was taken.
 * Moving pictures go as they are, or they would stop.
 */
export async function prepareOwnPicture(file: File): Promise<OwnPicture> {
  const format = await detectImageFormatFromBlob(file);
  if (format?.isGif || format?.isAnimatedWebp) return { face: file, isGif: format.isGif };

  const picture = await openPicture(file).catch(() => {
    throw new Failure('Этот файл не открывается как картинка');
  });
  const side = Math.min(picture.width, picture.height);
  const face = document.createElement('canvas');
  face.width = SIDE;
  face.height = SIDE;
  const context = face.getContext('2d');
  if (context) context.imageSmoothingQuality = 'high';
  context?.drawImage(picture, (picture.width - side) / 2, (picture.height - side) / 2, side, side, 0, 0, SIDE, SIDE);

  const type = staysPng(file) ? 'image/png' : 'image/jpeg';
  const blob = await new Promise<Blob | null>((resolve) => face.toBlob(resolve, type, 0.9));
  if (!blob) throw new Failure('Не удалось обработать картинку');
  return { face: new File([blob], `avatar.${type === 'image/png' ? 'png' : 'jpg'}`, { type }), isGif: false };
}
