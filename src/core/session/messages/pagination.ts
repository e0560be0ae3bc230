import type { Message } from '../../../../protocol/records';
import type { OpenRoom } from '../sessionState';

/** The most that the server gives at once. */
export const MAX_PAGE_SIZE = 200;

export interface Page {
  /** Oldest first. */
  messages: Message[];
  /** There are older ones. */
  hasMore: boolean;
}

/** Whether nothing is missing between the newest page and what is loaded. */
export function reachesBack({ messages, missingAfter }: OpenRoom, page: Page): boolean {
  const [first] = page.messages;
  const known = missingAfter ?? messages.at(-1);
  // Between two messages of the same time there may be others.
  const isKnown = () => page.messages.some(({ id }) => id === known?.id);
  return first !== undefined && known !== undefined && (first.createdAt < known.createdAt || isKnown());
}

/**
 * The newest page replaces its stretch of time, and what is gone from the server goes here too. If it doesn't
 * reach back to what is loaded, messages between the two are unknown, and it replaces everything.
 */
export function mergeNewestPage(open: OpenRoom, page: Page, { replacesAll = false } = {}): OpenRoom {
  const { missingAfter: _, ...rest } = open;
  const first = page.messages[0];
  const onPage = new Set(page.messages.map(({ id }) => id));
  const older =
    first && page.hasMore && !replacesAll && reachesBack(open, page)
      ? open.messages.filter(({ id, createdAt }) => createdAt <= first.createdAt && !onPage.has(id))
      : [];
  return {
    ...rest,
    messages: [...older, ...keepRecords(open.messages, page.messages)],
    phase: 'ready',
    hasMore: older.length > 0 && open.phase === 'ready' ? open.hasMore : page.hasMore,
  };
}

/** The same for the page that ends before this message. What follows it stays. */
export function mergeEarlierPage(open: OpenRoom, page: Page, endId: string): OpenRoom {
  const end = open.messages.findIndex(({ id }) => id === endId);
  if (end < 0) return open;
  const { messages, hasMore } = mergeNewestPage({ ...open, messages: open.messages.slice(0, end) }, page);
  return { ...open, messages: [...messages, ...open.messages.slice(end)], hasMore };
}

/** An older page goes in front of the message that it was asked for. */
export function mergeOlderPage(open: OpenRoom, page: Page): OpenRoom {
  const loaded = new Set(open.messages.map(({ id }) => id));
  return {
    ...open,
    messages: [...page.messages.filter(({ id }) => !loaded.has(id)), ...open.messages],
    hasMore: page.hasMore,
    loadingOlder: false,
  };
}

/** What didn't change stays the same record, so that screens leave its row alone. */
function keepRecords(before: Message[], now: Message[]): Message[] {
  const known = new Map(before.map((message) => [message.id, message]));
  return now.map((message) => {
    const old = known.get(message.id);
    return old && JSON.stringify(old) === JSON.stringify(message) ? old : message;
  });
}
