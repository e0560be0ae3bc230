/*
 * Checks by pairs of input and expected text how answers lose their markup and how addresses
 * shrink to the name of their site.
 */
import { expect, it } from 'vitest';
import { oneLine } from '../dialogue';
import { withoutAddresses, withoutMarkup } from './plainText';

// Numbers at the start of lines go only if at least two lines have one, so "5. Точно пять." keeps
// its number while the shopping list loses both.
it.each([
  ['Просто **да**, и `всё`.', 'Просто да, и всё.'],
  ['# Что взять\n1. Хлеб\n2) **Соль**\n\nИ всё!', 'Что взять. Хлеб. Соль. И всё!'],
  ['Нужно:\n- хлеб;\n* соль\n• −5 рублей', 'Нужно: хлеб; соль. −5 рублей.'],
  ['5. Точно пять.', '5. Точно пять.'],
  ['В 2024. году', 'В 2024. году'],
  ['| Имя | Лет |\n|:---|---:|\n| Анна | 30 |', 'Имя, Лет. Анна, 30.'],
  ['Имя | Лет\n--- | ---\nАнна | 30', 'Имя, Лет. Анна, 30.'],
  ['```js\nfile_name = 6*7\n```', 'file_name = 6 × 7'],
  ['C# лучше, чем #лето_и_зима', 'C# лучше, чем лето_и_зима'],
  ['> Быть или __не быть__', 'Быть или не быть.'],
  ['Вот [карта](https://example.com/maps_a_b), смотри', 'Вот карта (https://example.com/maps_a_b), смотри'],
])('%j reads "%s"', (answer, plain) => {
  expect(oneLine(withoutMarkup(answer))).toBe(plain);
});

it.each([
  ['Вот карта (https://example.com/maps), смотри', 'Вот карта, смотри'],
  ['Зайди на https://www.example.com/a?b=1#c!', 'Зайди на example.com!'],
  ['Есть «www.example.com» и http://localhost:3000.', 'Есть «example.com» и localhost.'],
  ['Напиши на anna@example.com и/или позвони', 'Напиши на anna@example.com и/или позвони'],
])('of "%s" it says "%s"', (text, said) => {
  expect(withoutAddresses(text)).toBe(said);
});
