import { type ReactNode, Suspense } from 'react';
import { ErrorBoundary } from './ErrorBoundary';
import { NotLoaded } from './NotLoaded';
import css from './OnDemand.module.css';
import { Spinner } from './Spinner';

/** Holds the place of a screen whose code is fetched on first use. */
export function OnDemand({ children }: { children: ReactNode }) {
  const waiting = (
    <div className={css.waiting}>
      <Spinner size={32} label="Загрузка" />
    </div>
  );
  return (
    <ErrorBoundary fallback={() => <NotLoaded />}>
      <Suspense fallback={waiting}>{children}</Suspense>
    </ErrorBoundary>
  );
}
