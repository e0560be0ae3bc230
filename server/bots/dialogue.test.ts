import { expect, it } from 'vitest';
import { mentions, shorten } from './dialogue';

it.each([
  ['макс, привет', 'Макс', true],
  ['Спроси у Макса.', 'Макс', true],
  ['Это максимум, Макс', 'Макс', true],
  ['Это максимум', 'Макс', false],
  ['Сыграй на баяне', 'Ян', false],
  ['Алена?', 'Алёна', true],
  ['эй, c++ (бот)', 'C++ (бот)', true],
])('"%s" mentions %s: %s', (text, name, expected) => {
  expect(mentions(text, name)).toBe(expected);
});

it.each([
  ['Коротко.', 8, 'Коротко.'],
  ['Первая фраза. Вторая фраза.', 20, 'Первая фраза.'],
  ['Да. И ещё очень много слов', 12, 'Да. И ещё о…'],
  ['ab😀cd', 4, 'ab…'],
])('shortens "%s" to %i characters', (text, longest, expected) => {
  expect(shorten(text, longest)).toBe(expected);
});
