/*
 * Draws the decoration that `kind` chooses for a banner. Without a kind there is nothing, `grid`
 * is an empty span that leaves its look to the stylesheet, and `stars` is a drawing of fixed
 * points. The rest share one stretched svg, where `mountains` has its own shapes and any other
 * kind gets the waves.
 */
import { useId } from 'react';
import { classes } from '../../widgets/kit/classes';
import type { BannerOverlayKind } from '../presets/banners';
import css from './BannerSvgOverlay.module.css';

/**
 * Positions are in the 320 by 180 units of the view box. `cx` is also the React key, so no two
 * stars may share it.
 */
const STARS = [
  { cx: 38, cy: 34, r: 1.3, fill: '#fff' },
  { cx: 92, cy: 72, r: 1, fill: '#bae6fd' },
  { cx: 176, cy: 22, r: 1.1, fill: '#fbcfe8' },
  { cx: 228, cy: 58, r: 1.6, fill: '#e9d5ff' },
  { cx: 272, cy: 28, r: 1.2, fill: '#fff' },
  { cx: 296, cy: 86, r: 1, fill: '#a5f3fc' },
];

interface BannerSvgOverlayProps {
  kind?: BannerOverlayKind;
  /** Only on the card: a list of samples stands still. */
  moves?: boolean;
}

/** The drawing on a banner preset. It covers its positioned parent. */
export function BannerSvgOverlay({ kind, moves }: BannerSvgOverlayProps) {
  // Gradient ids are shared by the whole page. Without a prefix, a second mountain banner could be
  // painted with the gradients of the first. The hook stands before the early return because hooks
  // must run on every render.
  const id = useId();
  if (!kind) return null;
  const className = classes(css.overlay, css[kind], moves && css.moves);

  if (kind === 'grid') return <span className={className} />;
  // This svg keeps its proportions, so the stars stay round in a banner of another shape.
  if (kind === 'stars')
    return (
      <svg className={className} viewBox="0 0 320 180" aria-hidden="true">
        {STARS.map((star) => (
          <circle key={star.cx} {...star} />
        ))}
        <path d="M140 44q1 7 8 8q-7 1-8 8q-1-7-8-8q7-1 8-8z" fill="#fff" />
      </svg>
    );

  // `none` stretches the drawing to its box. The shapes run from x 0 to 640 and close at y 360
  // (the back ridge ends at 227, and 227 + 133 = 360), so they reach both sides and the bottom at
  // any size.
  return (
    <svg className={className} viewBox="0 0 640 360" preserveAspectRatio="none" aria-hidden="true">
      {kind === 'mountains' ? (
        <>
          <linearGradient id={`${id}back`} x2="0" y2="1">
            <stop stopColor="#f472b6" stopOpacity={0.22} />
            <stop offset={1} stopColor="#0f172a" stopOpacity={0.55} />
          </linearGradient>
          <linearGradient id={`${id}front`} x2="0" y2="1">
            <stop stopColor="#38bdf8" stopOpacity={0.18} />
            <stop offset={1} stopColor="#050c1a" stopOpacity={0.88} />
          </linearGradient>
          <path
            d="M0 241l74-43 52 32 66-14 62-50 70 56 79-38 57-44 84 66 40-14 56 35v133H0z"
            fill={`url(#${id}back)`}
          />
          <path d="M0 274l98-36 76 40 88-22 72-30 86 46 92-52 62 34 66 12v94H0z" fill={`url(#${id}front)`} />
        </>
      ) : (
        <>
          <path d="M0 191q160-64 320 0t320 0v169H0z" fill="#38bdf8" fillOpacity={0.16} />
          <path d="M0 245q160 56 320 0t320 0v115H0z" fill="#a855f7" fillOpacity={0.16} />
        </>
      )}
    </svg>
  );
}
