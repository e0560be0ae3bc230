import type { LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classes } from './classes';
import { Icon } from './Icon';
import css from './IconButton.module.css';

interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: LucideIcon;
  /** Read aloud, and shown as the tooltip unless `title` says something else. */
  label: string;
  /** bare: no box until it is needed; raised: a key with a surface of its own; main: the one main action. */
  look?: 'bare' | 'raised' | 'main';
  size?: 'regular' | 'small';
  danger?: boolean;
  /** For toggles. */
  pressed?: boolean;
  solid?: boolean;
}

/** A round button that is only an icon. Small ones still take a finger of 44 px. */
export function IconButton({
  icon,
  label,
  look = 'bare',
  size = 'regular',
  danger,
  pressed,
  solid,
  className,
  ...attributes
}: IconButtonProps) {
  return (
    <button
      type="button"
      title={label}
      {...attributes}
      className={classes(css.button, css[look], css[size], danger && css.danger, className)}
      aria-label={label}
      aria-pressed={pressed}
    >
      <Icon of={icon} size={size === 'small' ? 16 : 20} solid={solid} />
    </button>
  );
}
