import { type ComponentType, type ReactNode, useState } from 'react';
import { ErrorBoundary } from './ErrorBoundary';
import { type LazyComponent, useLoaded } from './lazyComponent';
import { NotLoaded } from './NotLoaded';
import css from './OnDemand.module.css';
import { Spinner } from './Spinner';

interface OnDemandProps<Props> {
  screen: LazyComponent<Props>;
  children: (Screen: ComponentType<Props>) => ReactNode;
}

/** Holds the place of a screen whose code is fetched on first use. */
export function OnDemand<Props>({ screen, children }: OnDemandProps<Props>) {
  const [failures, setFailures] = useState(0);
  const [isWanted, setWanted] = useState(true);
  const Screen = useLoaded(screen, isWanted, () => {
    setFailures(failures + 1);
    setWanted(false);
  });

  // A reload would end a call. It helps where the server has been updated and lacks the files of this page.
  if (!isWanted) return <NotLoaded onRetry={failures === 1 ? () => setWanted(true) : undefined} />;
  if (Screen) return <ErrorBoundary fallback={() => <NotLoaded />}>{children(Screen)}</ErrorBoundary>;
  return (
    <div className={css.waiting}>
      <Spinner size={32} label="Загрузка" />
    </div>
  );
}
