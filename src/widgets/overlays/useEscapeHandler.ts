import { useEffect, useEffectEvent } from 'react';
import { registerEscapeHandler } from './escapeHandlers';

/** While `active`, Escape closes this overlay, unless a newer one is open. */
export function useEscapeHandler(active: boolean, close: () => unknown): void {
  const onEscape = useEffectEvent(close);
  useEffect(() => (active ? registerEscapeHandler(() => onEscape()) : undefined), [active]);
}
