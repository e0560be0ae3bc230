/*
 * Pins where a long text is cut and how runs of marks and blank lines are capped, both for a whole
 * text and for the head that `foldStart` looks at.
 */
import { expect, test } from 'vitest';
import { capRuns, foldStart, foldText } from './fold';

// Ten lines of one letter with nine breaks between them make 19. A hit at 1400 starts the view 60
// earlier, at 1340, and the text ends before 240 more are used up. Among short lines the view
// starts at the hit's own line, so at 100 and not at 40.
test.each([
  ['a letter of a page stays whole', 'а'.repeat(2000), undefined, [0, 2000]],
  ['a longer one shows its start', 'а'.repeat(2001), undefined, [0, 240]],
  ['so does one of many lines', 'а\n'.repeat(61), undefined, [0, 19]],
  ['a hit in the start changes nothing', 'а'.repeat(3000), { start: 230, end: 240 }, [0, 240]],
  ['a hit at the end of a letter is shown', 'а'.repeat(1500), { start: 1400, end: 1410 }, [1340, 1500]],
  ['a hit across the fold is shown', 'а'.repeat(3000), { start: 235, end: 245 }, [175, 415]],
  ['a hit among short lines is shown', 'а\n'.repeat(100), { start: 100, end: 101 }, [100, 119]],
])('%s', (_, text, found, [start, end]) => expect(foldText(text, found)).toEqual({ start, end }));

// Six line breaks in a row are five blank lines, the most that stays. A shorter gap keeps its own
// white space.
test.each([
  ['а\n\n\n  б', 'а\n\n\n  б'],
  [`а${'\n \r'.repeat(100)}\nб`, 'а\n\n\n\n\n\nб'],
])('blank lines are capped, case %#', (text, shown) => expect(capRuns(text)).toBe(shown));

test.each([
  ['a short text', 'а\n\nб', 'а\n\nб'],
  ['prose', 'а'.repeat(9000), 'а'.repeat(240)],
  ['marks', `а${'\u0301'.repeat(9000)}б`, `а${'\u0301'.repeat(8)}`],
  ['blank lines', `а${'\n'.repeat(9000)}б`, `а${'\n'.repeat(6)}`],
])('the folded start of %s reaches into no uncapped run', (_, written, start) => {
  const { text, shown } = foldStart(written);
  expect([text.slice(shown.start, shown.end), shown.end < text.length]).toEqual([start, start !== written]);
});

// The link runs far past the head that is searched for runs. The first lead leaves the head
// unchanged, the second gets it capped, so both ways of building `text` are covered.
test.each(['а ', `а${'\n'.repeat(100)}`])(
  'a link that begins in the folded start keeps its address, case %#',
  (lead) => {
    const link = `https://a.ru/${'b'.repeat(9000)}`;
    expect(foldStart(`${lead}${link} и`).text).toContain(link);
  },
);
