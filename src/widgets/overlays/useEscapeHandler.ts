import { useEffectEvent, useLayoutEffect } from 'react';
import { registerEscapeHandler } from './escapeHandlers';

/** While `active`, Escape closes this overlay, unless a newer one is open. */
export function useEscapeHandler(active: boolean, close: () => unknown): void {
  const onEscape = useEffectEvent(close);
  // Together with the page: a press just after this has closed belongs to what lies below.
  useLayoutEffect(() => (active ? registerEscapeHandler(() => onEscape()) : undefined), [active]);
}
