/*
 * Draws a bar whose width and announced value come from the same number, so the eye and a screen
 * reader get the same progress.
 */
import { clamp } from '../../core/tools/clamp';
import css from './ProgressBar.module.css';

interface ProgressBarProps {
  percent: number;
  label: string;
}

export function ProgressBar({ percent, label }: ProgressBarProps) {
  // 63.6 becomes 64, and 130 becomes 100.
  const value = Math.round(clamp(percent, 0, 100));
  return (
    <div
      className={css.track}
      role="progressbar"
      aria-label={label}
      aria-valuenow={value}
      aria-valuemin={0}
      aria-valuemax={100}
    >
      <div className={css.done} style={{ width: `${value}%` }} />
    </div>
  );
}
