import { expect, it } from 'vitest';
import { shorten } from './dialogue';

it.each([
  ['Коротко.', 8, 'Коротко.'],
  ['Первая фраза. Вторая фраза.', 20, 'Первая фраза.'],
  ['Да. И ещё очень много слов', 12, 'Да. И ещё о…'],
  ['ab😀cd', 4, 'ab…'],
])('shortens "%s" to %i characters', (text, longest, expected) => {
  expect(shorten(text, longest)).toBe(expected);
});
