/*
 * Renders one labelled button with an icon for a sheet, and leaves what a press does to the
 * attributes it is given.
 */
import type { ComponentProps, ReactNode } from 'react';
import { classes } from '../kit/classes';
import css from './SheetItem.module.css';

interface SheetItemProps extends Omit<ComponentProps<'button'>, 'children' | 'className' | 'type'> {
  /** An `Icon` of 20 px. */
  icon: ReactNode;
  label: string;
  hint?: string;
  danger?: boolean;
}

/** One action in a sheet. */
export function SheetItem({ icon, label, hint, danger, ...attributes }: SheetItemProps) {
  // The type comes after the spread, so pressing an item inside a form doesn't submit it.
  return (
    <button {...attributes} type="button" className={classes(css.item, danger && css.danger)}>
      <span className={css.icon}>{icon}</span>
      <span>
        {label}
        {hint && <small>{hint}</small>}
      </span>
    </button>
  );
}
