import type { LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import css from './Button.module.css';
import { classes } from './classes';
import { Icon } from './Icon';
import { Spinner } from './Spinner';

export interface ButtonProps extends ComponentProps<'button'> {
  /** call: into a conversation by voice; invite: the same, quieter, where there are many. */
  look?: 'raised' | 'primary' | 'danger' | 'plain' | 'call' | 'invite';
  size?: 'small' | 'regular' | 'large';
  icon?: LucideIcon;
  /** Shows that it works and takes no second press. */
  busy?: boolean;
}

export function Button({
  look = 'raised',
  size = 'regular',
  icon,
  busy,
  className,
  disabled,
  children,
  ...attributes
}: ButtonProps) {
  return (
    <button
      type="button"
      {...attributes}
      disabled={disabled || busy}
      className={classes(css.button, css[look], css[size], className)}
    >
      {busy ? <Spinner size={16} tone="text" /> : icon && <Icon of={icon} size={size === 'small' ? 16 : 20} />}
      {children}
    </button>
  );
}
