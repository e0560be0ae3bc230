import { classes } from '../../../widgets/kit/classes';
import type { UpdateMode } from '../versions';
import css from './UpdateBadge.module.css';

const LABELS = { none: 'Актуально', ota: 'Без переустановки', native: 'Доступно' } satisfies Record<UpdateMode, string>;

/** Whether there is an update, and of which kind. Other attributes go to the badge. */
export function UpdateBadge({ mode, ...attributes }: { mode: UpdateMode }) {
  return (
    <span {...attributes} className={classes(css.badge, mode !== 'none' && css.available)}>
      {LABELS[mode]}
    </span>
  );
}
