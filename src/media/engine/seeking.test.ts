/*
 * Checks canSeek on plain objects that carry just the facts it reads from a media element.
 */
import { expect, it } from 'vitest';
import { canSeek } from './seeking';

const upTo = (end: number): TimeRanges => ({ length: 1, start: () => 0, end: () => end });
const film = { duration: 600, seekable: upTo(600), buffered: upTo(10) };
/**
 * Everything counts as seekable here, so for an outside host only the 10 buffered seconds can rule
 * out 40.
 */
const endless = { duration: Number.POSITIVE_INFINITY, seekable: upTo(Number.POSITIVE_INFINITY), buffered: upTo(10) };
/**
 * Buffered data reaches 600, yet 300 is refused: with a finite duration only `seekable` counts,
 * and it ends at 0.
 */
const withoutRanges = { ...film, seekable: upTo(0), buffered: upTo(600) };

it.each([
  ['a film, past its end', film, 700, true, true],
  ['a live stream, ahead of what has arrived', endless, 40, true, false],
  ['a live stream, inside what has arrived', endless, 5, true, true],
  ['an uploaded recording without a duration', endless, 40, false, true],
  ['a host without ranges', withoutRanges, 300, true, false],
  ['a host without ranges, back to the start', withoutRanges, 0.2, true, true],
])('%s', (_, element, seconds, isOutside, expected) => {
  expect(canSeek(element, seconds, isOutside)).toBe(expected);
});
