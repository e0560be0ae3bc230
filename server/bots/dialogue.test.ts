/*
 * Pins down how answers of a model are cut to length and freed of Markdown stress, mostly at the
 * edges where a simpler rule would go wrong.
 */
import { expect, it } from 'vitest';
import { shorten, withoutStress } from './dialogue';

// With 20 the first sentence has 13 characters, more than half, and is enough. With 12 the
// sentence has 3, so the cut text gets an ellipsis.
it.each([
  ['Коротко.', 8, 'Коротко.'],
  ['Первая фраза. Вторая фраза.', 20, 'Первая фраза.'],
  ['Да. И ещё очень много слов', 12, 'Да. И ещё о…'],
  ['ab😀cd', 4, 'ab…'],
])('shortens "%s" to %i characters', (text, longest, expected) => {
  expect(shorten(text, longest)).toBe(expected);
});

it.each([
  ['**Макс:** берите **палатку**, и всё', 'Макс: берите палатку, и всё'],
  ['## Что взять\n- **Топор**\n- #ладога', 'Что взять\n- Топор\n- #ладога'],
  ['2**3**4, `**kwargs**` и **', '2**3**4, `**kwargs**` и **'],
  ['```py\n# шаг\nf(**a, **b)\n```\n**Вот**', '```py\n# шаг\nf(**a, **b)\n```\nВот'],
  ['```\n# не закончено\n**', '```\n# не закончено\n**'],
])('takes the signs of stress out of %j', (answer, plain) => {
  expect(withoutStress(answer)).toBe(plain);
});
