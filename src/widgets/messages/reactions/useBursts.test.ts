/*
 * Gives findRisen two sets of counts, before and now, and checks which emojis it reports; an empty
 * first set stands for a chat just opened.
 */
import { expect, test } from 'vitest';
import { findRisen } from './useBursts';

const of = (counts: Record<string, number>) =>
  Object.entries(counts).map(([emoji, count]) => ({ emoji, count, userIds: [] }));

test.each([
  ['a chat that opens', {}, { '🔥': 3 }, []],
  ['one more person', { '🔥': 1, '👍': 1 }, { '🔥': 2, '👍': 1 }, ['🔥']],
  ['a new emoji beside others', { '🔥': 1 }, { '🔥': 1, '👍': 1 }, ['👍']],
  ['somebody withdraws', { '🔥': 2 }, { '🔥': 1 }, []],
])('%s', (_, before, now, risen) => {
  expect(findRisen(of(before), of(now))).toEqual(risen);
});
