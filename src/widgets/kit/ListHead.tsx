import type { ReactNode } from 'react';
import css from './ListHead.module.css';

/** The heading of a list, with its count. */
export function ListHead({ children }: { children: ReactNode }) {
  return <h2 className={css.head}>{children}</h2>;
}
