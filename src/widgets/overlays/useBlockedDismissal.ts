import { useEffect } from 'react';
import { blockBackButton } from './backHandlers';
import { blockEscape } from './escapeHandlers';

/** For the topmost dialog: Escape and the back button do nothing, not even to an overlay that opens later beneath it. */
export function useBlockedDismissal(): void {
  useEffect(blockEscape, []);
  useEffect(blockBackButton, []);
}
