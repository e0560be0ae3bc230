import { type HTMLAttributes, type ImgHTMLAttributes, type ReactNode, type SyntheticEvent, useState } from 'react';
import { MAX_PHOTO_PIXELS } from '../../../protocol/limits';
import { BoundedCache } from '../../core/tools/boundedCache';
import type { Size } from '../photo/crop';
import { hasPlayableFrames } from '../photo/frames';
import { isAnimatedPicture } from '../photo/imageFormat';
import { MovingPicture } from '../photo/MovingPicture';

/** Of an animation, full HD: each of its frames is decoded anew. */
const MAX_MOVING_PIXELS = 1920 * 1080;
/** As large as stickers, avatars and the tiles of a gallery: an `img` draws these without being felt. */
const SMALL_PIXELS = 640 * 640;
/** Unless they move, and a list shows a dozen of them. */
const SMALL_MOVING_PIXELS = 256 * 256;
/** Most phones take photos of this size. The browser can't keep several larger ones unpacked. */
export const PHOTO_PIXELS = 4096 * 3072;

interface Verdict {
  fits: boolean;
  /** A large one that would hold up the page in an `img`. */
  apart?: { file: Blob } & Size;
}

/** By address. The same faces come up in each list, and to open their files again would keep them from sight. */
const faces = new BoundedCache<string, Verdict>({
  maxEntries: 1000,
  maxWeight: 64 * 1024 * 1024,
  weigh: ({ apart }) => apart?.file.size ?? 0,
});

interface BoundedImageProps
  extends Omit<HTMLAttributes<HTMLElement>, 'onLoad'>,
    Pick<ImgHTMLAttributes<HTMLImageElement>, 'loading' | 'decoding'> {
  src: string;
  alt: string;
  /** It has a bearable size, and shows now. */
  onLoad?: (picture: HTMLImageElement) => void;
  maxPixels?: number;
  /**
   * For what is drawn far smaller than it may be, such as faces: a large one is unpacked once, apart from the page, and
   * only a copy in the size at hand is kept. An `img` would unpack it again and again while the page scrolls. The
   * largest are always treated so.
   */
  keepsSmallCopy?: boolean;
  /** Takes the place of a picture with too many pixels. */
  fallback?: ReactNode;
  onTooLarge?: () => void;
}

/**
 * For somebody else's picture that is drawn without a tap: a few kilobytes of PNG can unpack to a gigabyte.
 * It stays unpainted until its size is known, because the browser decodes a picture only to paint it.
 */
export function BoundedImage({
  keepsSmallCopy = false,
  maxPixels = MAX_PHOTO_PIXELS,
  fallback,
  onTooLarge,
  onLoad,
  onError,
  style,
  alt,
  ...image
}: BoundedImageProps) {
  const [measured, setMeasured] = useState<(Verdict & { src: string }) | undefined>(() => {
    const known = keepsSmallCopy && faces.get(image.src);
    return known ? { src: image.src, ...known } : undefined;
  });
  const [plainSrc, setPlainSrc] = useState<string>();
  const { fits, apart } = measured?.src === image.src ? measured : {};
  if (fits === false) return fallback;
  if (apart && plainSrc !== image.src) {
    const { src, loading, decoding, ...box } = image;
    return (
      <MovingPicture
        key={src}
        {...box}
        {...apart}
        alt={alt}
        style={style}
        keepsSnapshot={keepsSmallCopy}
        placeholder={isSmall(apart) ? src : undefined}
        onFail={() => setPlainSrc(src)}
      />
    );
  }

  const measure = async ({ currentTarget: picture }: SyntheticEvent<HTMLImageElement>) => {
    const { src } = image;
    const size = { width: picture.naturalWidth, height: picture.naturalHeight };
    // Even if it moves, the page can bear it in an `img` while its file is inspected.
    if (isSmall(size)) setMeasured((known) => (known?.src === src ? known : { src, fits: true }));
    const verdict = await judge(src, size, maxPixels, keepsSmallCopy);
    // Gone by now, or showing another one.
    if (!picture.isConnected || picture.getAttribute('src') !== src) return;
    setMeasured({ src, ...verdict });
    if (verdict.fits) onLoad?.(picture);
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

const isSmall = ({ width, height }: Size) => width * height <= SMALL_PIXELS;

async function judge(src: string, size: Size, maxPixels: number, keepsSmallCopy: boolean): Promise<Verdict> {
  const known = keepsSmallCopy && faces.get(src);
  if (known) return known;
  const verdict = await inspect(src, size, maxPixels, keepsSmallCopy);
  if (keepsSmallCopy) faces.set(src, verdict);
  return verdict;
}

async function inspect(src: string, size: Size, maxPixels: number, keepsSmallCopy: boolean): Promise<Verdict> {
  const pixels = size.width * size.height;
  const mayBeFelt = pixels > (keepsSmallCopy ? SMALL_MOVING_PIXELS : SMALL_PIXELS);
  const file = mayBeFelt && pixels <= maxPixels ? await openFile(src) : null;
  const isMoving = file !== null && (await isAnimatedPicture(file));
  if (pixels > (isMoving ? MAX_MOVING_PIXELS : maxPixels)) return { fits: false };

  const isHeavy = isMoving || pixels > (keepsSmallCopy ? SMALL_PIXELS : PHOTO_PIXELS);
  const isDrawable = file && isHeavy ? await hasPlayableFrames(file) : false;
  // An `img` tries a damaged picture again each time it is painted.
  if (isDrawable === null && keepsSmallCopy) return { fits: false };
  return { fits: true, apart: file && isDrawable ? { file, ...size } : undefined };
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
