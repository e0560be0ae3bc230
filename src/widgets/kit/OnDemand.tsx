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
  const [hasFailed, setFailed] = useState(false);
  const Screen = useLoaded(screen, !hasFailed, () => setFailed(true));

  if (hasFailed) return <NotLoaded />;
  if (Screen) return <ErrorBoundary fallback={() => <NotLoaded />}>{children(Screen)}</ErrorBoundary>;
  return (
    <div className={css.waiting}>
      <Spinner size={32} label="Загрузка" />
    </div>
  );
}
