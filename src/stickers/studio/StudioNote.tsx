import type { ReactNode } from 'react';
import { Spinner } from '../../widgets/kit/Spinner';
import css from './StudioNote.module.css';

/** Stands in the place of a list that is empty or on its way. */
export function StudioNote({ busy, action, children }: { busy?: boolean; action?: ReactNode; children?: ReactNode }) {
  return (
    <div className={css.note}>
      {busy && <Spinner />}
      {children && <p>{children}</p>}
      {action}
    </div>
  );
}
