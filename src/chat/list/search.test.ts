/*
 * Checks how a query cuts a text into marked pieces, and how the current hit moves with steps, new
 * queries and changes of the message list.
 */
import { expect, test, vi } from 'vitest';
import { openConversation, write } from '../testing/testConversation';
import { createSearch, describePosition, splitMatches } from './search';

// Matches don't overlap, so "ааа" holds "аа" once. "İ" grows by a code unit in lower case, so
// positions taken from a lowercased text would be off by one in the original.
test.each([
  ['Кот и КОТ', 'кот', ['', 'Кот', ' и ', 'КОТ', '']],
  ['ааа', 'аа', ['', 'аа', 'а']],
  ['a.b axb', 'a.b', ['', 'a.b', ' axb']],
  ['İstanbul кот', 'кот', ['İstanbul ', 'кот', '']],
  ['Кот', ' ', ['Кот']],
])('in "%s" the search for "%s" marks every second piece', (text, query, pieces) => {
  expect(splitMatches(text, query)).toEqual(pieces);
});

test('steps through the hits, from the newest on and round', () => {
  const { conversation, show } = openConversation();
  const { search, marks } = conversation;
  const position = () => describePosition(search.store.getState());
  const poll = { question: 'Едем?', options: [{ id: '1', text: 'Да, на ДАЧУ' }] };
  const history = [
    write('Дача', { createdAt: 1 }),
    write('Море', { createdAt: 2 }),
    write('x', { createdAt: 3, type: 'file', fileName: 'дача.jpg' }),
    { ...write('y', { createdAt: 4, type: 'poll' }), pollData: { ...write('').pollData, ...poll } as never },
  ];
  show(history);
  search.open();
  search.setQuery('Дач');
  // "x" is found by its file name and "y" by a poll option.
  expect([position(), search.store.getState().currentId]).toEqual(['3/3', 'y']);
  search.nextSearchMatch(1);
  expect(position()).toBe('1/3');
  search.nextSearchMatch(-1);
  search.nextSearchMatch(-1);
  expect(position()).toBe('2/3');

  // The current hit is "x" by now. An older hit only shifts it from 2/3 to 3/4, while a newer one
  // takes its place.
  show([write('Старая дача', { createdAt: 0 }), ...history]);
  expect(position()).toBe('3/4');
  show([...history, write('Новая дача', { createdAt: 5 })]);
  expect(position()).toBe('4/4');

  search.setQuery('горы');
  // With no hits the step computes a remainder by zero, NaN, which finds no id and leaves the
  // current hit null.
  search.nextSearchMatch(1);
  expect(position()).toBe('0/0');
  search.close();
  expect([position(), marks.getState().query]).toEqual(['', '']);
});

test('a step or a new query leads back to the only hit; a new message leaves the reader in place', () => {
  const { conversation, show } = openConversation();
  const reveal = vi.fn();
  const search = createSearch(conversation.list, conversation.marks, reveal);
  show([write('Дача')]);
  search.setQuery('Да');
  search.setQuery('Дач');
  search.nextSearchMatch(1);
  // The query is the same and "Дача" remains the current hit, so this change adds no fourth call.
  show([write('Дача'), write('Море')]);
  expect(reveal.mock.calls).toEqual([['Дача'], ['Дача'], ['Дача']]);
});
