import { useEffect, useEffectEvent } from 'react';
import { registerBackHandler } from './backHandlers';

/** While `active`, a back press comes here first. Only an answer of exactly false passes it on to the overlay below. */
export function useBackHandler(active: boolean, handler: () => unknown): void {
  const onBack = useEffectEvent(handler);
  useEffect(() => (active ? registerBackHandler(() => onBack() !== false) : undefined), [active]);
}
