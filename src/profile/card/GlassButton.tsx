import type { LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import css from './GlassButton.module.css';

interface GlassButtonProps extends Omit<ComponentProps<'button'>, 'onClick'> {
  icon: LucideIcon;
  /** Gets no event, so a callback with an optional argument can be passed as it is. */
  onClick: () => void;
}

/** A control that lies on a picture. Without children it is round, and its `title` is read aloud. */
export function GlassButton({ icon, onClick, className, children, ...attributes }: GlassButtonProps) {
  return (
    <button
      type="button"
      aria-label={children ? undefined : attributes.title}
      {...attributes}
      className={classes(css.glass, !children && css.round, className)}
      onClick={() => onClick()}
    >
      <Icon of={icon} size={16} />
      {children}
    </button>
  );
}
