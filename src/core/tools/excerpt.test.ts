/*
 * Pins down how `excerpt` and `excerptFileName` shorten texts: what must stay whole, where the cut
 * falls and which characters are dropped.
 */
import { expect, test } from 'vitest';
import { excerpt, excerptFileName } from './excerpt';

test.each(['Привет', 'за́мок', 'Tiếng Việt'.normalize('NFD'), 'བསྒྲུབས', '👨‍👩‍👧‍👦', '🏴󠁧󠁢󠁳󠁣󠁴󠁿', '1️⃣', 'אני אוהב C++\u200e'])(
  '%s stays as it is',
  (text) => {
    expect(excerpt(text)).toBe(text);
  },
);

// All with a limit of 30. The emoji count as two each: one letter and 14 of them make 29, and a
// fifteenth would make 31.
test.each([
  ['a long text is cut', 'а'.repeat(31), `${'а'.repeat(30)}…`],
  ['whatever stands behind its last dot', `${'а'.repeat(31)} и т.д`, `${'а'.repeat(30)}…`],
  ['an emoji is not cut in two', `а${'😀'.repeat(20)}`, `а${'😀'.repeat(14)}…`],
  ['a run of marks is capped', `а${'\u0301'.repeat(20)}б`, `а${'\u0301'.repeat(8)}б`],
  ['joiners do not hide a run', `а${'\u0301\u200d'.repeat(10)}`, `а${'\u0301\u200d'.repeat(4)}`],
  ['a text that runs backwards does so for nobody else', 'а\u202eб\u2067в', 'абв'],
])('%s', (_, text, shown) => expect(excerpt(text, 30)).toBe(shown));

// The endless ending keeps both sides: 20 letters, the dot and 9 more make 30, then its last 12
// follow the ellipsis.
test.each([
  ['a file keeps its ending', `${'а'.repeat(31)}.pdf.exe`, `${'а'.repeat(30)}….exe`],
  [
    'and the end of an endless one',
    `${'а'.repeat(20)}.${'b'.repeat(40)}c`,
    `${'а'.repeat(20)}.${'b'.repeat(9)}…${'b'.repeat(11)}c`,
  ],
  ['a sentence and a number have none', `${'а'.repeat(31)}. Да, 3.50`, `${'а'.repeat(30)}…`],
])('%s', (_, name, shown) => expect(excerptFileName(name, 30)).toBe(shown));

test('a stranger can freeze no list with an endless word', () => {
  const start = performance.now();
  expect(excerptFileName(`.${'a'.repeat(200_000)} b`, 3)).toBe('.aa…');
  expect(performance.now() - start).toBeLessThan(1000);
});
