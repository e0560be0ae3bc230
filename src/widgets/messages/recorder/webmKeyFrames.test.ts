/*
 * Builds tiny WebM files from hex text and checks that markAudioKeyFrames changes the flags of
 * audio blocks in place and leaves other bytes alone. One layout gives both the input and the
 * expected output, which differ only at the "??" spots. The answer must be true exactly for
 * layouts that have such a spot.
 */
import { expect, test } from 'vitest';
import { markAudioKeyFrames } from './webmKeyFrames';

const HEADER = '1a45dfa3 80';
/**
 * Stands where the size of the segment or a cluster goes, so the end of that element can't be
 * worked out from its header.
 */
const UNKNOWN = '01ffffffffffffff';
// Track 1 is video, track 2 audio; the second entry names its type first.
const START = `${HEADER} 18538067 ${UNKNOWN} 1654ae6b 90 ae86 d78101 838101 ae86 838102 d78102`;
const CLUSTER = `1f43b675 ${UNKNOWN} e78100`;
/** Its data look like an unmarked audio block. */
const block = (track: 1 | 2, flags: string) => `a38a 8${track} 0014 ${flags} a384 82 0000 00`;

// "??" stands for the flags that must go from 00 to 80.
test.each([
  ['audio in clusters of unknown size', `${START} ${CLUSTER} ${block(2, '??')} ${CLUSTER} ${block(2, '??')}`],
  ['audio in a cluster of known size', `${START} 1f43b675 8c ${block(2, '??')} ${CLUSTER} ${block(2, '??')}`],
  ['audio between video blocks', `${START} ${CLUSTER} ${block(1, '80')} ${block(2, '??')} ${block(1, '00')}`],
  ['audio that is marked already', `${START} ${CLUSTER} ${block(2, '80')}`],
  ['padding that looks like a block', `${START} ${CLUSTER} ec8c ${block(2, '00')} ${block(2, '??')}`],
  ['a block too short for flags', `${START} ${CLUSTER} a383 82 0014 ec80 ${block(2, '??')}`],
  ['a last block that is cut off', `${START} ${CLUSTER} ${block(2, '??')} a38a 82 0014 00`],
  ['junk in the middle', `${START} ${CLUSTER} ${block(2, '??')} 0000 ${block(2, '00')}`],
  ['a block of unknown size', `${START} ${CLUSTER} a3ff 82 0014 00 ${'00'.repeat(130)}`],
  ['another format', `${START.replace(HEADER, '4f6780')} ${CLUSTER} ${block(2, '00')}`],
  ['an empty file', ''],
])('%s', (_, layout) => {
  const hex = (flags: string) => layout.replaceAll(' ', '').replaceAll('??', flags);
  const file = Buffer.from(hex('00'), 'hex');
  expect(markAudioKeyFrames(file)).toBe(layout.includes('??'));
  // A layout without "??" gives the same text for 00 and 80, so here the file must come out byte
  // for byte as it went in.
  expect(file.toString('hex')).toBe(hex('80'));
});
