import { type HTMLAttributes, type ImgHTMLAttributes, type ReactNode, type SyntheticEvent, useState } from 'react';
import { MAX_PHOTO_PIXELS } from '../../../protocol/limits';
import type { Size } from '../photo/crop';
import { isAnimatedPicture } from '../photo/imageFormat';
import { MovingPicture } from '../photo/MovingPicture';

/** As large as stickers and the tiles of a gallery: an `img` draws these without being felt, even if they move. */
export const SMALL_PIXELS = 640 * 640;
/** Of an animation, full HD: each of its frames is decoded anew. */
const MAX_MOVING_PIXELS = 1920 * 1080;
/** Most phones take photos of this size. The browser can't keep several larger ones unpacked. */
export const PHOTO_PIXELS = 4096 * 3072;

interface Verdict {
  fits: boolean;
  /** Drawn by `MovingPicture`: in an `img` it would hold up the page. */
  apart?: { file: Blob } & Size;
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
  maxPixels = MAX_PHOTO_PIXELS,
  fallback,
  onTooLarge,
  onLoad,
  onError,
  style,
  alt,
  ...image
}: BoundedImageProps) {
  const [judged, setJudged] = useState<Verdict & { src: string }>();
  const verdict = judged?.src === image.src ? judged : undefined;
  if (verdict?.fits === false) return fallback;
  if (verdict?.apart) {
    const { src, loading, decoding, ...box } = image;
    const showPlain = () => setJudged({ src, fits: true });
    return <MovingPicture key={src} {...box} {...verdict.apart} alt={alt} style={style} onFail={showPlain} />;
  }

  const measure = async ({ currentTarget: picture }: SyntheticEvent<HTMLImageElement>) => {
    const { src } = image;
    // `MovingPicture` couldn't draw it, so the `img` does after all.
    if (verdict) return;
    const found = await judge(src, { width: picture.naturalWidth, height: picture.naturalHeight }, maxPixels);
    // Gone by now, or showing another one.
    if (!picture.isConnected || picture.getAttribute('src') !== src) return;
    setJudged({ src, ...found });
    if (found.fits) onLoad?.(picture);
    else onTooLarge?.();
  };
  // A broken one shows its alternative text.
  const reveal = (event: SyntheticEvent<HTMLImageElement>) => {
    setJudged({ src: image.src, fits: true });
    onError?.(event);
  };
  // Without `transition`, or the next picture would be painted while the element fades out.
  const look = verdict ? style : { ...style, opacity: 0, transition: 'none' };
  return <img {...image} alt={alt} style={look} onLoad={measure} onError={reveal} />;
}

async function judge(src: string, size: Size, maxPixels: number): Promise<Verdict> {
  const pixels = size.width * size.height;
  if (pixels <= SMALL_PIXELS || pixels > maxPixels) return { fits: pixels <= maxPixels };
  const file = await openFile(src);
  const isMoving = file !== null && (await isAnimatedPicture(file));
  if (isMoving && pixels > MAX_MOVING_PIXELS) return { fits: false };
  return { fits: true, apart: file && (isMoving || pixels > PHOTO_PIXELS) ? { file, ...size } : undefined };
}

async function openFile(src: string): Promise<Blob | null> {
  try {
    // The element has just loaded it. That copy may lack the headers that a script needs.
    const response = await fetch(src, { cache: 'force-cache' }).catch(() => fetch(src));
    return await response.blob();
  } catch {
    return null;
  }
}
