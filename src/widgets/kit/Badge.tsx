import type { ReactNode } from 'react';
import css from './Badge.module.css';
import { classes } from './classes';

/** The state of a service, in a few words. */
export function Badge({ tone, children }: { tone?: 'ready' | 'missing'; children: ReactNode }) {
  return <span className={classes(css.badge, tone && css[tone])}>{children}</span>;
}
