import { describe, expect, test } from 'vitest';
import { normalizeMessage } from '../../../protocol/message';
import type { Message } from '../../../protocol/records';
import { formatDateSeparator } from './days';
import { type Arrangement, arrangeRows, NOTHING_ARRANGED, type Row } from './rows';

const noon = new Date(2024, 2, 5, 12).getTime();
const MINUTE = 60_000;
const reader = { userId: 'me', now: noon };

const write = (id: string, fields: Partial<Message> = {}) =>
  normalizeMessage({ id, senderId: 'anna', createdAt: noon, text: id, ...fields });
const rowsOf = ({ blocks }: Arrangement): Row[] => blocks.flatMap(({ rows }) => rows);
const arrange = (...messages: Message[]) => rowsOf(arrangeRows(NOTHING_ARRANGED, messages, reader));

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
    const rows = arrange(write('a', { createdAt: midnight - 1 }), write('b', { createdAt: midnight }));
    expect(rows.map(({ day, isGrouped }) => [day, isGrouped])).toEqual([
      ['Вчера', false],
      ['Сегодня', false],
    ]);
  });
});

test.each([
  [new Date(2024, 2, 5, 0, 1), 'Сегодня'],
  [new Date(2024, 2, 4, 0, 0), 'Вчера'],
  [new Date(2024, 2, 3, 23, 59), '3 марта'],
  [new Date(2023, 2, 5), /5 марта 2023/],
])('%s is called %s', (date, label) => {
  expect(formatDateSeparator(date.getTime(), noon)).toMatch(label);
});

describe('what looks the same stays the same record', () => {
  const history = Array.from({ length: 120 }, (_, index) =>
    write(`${index}`, { createdAt: noon - (120 - index) * 10 * MINUTE }),
  );
  const before = arrangeRows(NOTHING_ARRANGED, history, reader);
  const homes = new Map(before.blocks.flatMap(({ key, rows }) => rows.map((row) => [row.message.id, key])));

  const changes: [name: string, messages: Message[], changedBlocks: number][] = [
    ['nothing new', [...history], 0],
    ['a new message', [...history, write('new')], 1],
    ['an older page', [write('old', { createdAt: 1 }), ...history], 1],
    ['one that arrives late', history.toSpliced(60, 0, write('late', { createdAt: noon - 605 * MINUTE })), 1],
    ['a deleted one', history.toSpliced(25, 1), 1],
    ['a reaction', history.with(30, { ...write('30'), createdAt: noon - 900 * MINUTE }), 1],
  ];
  test.each(changes)('%s', (_, messages, changedBlocks) => {
    const after = arrangeRows(before, messages, reader);
    expect(rowsOf(after).map(({ message }) => message)).toEqual(messages);
    expect(after.blocks.filter((block) => !before.blocks.includes(block))).toHaveLength(changedBlocks);
    for (const { key, rows } of after.blocks) {
      for (const { message } of rows) expect(homes.get(message.id) ?? key).toBe(key);
    }
    expect(new Set(after.blocks.map(({ key }) => key)).size).toBe(after.blocks.length);
  });

  test('but the names of the days change at midnight', () => {
    const tomorrow = { ...reader, now: noon + 24 * 60 * MINUTE };
    const rows = rowsOf(arrangeRows(before, history, tomorrow));
    expect(rows.filter(({ day }) => day).at(-1)?.day).toBe('Вчера');
  });
});
