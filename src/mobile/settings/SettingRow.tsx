import { ChevronRight, type LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import css from './SettingRow.module.css';

interface SettingRowProps extends Omit<ComponentProps<'button'>, 'children' | 'className' | 'title' | 'type'> {
  icon: LucideIcon;
  title: string;
  hint: string;
  /** A short label at the end of the row, in place of the arrow. */
  chip?: string;
  danger?: boolean;
}

export function SettingRow({ icon, title, hint, chip, danger, ...attributes }: SettingRowProps) {
  return (
    <button {...attributes} type="button" className={classes(css.row, danger && css.danger)}>
      <span className={css.icon}>
        <Icon of={icon} size={20} />
      </span>
      <span className={css.words}>
        <b>{title}</b>
        <small>{hint}</small>
      </span>
      {chip && <span className={css.chip}>{chip}</span>}
      {!chip && !danger && <Icon of={ChevronRight} size={20} className={css.arrow} />}
    </button>
  );
}
