import type { CSSProperties } from 'react';
import css from './Burst.module.css';

/** Where the sparks fly from the middle of the pill, in px, and how far they turn, in degrees. */
const BURST_PARTICLES = [
  { dx: -22, dy: -24, rot: -35, color: '#38bdf8' },
  { dx: 0, dy: -30, rot: 10, color: '#fb7185' },
  { dx: 22, dy: -24, rot: 35, color: '#fbbf24' },
  { dx: -28, dy: -4, rot: -55, color: '#a78bfa' },
  { dx: 28, dy: -4, rot: 55, color: '#34d399' },
  { dx: -16, dy: 18, rot: -20, color: '#f472b6' },
  { dx: 16, dy: 18, rot: 25, color: '#60a5fa' },
];

interface BurstProps {
  emoji: string;
  onEnd: () => void;
}

/** Somebody joined a reaction: the emoji rises and sparks fly, for 700 ms. */
export function Burst({ emoji, onEnd }: BurstProps) {
  return (
    <span className={css.burst} aria-hidden="true">
      {BURST_PARTICLES.map(({ dx, dy, rot, color }) => (
        <i
          key={color}
          className={css.particle}
          style={{ '--to': `${dx}px ${dy}px`, '--turn': `${rot}deg`, background: color } as CSSProperties}
        />
      ))}
      <span className={css.emoji} onAnimationEnd={onEnd}>
        {emoji}
      </span>
    </span>
  );
}
