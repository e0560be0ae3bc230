/*
 * Checks where `splitLinks` cuts a text. Each case compares all the pieces at once, joined by `|`,
 * so a plain piece that is cut wrongly shows up as well as a wrong link.
 */
import { expect, test } from 'vitest';
import { splitLinks } from './links';

/** Links stand in ⟨⟩. */
function marked(text: string): string {
  return splitLinks(text)
    .map((part) => (part.isLink ? `⟨${part.text}⟩` : part.text))
    .join('|');
}

test.each([
  ['без ссылок', 'без ссылок'],
  ['', ''],
  ['см. https://a.ru.', 'см. |⟨https://a.ru⟩|.'],
  ['https://a.ru/?x=1?!', '⟨https://a.ru/?x=1⟩|?!'],
  ['(https://a.ru/b).', '(|⟨https://a.ru/b⟩|).'],
  ['https://a.ru/b_(c)', '⟨https://a.ru/b_(c)⟩'],
  ['(https://a.ru/b_(c))', '(|⟨https://a.ru/b_(c)⟩|)'],
  ['[https://a.ru/x[1]],', '[|⟨https://a.ru/x[1]⟩|],'],
  ['HTTPS://A.RU и http://b.ru', '⟨HTTPS://A.RU⟩| и |⟨http://b.ru⟩'],
  ['https:// a', 'https:// a'],
  ['https://a.ru/?to=http://', '⟨https://a.ru/?to=http://⟩'],
  ['https://... a', 'https://... a'],
  ['"https://a.ru"', '"|⟨https://a.ru⟩|"'],
  ['javascript:alert(1) ftp://a.ru', 'javascript:alert(1) ftp://a.ru'],
])('%s', (text, expected) => {
  expect(marked(text)).toBe(expected);
});

test('a link that ends in very many brackets is cut at once', () => {
  // Counting the brackets anew for each one cut off would take time that grows with the square of
  // 200,000; the surplus is counted once and then lowered by one.
  const brackets = ')'.repeat(200_000);
  expect(marked(`https://a.ru${brackets}`)).toBe(`⟨https://a.ru⟩|${brackets}`);
});
