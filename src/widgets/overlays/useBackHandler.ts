import { useEffectEvent, useLayoutEffect } from 'react';
import { registerBackHandler } from './backHandlers';

/** While `active`, a back press comes here first. Only an answer of exactly false passes it on to the overlay below. */
export function useBackHandler(active: boolean, handler: () => unknown): void {
  const onBack = useEffectEvent(handler);
  // Together with the page: a press just after this has closed belongs to what lies below.
  useLayoutEffect(() => (active ? registerBackHandler(() => onBack() !== false) : undefined), [active]);
}
