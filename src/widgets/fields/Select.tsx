import { ChevronDown, type LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/Icon';
import css from './Select.module.css';
import textField from './TextField.module.css';

/** The platform's list of options in the pill of a `TextField`. Name it with `aria-label`, or a `FieldLabel` and `id`. */
export function Select({ icon, className, ...attributes }: ComponentProps<'select'> & { icon?: LucideIcon }) {
  return (
    <div className={classes(textField.field, css.select, className)}>
      {icon && <Icon of={icon} size={20} />}
      <select {...attributes} />
      <Icon of={ChevronDown} size={20} />
    </div>
  );
}
