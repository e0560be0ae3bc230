/*
 * Checks how messages become rows and blocks: which rows are grouped, where a day begins and what
 * a date is called. The last group arranges a long history, changes one thing and arranges it
 * again from the earlier blocks, to see that only the affected block is replaced.
 */
import { describe, expect, test } from 'vitest';
import { normalizeMessage } from '../../../protocol/message';
import type { Message } from '../../../protocol/records';
import { formatDateSeparator } from './days';
import { arrangeRows, type Row, type RowBlock } from './rows';

/**
 * Built from local date parts, because days are reckoned by the local calendar too. Month 2 is
 * March.
 */
const noon = new Date(2024, 2, 5, 12).getTime();
const MINUTE = 60_000;

const write = (id: string, fields: Partial<Message> = {}) =>
  normalizeMessage({ id, senderId: 'anna', createdAt: noon, text: id, ...fields });
const rowsOf = (blocks: readonly RowBlock[]): Row[] => blocks.flatMap(({ rows }) => rows);
const arrange = (...messages: Message[]) => rowsOf(arrangeRows([], messages, 'me'));

describe('a message goes on what was said before', () => {
  const first = write('a');
  test.each([
    ['within five minutes', { createdAt: noon + 5 * MINUTE }, true],
    ['a moment later than that', { createdAt: noon + 5 * MINUTE + 1 }, false],
    ['from somebody else', { senderId: 'boris' }, false],
    ['from the system', { type: 'system' as const }, false],
  ])('%s', (_, fields, isGrouped) => {
    expect(arrange(first, write('b', fields))[1]?.isGrouped).toBe(isGrouped);
  });

  test('never over midnight', () => {
    const midnight = new Date(2024, 2, 5).getTime();
    // One millisecond apart and from one sender, these would be grouped if the new day didn't
    // prevent it.
    const rows = arrange(write('a', { createdAt: midnight - 1 }), write('b', { createdAt: midnight }));
    expect(rows.map(({ isNewDay, isGrouped }) => [isNewDay, isGrouped])).toEqual([
      [true, false],
      [true, false],
    ]);
  });
});

// Yesterday includes its own midnight; a minute earlier, the date is written out.
test.each([
  [new Date(2024, 2, 5, 0, 1), 'Сегодня'],
  [new Date(2024, 2, 4, 0, 0), 'Вчера'],
  [new Date(2024, 2, 3, 23, 59), '3 марта'],
  [new Date(2023, 2, 5), /5 марта 2023/],
])('%s is called %s', (date, label) => {
  expect(formatDateSeparator(date.getTime(), noon)).toMatch(label);
});

describe('what looks the same stays the same record', () => {
  // Ten minutes apart, no message is grouped, so adding or removing one leaves rows in other
  // blocks alone. 120 messages make four blocks of 25 and a last one of 20, which has room for a
  // new message.
  const history = Array.from({ length: 120 }, (_, index) =>
    write(`${index}`, { createdAt: noon - (120 - index) * 10 * MINUTE }),
  );
  const before = arrangeRows([], history, 'me');
  const homes = new Map(before.flatMap(({ key, rows }) => rows.map((row) => [row.message.id, key])));

  const changes: [name: string, messages: Message[], changedBlocks: number][] = [
    ['nothing new', [...history], 0],
    ['a new message', [...history, write('new')], 1],
    ['an older page', [write('old', { createdAt: 1 }), ...history], 1],
    ['one that arrives late', history.toSpliced(60, 0, write('late', { createdAt: noon - 605 * MINUTE })), 1],
    ['a deleted one', history.toSpliced(25, 1), 1],
    ['a reaction', history.with(30, { ...write('30'), createdAt: noon - 900 * MINUTE }), 1],
  ];
  test.each(changes)('%s', (_, messages, changedBlocks) => {
    const after = arrangeRows(before, messages, 'me');
    expect(rowsOf(after).map(({ message }) => message)).toEqual(messages);
    expect(after.filter((block) => !before.includes(block))).toHaveLength(changedBlocks);
    for (const { key, rows } of after) {
      // A message without an earlier home is compared with its own block's key, so only the old
      // ones are really checked.
      for (const { message } of rows) expect(homes.get(message.id) ?? key).toBe(key);
    }
    expect(new Set(after.map(({ key }) => key)).size).toBe(after.length);
  });
});
