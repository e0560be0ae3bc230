/*
 * Runs in a real browser, since only its layout tells in which order characters stand once a text
 * runs from right to left. A link must show, from left to right, exactly the address it opens.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { renderTextWithLinks } from './renderTextWithLinks';

/** The characters of a link as they stand on the screen, from left to right. */
function readFromLeft(link: Element): string {
  const text = link.firstChild as Text;
  // `index` counts whole characters and a range counts UTF-16 units; they agree as long as a link
  // holds no surrogate pairs, as here.
  const letters = Array.from(text.data, (letter, index) => {
    const range = document.createRange();
    range.setStart(text, index);
    range.setEnd(text, index + 1);
    return { letter, left: range.getBoundingClientRect().left };
  });
  return letters
    .sort((one, other) => one.left - other.left)
    .map(({ letter }) => letter)
    .join('');
}

const HOST = 'https://evil.example/';

test.each([
  ['after a mark that turns the text around', `см. \u202e${HOST}moc.knab//:sptth`, `${HOST}moc.knab//:sptth`],
  ['with the mark inside', `${HOST}\u202emoc.knab`, `${HOST}moc.knab`],
  ['with the mark in the host', 'https://evil\u202e.example/', HOST],
  ['in a Hebrew text', `ראו ${HOST}?a=1 תודה`, `${HOST}?a=1`],
])('a link opens what it reads: %s', async (_, text, read) => {
  const { container } = await render(<p dir="auto">{renderTextWithLinks(text, false)}</p>);
  const link = container.querySelector('a');
  // Without a link this is null, which fails the comparison.
  expect(link && readFromLeft(link)).toBe(read);
  expect(link?.href).toBe(read);
});
