import { type ComponentProps, type RefObject, useRef } from 'react';
import { classes } from '../kit/classes';
import { useLayoutLockAfterInput } from '../overlays/useLayoutLock';
import css from './Panel.module.css';
import { useHeldFocus } from './useHeldFocus';

interface PanelProps extends ComponentProps<'div'> {
  /** Takes the focus at once; otherwise a field with `autoFocus` does, or the panel itself. */
  first?: RefObject<HTMLElement | null>;
  /** Keeps the focus even when another panel opens later. */
  topmost?: boolean;
}

/** The surface of whatever opens above a screen. The focus stays in it until it is gone. */
export function Panel({ first, topmost, className, ...attributes }: PanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  useHeldFocus(panel, first, topmost);
  const holdLayout = useLayoutLockAfterInput();
  return (
    <div
      {...attributes}
      ref={panel}
      role="dialog"
      aria-modal="true"
      tabIndex={-1}
      className={classes(css.panel, className)}
      onChange={holdLayout}
    />
  );
}
