/*
 * Checks when the frame cleaner replaces its denoiser and what the frame then holds. A scripted
 * denoiser behaves in one given way per frame, and a counter tells how many denoisers were made,
 * the first of them along with the cleaner itself.
 */
import { describe, expect, it } from 'vitest';
import { createFrameCleaner } from './frameCleaner';

type Denoise = (frame: Float32Array) => number | undefined;

/** Hands frames to a denoiser that behaves as told, one way after the other, then leaves them as they are. */
function createTestCleaner(ways: Denoise[]) {
  const created = { count: 0 };
  const left = [...ways];
  const cleaner = createFrameCleaner(() => {
    created.count++;
    // A way that returns nothing counts as 0.9, so a blast or a buzz reports a sure voice and only
    // its samples can give it away.
    return { processFrame: (frame) => left.shift()?.(frame) ?? 0.9, destroy: () => undefined };
  });
  return { cleaner, created };
}

const frameOf = (sample: number) => new Float32Array(480).fill(sample);
const quiet: Denoise = () => 0.9;
const blast: Denoise = (frame) => void frame.fill(20_000);
const buzz: Denoise = (frame) =>
  void frame.forEach((_, i) => {
    // The sign changes 479 times, above the limit of 360, and steps of 18,000 make the roughness
    // almost 4 times the loudness, above 3.2. At 9000 it stays below the 12,000 of a blast, so
    // only the rule for a buzz can catch it.
    frame[i] = i % 2 ? 9000 : -9000;
  });

describe('cleaner of frames', () => {
  it.each<[string, Denoise]>([
    [
      'fails',
      () => {
        throw new Error('Out of memory');
      },
    ],
    ['knows no answer', () => Number.NaN],
    ['returns no sound', (frame) => void frame.fill(Number.NaN)],
    ['is impossibly loud', (frame) => void frame.fill(39_000)],
  ])('takes the sound before and a new denoiser when the old one %s', (_, breakDown) => {
    const { cleaner, created } = createTestCleaner([quiet, breakDown]);
    cleaner.clean(frameOf(100));
    const frame = frameOf(200);
    expect(cleaner.clean(frame)).toBe(0.5);
    expect(frame).toEqual(frameOf(100));
    expect(created.count).toBe(2);
    expect(cleaner.clean(frameOf(300))).toBe(0.9);
  });

  it.each([
    ['three blasts', [blast, blast, blast], 2],
    ['three buzzes', [buzz, buzz, buzz], 2],
    ['glitches with a clean frame between', [blast, blast, quiet, blast, blast], 1],
    ['loud sound from a loud microphone', [quiet, quiet, quiet], 1, 15_000],
  ])('after %s', (_, ways, denoisers, input = 100) => {
    const { cleaner, created } = createTestCleaner(ways);
    for (const _way of ways) cleaner.clean(frameOf(input));
    // Three glitches in a row bring the second denoiser; the quiet frame sets the count back, so
    // two and two don't. Sound at 15,000 is above the level of a blast, but not 25 times the
    // energy of what went in.
    expect(created.count).toBe(denoisers);
  });

  it('lets sound through when no denoiser can be made', () => {
    const cleaner = createFrameCleaner(() => {
      throw new Error('Out of memory');
    });
    const frame = frameOf(100);
    expect(cleaner.clean(frame)).toBe(1);
    expect(frame).toEqual(frameOf(100));
  });
});
