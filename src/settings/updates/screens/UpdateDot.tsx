import { classes } from '../../../widgets/kit/classes';
import css from './UpdateDot.module.css';
import { useHasAppUpdate } from './useUpdater';

/** Marks the way to an available update: after a label, or in the corner of the nearest positioned parent. */
export function UpdateDot({ corner }: { corner?: boolean }) {
  if (!useHasAppUpdate()) return null;
  return <span role="img" aria-label="доступно обновление" className={classes(css.dot, corner && css.corner)} />;
}
