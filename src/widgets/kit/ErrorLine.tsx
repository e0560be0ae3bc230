/*
 * Puts a message into an alert region, with a small button beside it if there is something to
 * retry. It keeps no state: the caller decides when the line appears and goes.
 */
import { RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from './Button';
import { classes } from './classes';
import css from './ErrorLine.module.css';

interface ErrorLineProps {
  children: ReactNode;
  /**
   * Left out, no button is drawn.
   */
  onRetry?: () => void;
  className?: string;
}

/** What went wrong, where it went wrong, read aloud at once. */
export function ErrorLine({ children, onRetry, className }: ErrorLineProps) {
  return (
    <div role="alert" className={classes(css.line, className)}>
      <span>{children}</span>
      {onRetry && (
        <Button size="small" icon={RefreshCw} onClick={onRetry}>
          Повторить
        </Button>
      )}
    </div>
  );
}
