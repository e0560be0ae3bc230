import type { CSSProperties } from 'react';
import { clamp } from '../../core/tools/clamp';
import css from './LevelMeter.module.css';

/** A level from 0 to 100 as bars of light; null while nothing is measured. */
export function LevelMeter({ level }: { level: number | null }) {
  const lit = level === null ? 0 : clamp(level, 4, 100);
  return <div className={css.meter} style={{ '--level': `${lit}%` } as CSSProperties} />;
}
