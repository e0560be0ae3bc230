/*
 * These tests feed made-up signals to the resampler and check its pitch, timing, filtering and
 * rounding. One resampler gets the tone in blocks, as a live stream would, so a remainder lost
 * between two calls shows up as a growing error.
 */
import { expect, it } from 'vitest';
import { Resampler } from './resampler';

it.each([48_000, 44_100, 22_050, 96_000])('keeps a tone at %i Hz in tune and in time across blocks', (rate) => {
  const toneAt = (seconds: number) => 0.5 * Math.sin(2 * Math.PI * 200 * seconds);
  // Samples stand for the middle of their interval, hence the half: an output sample averages its
  // whole interval, and its middle is where line and tone must agree.
  const tone = Float32Array.from({ length: rate }, (_, i) => toneAt((i + 0.5) / rate));
  const resampler = new Resampler(rate);
  const output: number[] = [];
  for (let i = 0; i < rate; i += 2048) output.push(...resampler.downsampleToPcm16(tone.subarray(i, i + 2048)));

  expect(resampler.outputRate).toBe(16_000);
  // Rounding in the running position may leave the last output sample a hair short of its input,
  // and then it stays in the tail.
  expect(16_000 - output.length).toBeOneOf([0, 1]);
  const errors = output.map((sample, i) => Math.abs(sample / 32_768 - toneAt((i + 0.5) / 16_000)));
  expect(Math.max(...errors)).toBeLessThan(0.005);
});

it('averages what is too high for the new rate instead of folding it into speech', () => {
  // A period is three samples, just what one output covers at 48 kHz: 1 - 0.5 - 0.5 averages to 0.
  const whistle = Float32Array.from({ length: 300 }, (_, i) => Math.cos((2 * Math.PI * i) / 3));
  expect(new Set(new Resampler(48_000).downsampleToPcm16(whistle))).toEqual(new Set([0]));
});

// With a step of 1 each output covers a single input. Negative samples scale by 32768 and the
// others by 32767, so 0.25 gives 8191.75, rounded to 8192.
it.each([16_000, 8000])('only converts at %i Hz, and clips instead of wrapping', (rate) => {
  const resampler = new Resampler(rate);
  const output = resampler.downsampleToPcm16(Float32Array.of(-2, -1, 0, 0.25, 1, 2));
  expect([...output]).toEqual([-32_768, -32_768, 0, 8192, 32_767, 32_767]);
  expect(resampler.outputRate).toBe(rate);
});
