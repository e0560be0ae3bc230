import type { Offset } from './zoom';

/** How far the picture follows a finger that swipes to another one. */
export function swipeOffset({ x, y }: Offset): number {
  return Math.abs(x) > 8 && Math.abs(x) > Math.abs(y) ? x * 0.45 : 0;
}

/** Where a finished swipe leads: to the next picture (1), to the one before (-1), or nowhere. */
export function swipeStep({ x, y }: Offset): -1 | 0 | 1 {
  if (Math.abs(x) <= 48 || Math.abs(x) <= 1.2 * Math.abs(y)) return 0;
  return x < 0 ? 1 : -1;
}
