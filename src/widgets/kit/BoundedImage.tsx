import { type ImgHTMLAttributes, type ReactNode, type SyntheticEvent, useState } from 'react';

/** A photo of 50 megapixels just fits. */
const MAX_PIXELS = 8192 * 6400;

interface BoundedImageProps extends ImgHTMLAttributes<HTMLImageElement> {
  src: string;
  alt: string;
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

  const measure = (event: SyntheticEvent<HTMLImageElement>) => {
    const { naturalWidth, naturalHeight } = event.currentTarget;
    const isTooLarge = naturalWidth * naturalHeight > maxPixels;
    setMeasured({ src: image.src, fits: !isTooLarge });
    if (isTooLarge) onTooLarge?.();
    else onLoad?.(event);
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
