/*
 * Draws the lobby's decorative cinema scene: a picture on the screen, three silhouettes before it
 * and two rows of seats, coloured by theme variables. It is hidden from screen readers.
 */
import lighthouse from './lighthouse.svg';

/**
 * Left edges of the seats. They stand 56 apart and are 50 wide, which leaves gaps of 6; the first
 * and last run past the 320 wide view.
 */
const FRONT_SEATS = [-33, 23, 79, 135, 191, 247, 303];
/**
 * These are 73 apart and 67 wide, again with gaps of 6. Drawn last, they cover the lower part of
 * the other row.
 */
const BACK_SEATS = [-20, 53, 126, 199, 272];

/** Three people at the cinema, in the theme's colours. */
export function HallPicture({ className }: { className?: string }) {
  return (
    <svg
      className={className}
      style={{
        background: 'radial-gradient(at 50% 40%, var(--qel-accent-glow) 20%, transparent 75%) var(--qel-surface-base)',
      }}
      viewBox="0 18 320 222"
      preserveAspectRatio="xMidYMin slice"
      aria-hidden="true"
    >
      <image href={lighthouse} x="48" y="34" width="224" height="126" />
      <g fill="var(--qel-surface-deep)">
        <circle cx="104" cy="164" r="15" />
        <circle cx="100" cy="146" r="6.5" />
        <circle cx="160" cy="160" r="16" />
        <circle cx="213" cy="165" r="15" />
        <path d="M80 200c0-28 48-28 48 0zM134 200c0-33 52-33 52 0zM190 200c0-27 48-27 48 0zM199 160l1-16 11 7zM227 161l1-16-12 6z" />
      </g>
      {FRONT_SEATS.map((x) => (
        <rect key={x} x={x} y="188" width="50" height="60" rx="13" fill="var(--qel-surface-elevated)" />
      ))}
      {BACK_SEATS.map((x) => (
        <rect key={x} x={x} y="214" width="67" height="60" rx="17" fill="var(--qel-bg-body)" />
      ))}
    </svg>
  );
}
