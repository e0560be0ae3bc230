/*
 * Lays out `OneLine` in a narrow flex row and measures which letters can really be seen. The DOM
 * holds clipped letters too, so `visibleText` compares the box of each letter with the edges that
 * cut it, and the cases match the result against a pattern.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import '../look/ground.css';
import { OneLine } from './OneLine';

/** What of the text lies within the line, letter by letter. */
function visibleText(line: Element): string {
  const { left, right } = line.getBoundingClientRect();
  const texts = document.createTreeWalker(line, NodeFilter.SHOW_TEXT);
  let shown = '';
  while (texts.nextNode()) {
    const { data = '', parentElement } = texts.currentNode as Text;
    // The start and the ending of a file name lie in spans of their own, so a letter can be cut by
    // its span before the line ends. The nearer right edge counts.
    const edge = Math.min(right, parentElement?.getBoundingClientRect().right ?? right);
    for (let index = 0; index < data.length; index += 1) {
      const range = document.createRange();
      range.setStart(texts.currentNode, index);
      range.setEnd(texts.currentNode, index + 1);
      const letter = range.getBoundingClientRect();
      // One pixel of tolerance absorbs fractional letter positions.
      if (letter.left >= left - 1 && letter.right <= edge + 1) shown += data[index];
    }
  }
  return shown;
}

// File names must still show their ending after the cut, even behind sixty no-break blanks. The
// last case is no file name, so its final letter has to be gone.
test.each([
  ['a program that poses as a document', `Счёт за свет.pdf${'\u00a0'.repeat(60)}.exe`, /^Счёт.*[^.]\.exe$/],
  ['a long name without blanks', `${'Счётзаэлектричество'.repeat(20)}.docx`, /^Счётза.*\.docx$/],
  ['an endless ending', `Счёт.${'pdf'.repeat(90)}.${'x'.repeat(300)}`, /^Счёт.*x{12}$/],
  ['a name without an ending', 'Счётзаэлектричество'.repeat(20), /^Счётза/],
  ['a short name', 'a.txt', /^a\.txt$/],
  ['a text, which has no ending', 'Купи, пожалуйста, хлеб, молоко, сыр и т.д', /^Купи, пожалуйста, х.*[^д]$/, false],
])('%s', async (_, text, shown, isFileName = true) => {
  const { container } = await render(
    <div style={{ display: 'flex', width: 240, font: '16px sans-serif' }}>
      <span style={{ flex: 'none', width: 40 }} />
      <OneLine text={text} isFileName={isFileName} />
    </div>,
  );
  const line = container.querySelector('bdi') as HTMLElement;
  expect(visibleText(line)).toMatch(shown);
  // The row is 240 wide and its rigid neighbour takes 40, which leaves 200. The height limit
  // catches a wrap onto a second line.
  expect(line.getBoundingClientRect().width).toBeLessThanOrEqual(200);
  expect(line.getBoundingClientRect().height).toBeLessThan(30);
});
