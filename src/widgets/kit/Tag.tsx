import type { ReactNode } from 'react';
import css from './Tag.module.css';

/** A small label beside a name: BOT, DEV, E2EE. */
export function Tag({ children }: { children: ReactNode }) {
  return <span className={css.tag}>{children}</span>;
}
