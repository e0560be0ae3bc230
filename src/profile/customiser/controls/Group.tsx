import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { classes } from '../../../widgets/kit/classes';
import { Icon } from '../../../widgets/kit/Icon';
import css from './Group.module.css';

interface GroupProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: ReactNode;
  icon?: LucideIcon;
  /** A counter or a small action at the other end of the title's line. */
  end?: ReactNode;
  /** Begins a larger part of a tab. */
  main?: boolean;
}

/** A quiet title, then the controls. No box around them. */
export function Group({ title, icon, end, main, className, children, ...attributes }: GroupProps) {
  return (
    <section {...attributes} className={classes(css.group, main && css.main, className)}>
      <div className={css.head}>
        <h3>
          {icon && <Icon of={icon} size={main ? 20 : 16} />}
          <span>{title}</span>
        </h3>
        {end && <span className={css.end}>{end}</span>}
      </div>
      {children}
    </section>
  );
}

export function Note({ className, ...attributes }: ComponentProps<'p'>) {
  return <p {...attributes} className={classes(css.note, className)} />;
}

export function TextButton({ className, ...attributes }: ComponentProps<'button'>) {
  return <button type="button" {...attributes} className={classes(css.textButton, className)} />;
}
