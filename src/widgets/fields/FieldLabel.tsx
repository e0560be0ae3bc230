import type { ReactNode } from 'react';
import css from './FieldLabel.module.css';

interface FieldLabelProps {
  /** The id of the field below. */
  htmlFor: string;
  children: ReactNode;
  hint?: string;
  /** A small action at the other end of the line. */
  action?: ReactNode;
}

export function FieldLabel({ htmlFor, children, hint, action }: FieldLabelProps) {
  return (
    <div className={css.line}>
      <label htmlFor={htmlFor}>
        {children}
        {hint && <small> {hint}</small>}
      </label>
      {action}
    </div>
  );
}
