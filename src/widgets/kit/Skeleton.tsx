import css from './Bone.module.css';
import { classes } from './classes';

interface BoneProps {
  width?: number | string;
  height?: number | string;
  round?: boolean;
}

/** A placeholder that keeps the exact place of what is coming. Say "busy" on the list around it. */
export function Bone({ width = '100%', height = 12, round }: BoneProps) {
  return <span className={classes(css.bone, round && css.round)} style={{ width, height }} aria-hidden="true" />;
}
