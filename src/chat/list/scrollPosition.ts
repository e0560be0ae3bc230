import type { Message } from '../../../protocol/records';
import { type MessagePlace, mayFollow } from '../../core/session/messageOrder';

export interface ScrollMetrics {
  scrollTop: number;
  scrollHeight: number;
  clientHeight: number;
}

/**
 * Whether the reader is at the end of the list. Only scrolling up leaves the end; a list that grows or a keyboard
 * that opens does not. A scroll event can arrive after the list has grown, so an upward move is measured against
 * the previous height.
 */
export function isAtEnd(now: ScrollMetrics, before: ScrollMetrics & { isAtEnd: boolean }, nearPx: number): boolean {
  if (distanceToEnd(now) < nearPx) return true;
  const hasStayed =
    now.scrollTop >= before.scrollTop || distanceToEnd({ ...before, scrollTop: now.scrollTop }) < nearPx;
  return before.isAtEnd && hasStayed;
}

function distanceToEnd({ scrollHeight, scrollTop, clientHeight }: ScrollMetrics): number {
  return scrollHeight - scrollTop - clientHeight;
}

/** How many messages of others came after this one. */
export function countUnseen(messages: readonly Message[], lastSeen: MessagePlace | null, userId: string): number {
  if (!lastSeen) return 0;
  let count = 0;
  for (let index = messages.length - 1; index >= 0; index -= 1) {
    const message = messages[index];
    if (!message || !mayFollow(message, lastSeen)) break;
    if (message.senderId !== userId) count += 1;
  }
  return count;
}
