import { classes } from './classes';
import css from './Skeleton.module.css';

interface SkeletonProps {
  width?: number | string;
  height?: number | string;
  round?: boolean;
}

/** A placeholder that keeps the exact place of what is coming. Say "busy" on the list around it. */
export function Skeleton({ width = '100%', height = 12, round }: SkeletonProps) {
  return <span className={classes(css.skeleton, round && css.round)} style={{ width, height }} aria-hidden="true" />;
}
