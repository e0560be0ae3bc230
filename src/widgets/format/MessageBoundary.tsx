import type { ReactNode } from 'react';
import { ErrorBoundary } from '../kit/ErrorBoundary';
import css from './MessageBoundary.module.css';

interface MessageBoundaryProps {
  message: object;
  children: ReactNode;
}

/** Around every single message: one that cannot be drawn never takes the whole chat with it. */
export function MessageBoundary({ message, children }: MessageBoundaryProps) {
  return (
    <ErrorBoundary subject={message} fallback={() => <p className={css.broken}>Не удалось показать сообщение</p>}>
      {children}
    </ErrorBoundary>
  );
}
