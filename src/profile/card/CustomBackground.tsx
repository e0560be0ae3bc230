import { useState } from 'react';
import { BoundedImage, PHOTO_PIXELS } from '../../widgets/kit/BoundedImage';
import { getCustomBgBlurPreset, getCustomBgDimPreset, getCustomBgFitPreset } from '../style/lookups';
import type { ProfileStyle } from '../style/profileStyle';
import css from './CustomBackground.module.css';
import { usePictureUrl } from './usePictureUrl';

/** The user's own picture behind the whole card, and the layer that dims it. */
export function CustomBackground({ url, style }: { url: string | undefined; style: ProfileStyle }) {
  const src = usePictureUrl()(url);
  const [measuredSrc, setMeasuredSrc] = useState('');
  if (!src) return null;

  const fit = getCustomBgFitPreset(style.customBgFit);
  const dim = getCustomBgDimPreset(style.customBgDim);
  const { blurPx } = getCustomBgBlurPreset(style.customBgBlur);
  // Enlarged, so that the blurred edges fall outside the card.
  const look = { ...fit.style, ...(blurPx > 0 && { filter: `blur(${blurPx}px)`, transform: 'scale(1.06)' }) };

  return (
    <>
      {fit.id === 'repeat' ? (
        <div
          className={css.layer}
          style={{ ...look, backgroundImage: measuredSrc === src ? `url(${JSON.stringify(src)})` : undefined }}
          data-qel-custom-bg="true"
        >
          {/* A CSS background can't tell its size. */}
          <BoundedImage src={src} alt="" hidden maxPixels={PHOTO_PIXELS} onLoad={() => setMeasuredSrc(src)} />
        </div>
      ) : (
        <BoundedImage src={src} alt="" className={css.layer} style={look} data-qel-custom-bg="true" />
      )}
      <div className={css.layer} style={dim.style} data-qel-custom-bg-dim={dim.id} />
    </>
  );
}
