/*
 * Draws a full circle and, over it, an arc for the part that is done.
 */
import { clamp } from '../../../core/tools/clamp';
import css from './ProgressRing.module.css';

interface ProgressRingProps {
  /** Side of the square that it fills. */
  size: number;
  radius: number;
  width: number;
  /** 0 to 1, from the top and clockwise. */
  part: number;
  warns?: boolean;
}

export function ProgressRing({ size, radius, width, part, warns }: ProgressRingProps) {
  const circle = { cx: size / 2, cy: size / 2, r: radius };
  // With a pathLength of 1 the dash is the part itself: 0.25 covers a quarter. The gap of 2 is
  // longer than the whole path, so no second dash appears.
  const done = clamp(part, 0, 1);
  return (
    <svg viewBox={`0 0 ${size} ${size}`} className={css.ring} strokeWidth={width} aria-hidden="true">
      <circle {...circle} />
      {done > 0 && <circle {...circle} pathLength={1} strokeDasharray={`${done} 2`} data-warns={warns || undefined} />}
    </svg>
  );
}
