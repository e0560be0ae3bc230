/*
 * Tries the limit of 100 units: 97 letters, a space and an emoji of two units fill it exactly,
 * while 98 letters leave no room.
 */
import { expect, test } from 'vitest';
import { appendEmoji } from './statusText';

test.each([
  ['stands alone in an empty status', '', '🔥'],
  ['follows after a space', 'в пути', 'в пути 🔥'],
  ['may fill the status', 'я'.repeat(97), `${'я'.repeat(97)} 🔥`],
  ['is never cut in half', 'я'.repeat(98), 'я'.repeat(98)],
  ['takes nothing from a longer status', 'я'.repeat(120), 'я'.repeat(120)],
])('a quick emoji %s', (_, status, expected) => {
  expect(appendEmoji(status, '🔥')).toBe(expected);
});
