/*
 * Draws the sign as an SVG at 65% of the tile's width, 52 px for the default 80. The drawing is
 * hidden from screen readers, so the text beside it carries the name.
 */
import { classes } from './classes';
import css from './Logo.module.css';

/** The tile with the name. */
export function Logo({ size = 80, className }: { size?: 64 | 80; className?: string }) {
  return (
    <span className={classes(css.logo, className)} style={{ width: size, height: size }}>
      <span className="qel-unseen">QEL</span>
      <svg viewBox="0 0 52 22" width={size * 0.65} aria-hidden="true">
        <circle cx="11" cy="11" r="8.5" />
        <path d="M13.5 13.5 19 19M27 2.5h8M27 11h6.5M27 19.5h8M42 2.5v17h7.5" />
      </svg>
    </span>
  );
}
