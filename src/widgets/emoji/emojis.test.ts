/*
 * Guards the emoji table against lost, doubled or reordered characters, by its counts, its edges
 * and the form of each entry.
 */
import { expect, test } from 'vitest';
import { POPULAR_EMOJIS, RUEMOJI_CATEGORIES } from './emojis';

const all = RUEMOJI_CATEGORIES.flatMap((category) => category.emojis);

test.each([
  ['people', 175, '😀😬😁', '💍🌂'],
  ['nature', 142, '🐶🐱🐭', '💦🌊'],
  ['food', 67, '🍏🍎🍐', '🍴🍽'],
  ['sport', 57, '⚽🏀🏈', '🎰🎳'],
  ['travel', 115, '🚗🚕🚙', '🕋⛩'],
  ['objects', 178, '⌚📱📲', '🔍🔎'],
  ['symbols', 256, '❤💛💚', '🕦🕧'],
])('%s: %i emojis in their order', (id, count, first, last) => {
  const emojis = RUEMOJI_CATEGORIES.find((category) => category.id === id)?.emojis ?? [];
  expect(emojis).toHaveLength(count);
  expect(emojis.slice(0, 3).join('')).toBe(first);
  expect(emojis.slice(-2).join('')).toBe(last);
});

test('every emoji of the table is one character and stands there once', () => {
  // 990 is the sum of the seven counts above, so an emoji that stood in two categories would make
  // the set smaller.
  expect(new Set(all).size).toBe(990);
  expect(all.filter((emoji) => !/^\p{Emoji}$/u.test(emoji))).toEqual([]);
});

test('the popular ones are 24, with a red heart', () => {
  expect(new Set(POPULAR_EMOJIS).size).toBe(24);
  // Index 9 follows the nine emojis of the first row. The heart is two code points, which `rows`
  // would have split.
  expect(POPULAR_EMOJIS[9]).toBe('\u2764\uFE0F');
});
