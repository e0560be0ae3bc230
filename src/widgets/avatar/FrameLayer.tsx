/*
 * Turns a frame's row into markup: a ring that holds the underlays and then the face, followed by
 * the ornaments as its siblings. The row's optional parts become inline styles, while cuts and
 * motions are picked as classes. The compact flag is passed down to every helper, which chooses
 * between the two values of a size by it.
 */
import type { CSSProperties, ReactNode } from 'react';
import css from './FrameLayer.module.css';
import { FrameOrnament } from './FrameOrnament';
import { type FrameDrawing, type Glow, sized, type Underlay } from './frameDrawing';
import { FRAME_ORNAMENTS } from './frameOrnaments';
import { FRAME_RINGS } from './frameRings';
import type { FrameId } from './frames';

interface FrameLayerProps {
  frameId: FrameId;
  compact: boolean;
  glow: boolean;
  /** The face. */
  children: ReactNode;
}

/** Draws any frame from its rows: a ring with its underlays, the face, and what lies around them. */
export function FrameLayer({ frameId, compact, glow, children }: FrameLayerProps) {
  const frame: FrameDrawing = FRAME_RINGS[frameId];
  // The theme's glow counts only without a frame: any other frame gets no class here, whatever the
  // flag says.
  const plain = frameId === 'none' ? css[glow ? 'glow' : 'thin'] : '';

  return (
    <>
      <span className={`${css.ring} ${css[frame.cut ?? 'round']} ${plain}`} style={ringStyle(frame, compact)}>
        {frame.underlays?.map((underlay) => (
          <UnderlayDisc key={underlay.fill ?? 'dashes'} underlay={underlay} compact={compact} />
        ))}
        <span className={`${css.face} ${frame.gap ? css.gap : ''}`}>{children}</span>
      </span>
      {FRAME_ORNAMENTS[frameId]?.map((ornament) => (
        <FrameOrnament key={ornament.shapes[0]?.d} ornament={ornament} compact={compact} />
      ))}
    </>
  );
}

/** The outer element moves and the inner one is painted: so a turn never paints the disc and its light again. */
function UnderlayDisc({ underlay, compact }: { underlay: Underlay; compact: boolean }) {
  const { fill, dashes, glow, motion, beyond = 0, inset = 0, opacity, color } = underlay;
  const light = glow && glowShadow(glow, compact);
  const disc: CSSProperties = {
    background: fill,
    border: dashes && `${sized(dashes[0], compact)}px dashed ${dashes[1]}`,
    opacity,
    ...(underlay.glowFollowsFill ? { filter: light && `drop-shadow(${light})` } : { boxShadow: light }),
  };
  // A share of 0.1 becomes an inset of -10%, so the disc reaches a tenth of the avatar further on
  // each side. An inset other than 0 wins over it, and React writes that number in px.
  return (
    <span
      className={`${css.underlay} ${motion ? css[motion] : ''}`}
      style={{ inset: inset || `${-100 * beyond}%`, color }}
    >
      <span className={css.disc} style={disc} />
    </span>
  );
}

function ringStyle({ border, spacing, fill, glow, innerRing }: FrameDrawing, compact: boolean): CSSProperties {
  // Parts that are absent are dropped before joining. With none left the empty string becomes
  // undefined, and no shadow is set at all.
  const shadows = [
    glow && glowShadow(glow, compact),
    innerRing && `inset 0 0 0 ${sized(innerRing[0], compact)}px ${innerRing[1]}`,
  ].filter(Boolean);
  return {
    border: border && `${sized(border[0], compact)}px solid ${border[1]}`,
    padding: spacing,
    background: fill,
    boxShadow: shadows.join(', ') || undefined,
  };
}

/**
 * Serves both box-shadow and drop-shadow. The latter takes no spread, so a fourth length here
 * would make the filter invalid.
 */
function glowShadow([radius, color]: Glow, compact: boolean): string {
  return `0 0 ${sized(radius, compact)}px ${color}`;
}
