import { type HTMLAttributes, type ImgHTMLAttributes, type ReactNode, type SyntheticEvent, useState } from 'react';
import { hasPlayableFrames } from '../photo/frames';
import { isAnimatedPicture } from '../photo/imageFormat';
import { MovingPicture } from '../photo/MovingPicture';

/** A photo of 50 megapixels just fits. */
export const MAX_PIXELS = 8192 * 6400;
/** Of an animation, full HD: each of its frames is decoded anew. */
const MAX_MOVING_PIXELS = 1920 * 1080;
/** As large as stickers, avatars and the tiles of a gallery: an `img` moves these without being felt. */
const SMALL_PIXELS = 640 * 640;

interface Measured {
  src: string;
  fits: boolean;
  /** A large one that moves, and would hold up the page in an `img`. */
  moving?: { file: Blob; width: number; height: number };
}

interface BoundedImageProps
  extends Omit<HTMLAttributes<HTMLElement>, 'onLoad'>,
    Pick<ImgHTMLAttributes<HTMLImageElement>, 'loading' | 'decoding'> {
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
  const [measured, setMeasured] = useState<Measured>();
  const [plainSrc, setPlainSrc] = useState<string>();
  const { fits, moving } = measured?.src === image.src ? measured : {};
  if (fits === false) return fallback;
  if (moving && plainSrc !== image.src) {
    const { src, loading, decoding, ...box } = image;
    return <MovingPicture key={src} {...box} {...moving} alt={alt} style={style} onFail={() => setPlainSrc(src)} />;
  }

  const measure = async ({ currentTarget: picture }: SyntheticEvent<HTMLImageElement>) => {
    const { src } = image;
    const { naturalWidth: width, naturalHeight: height } = picture;
    const pixels = width * height;
    const file = pixels > SMALL_PIXELS && pixels <= maxPixels ? await openIfMoving(src) : null;
    const fits = pixels <= (file ? MAX_MOVING_PIXELS : maxPixels);
    const moving = file && fits && (await hasPlayableFrames(file)) ? { file, width, height } : undefined;
    // Gone by now, or showing another one.
    if (!picture.isConnected || picture.getAttribute('src') !== src) return;
    setMeasured({ src, fits, moving });
    if (fits) onLoad?.(picture);
    else onTooLarge?.();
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

async function openIfMoving(src: string): Promise<Blob | null> {
  try {
    // The element has just loaded it. That copy may lack the headers that a script needs.
    const response = await fetch(src, { cache: 'force-cache' }).catch(() => fetch(src));
    const file = await response.blob();
    return (await isAnimatedPicture(file)) ? file : null;
  } catch {
    return null;
  }
}
