import { clamp } from '../../core/tools/clamp';
/** One finger on one message: a move along the list scrolls it, a move across it answers the message. */
export interface Swipe {
  startX: number;
  startY: number;
  /** Undecided while the finger has hardly moved. */
  axis: 'x' | 'y' | null;
  /** Only the way in which the finger set out counts. */
  direction: 1 | -1;
  /** How far the message follows the finger, in px. */
  offset: number;
  /** Letting go now answers the message. */
  isReply: boolean;
}

const DECIDED_PX = 10;
const FARTHEST_PX = 72;
export const REPLY_PX = 48;
const NO_REPLY_PX = 42;

export function beginSwipe(startX: number, startY: number): Swipe {
  return { startX, startY, axis: null, direction: 1, offset: 0, isReply: false };
}

export function moveSwipe(swipe: Swipe, x: number, y: number): Swipe {
  const dx = x - swipe.startX;
  const dy = y - swipe.startY;
  if (swipe.axis === 'y') return swipe;
  if (swipe.axis === 'x') return follow(swipe, dx);
  if (Math.abs(dy) > DECIDED_PX && Math.abs(dy) >= Math.abs(dx)) return { ...swipe, axis: 'y' };
  if (Math.abs(dx) <= DECIDED_PX || Math.abs(dx) <= Math.abs(dy)) return swipe;
  return follow({ ...swipe, axis: 'x', direction: dx > 0 ? 1 : -1 }, dx);
}

function follow(swipe: Swipe, dx: number): Swipe {
  const offset = clamp(swipe.direction * dx, 0, FARTHEST_PX);
  // A finger that trembles at the edge doesn't change its mind all the time.
  const isReply = offset >= (swipe.isReply ? NO_REPLY_PX : REPLY_PX);
  return { ...swipe, offset, isReply };
}
