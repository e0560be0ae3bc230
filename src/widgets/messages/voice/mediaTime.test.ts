/*
 * Checks how seconds are written and how a note's place reads before the start, while it runs and
 * without a known length.
 */
import { expect, test } from 'vitest';
import { formatMediaSec } from '../../format/times';
import { describeProgress } from './mediaTime';

// Fractions are cut, not rounded: 65.9 stays 1:05.
test.each([
  [65.9, '1:05'],
  [720, '12:00'],
  [-3, '0:00'],
  [Number.POSITIVE_INFINITY, '0:00'],
])('%s seconds read "%s"', (seconds, text) => {
  expect(formatMediaSec(seconds)).toBe(text);
});

test.each([
  [0, 16, false, '0:16'],
  [0, 16, true, '0:00 / 0:16'],
  [7, 16, false, '0:07 / 0:16'],
  [7, 0, true, '0:07'],
  [0, 0, false, '0:00'],
])('at %s of %s, playing: %s, reads "%s"', (time, length, playing, text) => {
  expect(describeProgress({ time, length, playing })).toBe(text);
});
