import { type ComponentType, useEffect, useEffectEvent, useState } from 'react';
import { showNotice } from '../notices/notices';

/** A component whose code is loaded apart from the chat. Unlike with React's `lazy`, a failed load can be retried. */
interface LazyComponent<Props> {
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
  const [, rerender] = useState(0);
  const onFailure = useEffectEvent(() => {
    showNotice('Нет подключения к серверу', 'error');
    onClose();
  });

  useEffect(() => {
    if (!isOpen || lazy.component) return undefined;
    let isCurrent = true;
    lazy.load().then(
      () => isCurrent && rerender((count) => count + 1),
      () => isCurrent && onFailure(),
    );
    return () => {
      isCurrent = false;
    };
  }, [lazy, isOpen]);

  return isOpen ? lazy.component : null;
}
