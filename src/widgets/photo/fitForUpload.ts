import { Failure } from '../../core/failure';
import type { Size } from './crop';
import { detectImageFormatFromBlob, isAnimatedPicture, isSvgFile } from './imageFormat';
import { EXPORT_SIDE, fitSide } from './measures';
import { type Picture, shrinkSmoothly } from './renderPhoto';

/** As many as a square photo of the editor has. By area, so that a long screenshot stays readable. */
const MAX_PIXELS = EXPORT_SIDE ** 2;
/** No browser draws a longer canvas. */
const MAX_SIDE = 16_384;
const JPEG_QUALITY = 0.92;

/** Exif and XMP in any format: they tell where a photo was taken, and which way up it is. */
const METADATA = /Exif\0\0|eXIf|EXIF|XMP |Raw profile type|com\.adobe\.xmp|ns\.adobe\.com\/xap/;

/**
 * A still picture as anybody may get it: upright, small enough to be shown everywhere, without metadata. One that
 * already is stays as it is, and so does an animation, of which a canvas would keep a single frame.
 */
export async function fitForUpload(file: File): Promise<File> {
  if (await isAnimatedPicture(file)) return file;
  const format = await detectImageFormatFromBlob(file);
  const content = new TextDecoder('latin1').decode(await file.arrayBuffer());
  const isDrawing = isSvgFile(file);
  const picture = await (isDrawing ? openDrawing(file) : createImageBitmap(file)).catch(() => {
    throw new Failure('Этот файл не открывается как картинка');
  });
  const size = isDrawing ? enlarge(picture) : limitPixels(picture);
  const isFit = !isDrawing && size.width === picture.width && !METADATA.test(content);
  const fitted = isFit ? file : await redraw(picture, size, isDrawing ? 'image/png' : (format?.mime ?? 'image/webp'));
  if ('close' in picture) picture.close();
  return fitted === file ? file : new File([fitted], nameLike(file, fitted), { type: fitted.type });
}

/** Only an image element can draw an SVG. */
async function openDrawing(file: File): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = URL.createObjectURL(new Blob([file], { type: 'image/svg+xml' }));
  try {
    await image.decode();
    return image;
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

/** A drawing has no pixels of its own: small ones would arrive blurred. */
function enlarge({ width, height }: Size): Size {
  const scale = EXPORT_SIDE / Math.max(width, height, 1);
  return fitSide({ width: width * scale, height: height * scale }, EXPORT_SIDE);
}

function limitPixels({ width, height }: Size): Size {
  const scale = Math.min(1, Math.sqrt(MAX_PIXELS / (width * height)));
  return fitSide({ width, height }, Math.min(MAX_SIDE, Math.max(width, height) * scale));
}

async function redraw(picture: ImageBitmap | HTMLImageElement, size: Size, type: string): Promise<Blob> {
  const canvas: Picture = document.createElement('canvas');
  shrinkSmoothly(picture, canvas, size);
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, JPEG_QUALITY));
  if (!blob) throw new Failure('Не удалось уменьшить картинку');
  return blob;
}

/** A browser that can't write the wanted type writes a PNG. */
function nameLike({ name }: File, { type }: Blob): string {
  return `${name.replace(/\.[^.]*$/, '') || 'photo'}.${type === 'image/jpeg' ? 'jpg' : type.replace('image/', '')}`;
}
