import { useBackHandler } from './useBackHandler';
import { useEscapeHandler } from './useEscapeHandler';

/** While `active`, Escape and the back button close this first, unless something newer is open. */
export function useDismissal(active: boolean, close: (by: 'escape' | 'back') => unknown): void {
  useEscapeHandler(active, () => close('escape'));
  useBackHandler(active, () => void close('back'));
}
