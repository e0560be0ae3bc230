/*
 * Checks which blocks an utterance keeps from before its start, and the exact limits below which a
 * recording is dropped.
 */
import { expect, it } from 'vitest';
import { isWorthSending, UtteranceBuffer } from './utteranceBuffer';

it('keeps just enough blocks for half a second before a phrase, and all of the phrase', () => {
  const buffer = new UtteranceBuffer();
  const block = (mark: number) => new Int16Array(3000).fill(mark);
  // The oldest block goes only while the others still hold 8000 samples. Four blocks leave 9000
  // without the first, so it goes; three would leave 6000, so all three stay.
  for (const mark of [1, 2, 3, 4, 5]) buffer.pushPreRoll(block(mark));
  for (const mark of [6, 7, 8, 9]) buffer.record(block(mark));
  expect(buffer.take().map(([mark]) => mark)).toEqual([3, 4, 5, 6, 7, 8, 9]);
  expect(buffer.take()).toEqual([]);
});

// Full scale is 32768, so the least peak is 262.144 by hand and 393.216 by voice: 263 and 394
// pass, 262 and 393 don't. The sign of a peak doesn't matter. By hand the samples count, by voice
// the milliseconds of speech.
it.each([
  { isManual: true, samples: 1600, peak: 263, activeSpeechMs: 0, isSent: true },
  { isManual: true, samples: 1599, peak: 9000, activeSpeechMs: 500, isSent: false },
  { isManual: true, samples: 9000, peak: 262, activeSpeechMs: 500, isSent: false },
  { isManual: false, samples: 9000, peak: -394, activeSpeechMs: 260, isSent: true },
  { isManual: false, samples: 9000, peak: 393, activeSpeechMs: 500, isSent: false },
  { isManual: false, samples: 9000, peak: 9000, activeSpeechMs: 259, isSent: false },
])('%j', ({ samples, peak, isSent, ...recording }) => {
  expect(isWorthSending([new Int16Array(samples - 1), Int16Array.of(peak)], recording)).toBe(isSent);
});
