/*
 * Draws the crop frame and makes it work with the arrow keys. The box and the four corners are
 * real buttons, so each can be focused and has a spoken name. A key press becomes a small drag for
 * `dragCrop`, the new crop goes out through `onChange`, and `onRelease` tells the parent that the
 * move is over.
 */
import type { CSSProperties, KeyboardEvent } from 'react';
import css from './CropBox.module.css';
import { CORNERS, cornerPoint, dragCrop, type Grip } from './crop';
import type { CropRect } from './snapshot';

const NAMES: Record<Grip, string> = {
  box: 'Область обрезки',
  topLeft: 'Левый верхний угол обрезки',
  topRight: 'Правый верхний угол обрезки',
  bottomLeft: 'Левый нижний угол обрезки',
  bottomRight: 'Правый нижний угол обрезки',
};

const STEP = 0.01;
const ARROWS: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-STEP, 0],
  ArrowRight: [STEP, 0],
  ArrowUp: [0, -STEP],
  ArrowDown: [0, STEP],
};

interface CropBoxProps {
  crop: CropRect;
  onChange: (crop: CropRect) => void;
  onRelease: () => void;
}

/** The kept part, for the eye and the arrow keys. Fingers and the mouse take hold of it through the stage below. */
export function CropBox({ crop, onChange, onRelease }: CropBoxProps) {
  // Other keys return before `preventDefault`, so Tab still leads from one grip to the next.
  const moveBy = (grip: Grip) => (event: KeyboardEvent) => {
    const arrow = ARROWS[event.key];
    if (!arrow) return;
    event.preventDefault();
    const [x, y] = arrow;
    // The box is moved from zero by one step, a corner from where it is now. With a corner at x
    // 0.2, ArrowRight drags from 0.2 to 0.21 and leaves y alone.
    const from = grip === 'box' ? { x: 0, y: 0 } : cornerPoint(crop, grip);
    onChange(dragCrop(crop, grip, from, { x: from.x + x, y: from.y + y }));
  };
  // A held key repeats `onKeyDown` and ends with one release. Blur releases too, because the key
  // may come up after the focus has gone elsewhere.
  const keys = (grip: Grip) => ({
    'aria-label': NAMES[grip],
    onKeyDown: moveBy(grip),
    onKeyUp: onRelease,
    onBlur: onRelease,
  });
  const place = { '--x': crop.x, '--y': crop.y, '--w': crop.w, '--h': crop.h } as CSSProperties;

  return (
    <div className={css.ground}>
      <div className={css.crop} style={place}>
        <button type="button" className={css.box} {...keys('box')} />
        {CORNERS.map((corner) => (
          <button key={corner} type="button" className={css[corner]} {...keys(corner)} />
        ))}
      </div>
    </div>
  );
}
