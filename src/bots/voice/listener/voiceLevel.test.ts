/*
 * A constant signal of 0.02 contributes 10 for loudness. Sound only in the speech band, bins 3 to
 * 37 here, keeps all of it and adds 45; outside the band 4.5 is left.
 */
import { expect, it } from 'vitest';
import { measureVoiceLevel } from './voiceLevel';

it.each([
  ['silence', 0, [0, 0], 0],
  ['a voice', 0.02, [3, 37], 55],
  ['a rumble just as loud', 0.02, [0, 2], 4.5],
  ['a whistle just as loud', 0.02, [38, 80], 4.5],
  ['a hiss just as loud', 0.02, [0, 255], 8.55],
  ['a shout', 0.5, [3, 37], 100],
] as const)('%s', (_, amplitude, [firstBin, lastBin], level) => {
  const spectrum = new Uint8Array(256).fill(145, firstBin, lastBin + 1);
  expect(measureVoiceLevel(new Float32Array(2048).fill(amplitude), spectrum, 48_000)).toBeCloseTo(level, 1);
});
