import { ChevronRight, type LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import css from './SettingRow.module.css';

interface SettingRowProps extends Omit<ComponentProps<'button'>, 'children' | 'className' | 'title' | 'type'> {
  icon: LucideIcon;
  /** The icon turns while something runs. */
  spins?: boolean;
  /** Lies on the icon. */
  mark?: ReactNode;
  title: string;
  hint: string;
  /** A short label at the end of the row, in place of the arrow. */
  chip?: string;
  /** The chip asks for attention. */
  highlighted?: boolean;
  danger?: boolean;
}

export function SettingRow({
  icon,
  spins,
  mark,
  title,
  hint,
  chip,
  highlighted,
  danger,
  ...attributes
}: SettingRowProps) {
  return (
    <button {...attributes} type="button" className={classes(css.row, danger && css.danger)}>
      <span className={css.icon} aria-hidden="true">
        <Icon of={icon} size={20} className={spins ? css.spinning : undefined} />
        {mark}
      </span>
      <span className={css.words}>
        <b>{title}</b>
        <small>{hint}</small>
      </span>
      {chip && <span className={classes(css.chip, highlighted && css.highlighted)}>{chip}</span>}
      {!chip && !danger && <Icon of={ChevronRight} size={20} className={css.arrow} />}
    </button>
  );
}
