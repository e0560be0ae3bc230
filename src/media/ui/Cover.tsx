import { Music } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import css from './Cover.module.css';

interface CoverProps {
  title: ReactNode;
  subtitle: ReactNode;
  compact?: boolean;
  className?: string;
  /** The visualiser. */
  children?: ReactNode;
}

/** Music has no picture, so it gets a record in the theme's colours. */
export function Cover({ title, subtitle, compact, className, children }: CoverProps) {
  return (
    <section className={classes(css.cover, compact && css.compact, className)}>
      <span className={css.disc}>
        <Icon of={Music} size={compact ? 20 : 36} />
      </span>
      <h2 dir="auto">{title}</h2>
      <p dir="auto">{subtitle}</p>
      <div className={css.sound}>{children}</div>
    </section>
  );
}

/** Nothing to show yet: a dark screen of a film's size. */
export function EmptyStage({ title, subtitle, compact, className }: Omit<CoverProps, 'children'>) {
  return (
    <section className={classes(css.empty, compact && css.compact, className)}>
      <Icon of={Music} size={compact ? 24 : 36} />
      <h2>{title}</h2>
      <p>{subtitle}</p>
    </section>
  );
}
