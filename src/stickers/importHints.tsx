import type { ReactNode } from 'react';
import { classes } from '../widgets/kit/classes';
import css from './importHints.module.css';

// What the studio's import tab and the developers' bot settings both show.

export const EXAMPLE_PACK_LINK = 't.me/addstickers/...';
export const EXAMPLE_BOT_TOKEN = '123456789:ABCdef...';

export function ImportBadge({ tone, children }: { tone?: 'ready' | 'missing'; children: ReactNode }) {
  return <span className={classes(css.badge, tone && css[tone])}>{children}</span>;
}
