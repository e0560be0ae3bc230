import { expect, test } from 'vitest';
import { markOpaque } from './webmAlpha';

const HEADER = '1a45dfa3 80';
const UNKNOWN = '01ffffffffffffff';
const CLUSTER = `1f43b675 ${UNKNOWN} e78100`;
/** A film's only track, with its width and the declaration. */
const film = (alpha: string) =>
  `${HEADER} 18538067 ${UNKNOWN} 1654ae6b 92 ae90 d78101 838101 e088 b08101 53c081${alpha}`;

// "??" stands for the declaration, which must go from 01 to 00.
test.each([
  ['a film with a declared transparency', `${film('??')} ${CLUSTER}`],
  ['an opaque film', `${film('00')} ${CLUSTER}`],
  ['content that looks like a declaration', `${HEADER} 18538067 ${UNKNOWN} ${CLUSTER} 53c08101`],
  ['another format', film('01').replace(HEADER, '4f6780')],
  ['an empty file', ''],
])('%s', (_, layout) => {
  const hex = (alpha: string) => layout.replaceAll(' ', '').replaceAll('??', alpha);
  const file = Buffer.from(hex('01'), 'hex');
  expect(markOpaque(file)).toBe(layout.includes('??'));
  expect(file.toString('hex')).toBe(hex('00'));
});
