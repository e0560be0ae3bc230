/*
 * Checks, with a limit of 120 px, whether the list still counts as being at its end after a move,
 * growth or a resize, and which messages count as unseen.
 */
import { expect, test } from 'vitest';
import { write } from '../testing/testConversation';
import { countUnseen, isAtEnd } from './scrollPosition';

const view = (scrollTop: number, scrollHeight = 2000, clientHeight = 500) => ({
  scrollTop,
  scrollHeight,
  clientHeight,
});
const atEnd = { ...view(1500), isAtEnd: true };
const away = { ...view(900), isAtEnd: false };

// The limit is exclusive: 1381 leaves 2000 - 1381 - 500 = 119 px and passes, 1380 leaves 120 and
// fails. In the row with 1498 the new end is 602 px away, but the old one only 2 px, so the reader
// stays at the end.
test.each([
  ['a little above the end', view(1381), atEnd, true],
  ['further up', view(1380), atEnd, false],
  ['pictures arrived below', view(1500, 2600), atEnd, true],
  ['the keyboard opened', view(1500, 2000, 200), atEnd, true],
  ['the browser moved the list a little while rows arrived', view(1498, 2600), atEnd, true],
  ['the reader moved up while rows arrived', view(1300, 2600), atEnd, false],
  ['coming back, but not there yet', view(1200), away, false],
  ['older rows moved the list down', view(2900, 4000), away, false],
  ['back at the end', view(1400), away, true],
])('%s', (_, now, before, expected) => {
  expect(isAtEnd(now, before, 120)).toBe(expected);
});

test('only what others wrote after the last seen message is unseen', () => {
  const messages = [1, 2, 3, 4].map((createdAt) => write(`${createdAt}`, { createdAt }));
  messages.push(write('mine', { createdAt: 5, senderId: 'me' }));
  // Counted from the newest back: "mine" is skipped, 4 and 3 count, and 2 stops the loop.
  expect(countUnseen(messages, { id: '2', createdAt: 2 }, 'me')).toBe(2);
  // Also when that message was deleted since.
  expect(countUnseen(messages.toSpliced(1, 1), { id: '2', createdAt: 2 }, 'me')).toBe(2);
  expect(countUnseen(messages, null, 'me')).toBe(0);
});
