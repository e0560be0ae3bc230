/*
 * Paints the picture with its edits onto a canvas and passes on what gestures change. The edits
 * come in as a snapshot and leave through onChange, so the component holds none of them itself;
 * its refs keep only the canvas and the current painter. The view from the gesture hook moves and
 * scales the picture by CSS alone. On the crop tab a box lies over the canvas and reports through
 * the same two callbacks.
 */
import { type CSSProperties, useLayoutEffect, useRef } from 'react';
import { classes } from '../kit/classes';
import { CropBox } from './CropBox';
import { PREVIEW_SIDE, turnedSize } from './measures';
import css from './PhotoStage.module.css';
import { createPhotoPainter, type Picture } from './renderPhoto';
import type { PhotoEditSnapshot } from './snapshot';
import { type Brush, type EditorTab, usePhotoGestures } from './usePhotoGestures';

interface PhotoStageProps {
  picture: Picture;
  snapshot: PhotoEditSnapshot;
  tab: EditorTab;
  brush: Brush;
  /**
   * Takes a whole snapshot, not a difference: the crop box therefore spreads the current one and
   * replaces only its crop.
   */
  onChange: (live: PhotoEditSnapshot | null) => void;
  onRelease: () => void;
}

/** The photo as it will be sent, and what a finger does to it. */
export function PhotoStage({ picture, snapshot, tab, brush, onChange, onRelease }: PhotoStageProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const paint = useRef<((snapshot: PhotoEditSnapshot) => void) | null>(null);
  const { view, handlers } = usePhotoGestures({ canvas, snapshot, tab, brush, onChange, onRelease });

  // Must stand before the painting effect: effects of one component run in order, so a new picture
  // has its painter by the time it is painted.
  useLayoutEffect(() => {
    if (canvas.current) paint.current = createPhotoPainter(picture, canvas.current, PREVIEW_SIDE);
  }, [picture]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another picture has another painter
  useLayoutEffect(() => {
    paint.current?.(snapshot);
  }, [picture, snapshot]);

  const { width, height } = turnedSize(picture, snapshot.rotation);
  const place = {
    '--ratio': width / height,
    transform: `translate(${view.x}px, ${view.y}px) scale(${view.scale})`,
  } as CSSProperties;

  return (
    <div className={classes(css.stage, css[tab])} {...handlers}>
      <div className={css.picture} style={place}>
        <canvas ref={canvas} className="qel-picture-ground" role="img" aria-label="Фото" />
        {tab === 'crop' && (
          <CropBox crop={snapshot.crop} onChange={(crop) => onChange({ ...snapshot, crop })} onRelease={onRelease} />
        )}
      </div>
    </div>
  );
}
