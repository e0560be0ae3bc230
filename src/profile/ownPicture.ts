import { Failure } from '../core/failure';
import { detectImageFormatFromBlob } from '../widgets/photo/imageFormat';
import { openPicture, staysPng } from '../widgets/photo/openPicture';

const SIDE = 512;

export interface OwnPicture {
  avatar: File;
  isGif: boolean;
}

/**
 * Crops a photo to its central square. Redrawing it also drops its metadata, such as the location.
 * Animated pictures are left as they are, since a canvas would keep only one frame.
 */
export async function prepareOwnPicture(file: File): Promise<OwnPicture> {
  const format = await detectImageFormatFromBlob(file);
  if (format?.isGif || format?.isAnimatedWebp) return { avatar: file, isGif: format.isGif };

  const picture = await openPicture(file).catch(() => {
    throw new Failure('Этот файл не открывается как картинка');
  });
  const side = Math.min(picture.width, picture.height);
  const canvas = document.createElement('canvas');
  canvas.width = SIDE;
  canvas.height = SIDE;
  const context = canvas.getContext('2d');
  if (context) context.imageSmoothingQuality = 'high';
  context?.drawImage(picture, (picture.width - side) / 2, (picture.height - side) / 2, side, side, 0, 0, SIDE, SIDE);

  const type = staysPng(file) ? 'image/png' : 'image/jpeg';
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.9));
  if (!blob) throw new Failure('Не удалось обработать картинку');
  return { avatar: new File([blob], `avatar.${type === 'image/png' ? 'png' : 'jpg'}`, { type }), isGif: false };
}
