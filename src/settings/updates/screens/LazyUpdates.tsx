import { type ComponentType, useEffect, useState } from 'react';

const RETRY_MS = 30_000;

/**
 * Loads the updater and its prompt after the first screen, which must stay small. It can't wait for an update:
 * by then the server no longer has the files of this build.
 */
export function LazyUpdates() {
  const [Updates, setUpdates] = useState<ComponentType | null>(null);

  useEffect(() => {
    if (Updates) return undefined;
    const load = () =>
      import('./Updates').then(
        (loaded) => setUpdates(() => loaded.Updates),
        () => undefined, // Nobody is waiting for it, and the timer tries again.
      );
    void load();
    const timer = setInterval(load, RETRY_MS);
    return () => clearInterval(timer);
  }, [Updates]);

  return Updates && <Updates />;
}
