import type { Message } from '../../../protocol/records';
import { comparePlaces, type MessagePlace } from '../../core/session/messages/messageOrder';

export interface ScrollMetrics {
  scrollTop: number;
  scrollHeight: number;
  clientHeight: number;
}

/**
 * Whether the reader is at the end of the list. Only moving up leaves it: when pictures arrive or the keyboard
 * opens, the end moves away from the reader, not the reader from the end. Browsers move a list a little by
 * themselves, and by the time they tell, it may have grown: that way up counts in the list as it was.
 */
export function isAtEnd(now: ScrollMetrics, before: ScrollMetrics & { isAtEnd: boolean }, nearPx: number): boolean {
  if (distanceToEnd(now) < nearPx) return true;
  const isStill = now.scrollTop >= before.scrollTop || distanceToEnd({ ...before, scrollTop: now.scrollTop }) < nearPx;
  return before.isAtEnd && isStill;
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
    if (!message || comparePlaces(message, lastSeen) <= 0) break;
    if (message.senderId !== userId) count += 1;
  }
  return count;
}
