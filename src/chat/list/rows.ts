import type { Message } from '../../../protocol/records';
import { dayOf, isWithin } from './days';
import { assignBlocks } from './messageBlocks';

/** A message in its place. The record stays the same as long as the row looks the same. */
export interface Row {
  message: Message;
  isOwn: boolean;
  /** The first message of its day: the day's name stands above it. */
  isNewDay: boolean;
  /** Continues the same sender's previous message: no name, no avatar, a smaller gap. */
  isGrouped: boolean;
}

/** Rows that are drawn together. A message never changes its block, so its player is never remounted. */
export interface RowBlock {
  key: number;
  rows: readonly Row[];
}

const GROUP_WITHIN_MS = 300_000;

/**
 * Arranges the loaded messages, oldest first. Unchanged rows and blocks keep their identity: with
 * thousands of messages, a new one costs little more than its own row.
 */
export function arrangeRows(
  before: readonly RowBlock[],
  messages: readonly Message[],
  userId: string,
): readonly RowBlock[] {
  const kept = keepUntouched(before, messages);
  const changing = before.slice(kept.blocks.length);
  const known = new Map(changing.flatMap(({ key, rows }) => rows.map((row) => [row.message.id, { key, row }])));

  const rest = messages.slice(kept.count);
  const newKey = 1 + before.reduce((highest, { key }) => Math.max(highest, key), 0);
  const keys = assignBlocks(
    rest.map(({ id }) => known.get(id)?.key),
    newKey,
  );
  const rowsByKey = new Map<number, Row[]>();
  let previous = messages[kept.count - 1];
  let previousDay = previous && dayOf(previous.createdAt);

  for (const [index, message] of rest.entries()) {
    const isNewDay = message.createdAt > 0 && !(previousDay && isWithin(message.createdAt, previousDay));
    if (isNewDay) previousDay = dayOf(message.createdAt);
    const row: Row = {
      message,
      isOwn: message.senderId === userId,
      isNewDay,
      isGrouped: !isNewDay && previous !== undefined && continues(previous, message),
    };
    const old = known.get(message.id)?.row;
    const key = keys[index] ?? newKey;
    const rows = rowsByKey.get(key) ?? [];
    rows.push(old && looksSame(old, row) ? old : row);
    rowsByKey.set(key, rows);
    previous = message;
  }

  const arranged = [...rowsByKey].map(([key, rows]) => {
    const old = changing.find((block) => block.key === key);
    return old && isSameList(old.rows, rows) ? old : { key, rows };
  });
  const blocks = [...kept.blocks, ...arranged];
  return isSameList(before, blocks) ? before : blocks;
}

/** The leading blocks in which nothing changed. The final block never counts, since it may grow. */
function keepUntouched(before: readonly RowBlock[], messages: readonly Message[]) {
  const blocks: RowBlock[] = [];
  let count = 0;
  for (const block of before.slice(0, -1)) {
    const start = count;
    if (!block.rows.every(({ message }, index) => message === messages[start + index])) break;
    blocks.push(block);
    count += block.rows.length;
  }
  return { blocks, count };
}

function continues(previous: Message, message: Message): boolean {
  return (
    previous.senderId === message.senderId &&
    previous.type !== 'system' &&
    message.type !== 'system' &&
    message.createdAt - previous.createdAt <= GROUP_WITHIN_MS
  );
}

function looksSame(one: Row, other: Row): boolean {
  return (
    one.message === other.message &&
    one.isOwn === other.isOwn &&
    one.isNewDay === other.isNewDay &&
    one.isGrouped === other.isGrouped
  );
}

function isSameList<Entry>(one: readonly Entry[], other: readonly Entry[]): boolean {
  return one.length === other.length && one.every((entry, index) => entry === other[index]);
}
