import { type ImgHTMLAttributes, type ReactNode, type SyntheticEvent, useState } from 'react';
import { isAnimatedPicture } from '../photo/imageFormat';

/** A photo of 50 megapixels just fits. */
const MAX_PIXELS = 8192 * 6400;
/** Of an animation, full HD: the browser decodes each frame anew, and the page waits for it. */
const MAX_MOVING_PIXELS = 1920 * 1080;

interface BoundedImageProps extends Omit<ImgHTMLAttributes<HTMLImageElement>, 'onLoad'> {
  src: string;
  alt: string;
  /** It has a bearable size, and shows now. */
  onLoad?: (picture: HTMLImageElement) => void;
  maxPixels?: number;
  /** Takes the place of a picture with too many pixels. */
  fallback?: ReactNode;
  onTooLarge?: () => void;
}

/**
 * For somebody else's picture that is drawn without a tap: a few kilobytes of PNG can unpack to a gigabyte.
 * It stays unpainted until its size is known, because the browser decodes a picture only to paint it.
 */
export function BoundedImage({
  maxPixels = MAX_PIXELS,
  fallback,
  onTooLarge,
  onLoad,
  onError,
  style,
  alt,
  ...image
}: BoundedImageProps) {
  const [measured, setMeasured] = useState<{ src: string; fits: boolean }>();
  const fits = measured?.src === image.src ? measured.fits : undefined;
  if (fits === false) return fallback;

  const measure = async ({ currentTarget: picture }: SyntheticEvent<HTMLImageElement>) => {
    const { src } = image;
    const pixels = picture.naturalWidth * picture.naturalHeight;
    const isTooLarge = pixels > maxPixels || (pixels > MAX_MOVING_PIXELS && (await isMoving(src)));
    // Gone by now, or showing another one.
    if (!picture.isConnected || picture.getAttribute('src') !== src) return;
    setMeasured({ src, fits: !isTooLarge });
    if (isTooLarge) onTooLarge?.();
    else onLoad?.(picture);
  };
  // A broken one shows its alternative text.
  const reveal = (event: SyntheticEvent<HTMLImageElement>) => {
    setMeasured({ src: image.src, fits: true });
    onError?.(event);
  };
  // Without `transition`, or the next picture would be painted while the element fades out.
  const look = fits ? style : { ...style, opacity: 0, transition: 'none' };
  return <img {...image} alt={alt} style={look} onLoad={measure} onError={reveal} />;
}

async function isMoving(src: string): Promise<boolean> {
  try {
    return await isAnimatedPicture(await (await fetch(src)).blob());
  } catch {
    return false;
  }
}
