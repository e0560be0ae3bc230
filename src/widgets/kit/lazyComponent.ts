import { type ComponentType, useEffect, useEffectEvent, useState } from 'react';
import { showNotice } from '../notices/notices';

/**
 * A component whose code is loaded apart from the chat. Unlike with React's `lazy`, a failed load can be retried, and
 * what is here already shows at once: after a fallback, however short, React shows nothing for 300 ms.
 */
export interface LazyComponent<Props> {
  component: ComponentType<Props> | null;
  load(): Promise<void>;
}

export function lazyComponent<Props>(importComponent: () => Promise<ComponentType<Props>>): LazyComponent<Props> {
  const lazy: LazyComponent<Props> = {
    component: null,
    load: async () => {
      lazy.component ??= await importComponent();
    },
  };
  return lazy;
}

/** The component while it is open and loaded, else null. A failed load shows a notice and calls `onClose`. */
export function useLazyComponent<Props>(
  lazy: LazyComponent<Props>,
  isOpen: boolean,
  onClose: () => void,
): ComponentType<Props> | null {
  return useLoaded(lazy, isOpen, () => {
    showNotice('Нет подключения к серверу', 'error');
    onClose();
  });
}

/** The component while it is wanted and loaded, else null. */
export function useLoaded<Props>(
  lazy: LazyComponent<Props>,
  isWanted: boolean,
  onFailure: () => void,
): ComponentType<Props> | null {
  const [, rerender] = useState(0);
  const handleFailure = useEffectEvent(onFailure);
  // As it was drawn: what has arrived since then has to be drawn, too.
  const isMissing = isWanted && !lazy.component;

  useEffect(() => {
    if (!isMissing) return undefined;
    let isCurrent = true;
    lazy.load().then(
      () => isCurrent && rerender((count) => count + 1),
      () => isCurrent && handleFailure(),
    );
    return () => {
      isCurrent = false;
    };
  }, [lazy, isMissing]);

  return isWanted ? lazy.component : null;
}
