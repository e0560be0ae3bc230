import type { ComponentProps } from 'react';
import { classes } from '../kit/classes';
import { useLayoutLockAfterInput } from '../overlays/useLayoutLock';
import css from './Panel.module.css';

/** The surface of whatever opens above a screen. It stands on an `Overlay`. */
export function Panel({ className, ...attributes }: ComponentProps<'div'>) {
  const holdLayout = useLayoutLockAfterInput();
  return (
    <div
      {...attributes}
      role="dialog"
      aria-modal="true"
      tabIndex={-1}
      className={classes(css.panel, className)}
      onChange={holdLayout}
    />
  );
}
