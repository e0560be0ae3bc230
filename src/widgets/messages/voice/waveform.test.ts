import { expect, test } from 'vitest';
import { getDeterministicBars, measureBars } from './waveform';

test('a note has the same bars in every run', () => {
  expect(getDeterministicBars('abc')).toEqual([
    56, 62, 68, 77, 54, 96, 33, 53, 89, 61, 47, 81, 58, 58, 46, 47, 77, 66, 69, 57, 69, 91, 56, 46,
  ]);
  expect(getDeterministicBars('')).toHaveLength(24);
});

test('bars follow the loudness, against the loudest stretch', () => {
  const samples = Float32Array.from({ length: 400 }, (_, index) => (index < 100 ? 0 : index < 200 ? 0.25 : -0.5));
  expect(measureBars(samples, 4)).toEqual([18, 68, 100, 100]);
  // Silence isn't blown up to a roar, and a sound shorter than its bars is none of their business.
  expect(measureBars(new Float32Array(100).fill(0.0001), 2)).toEqual([34, 34]);
  expect(measureBars(Float32Array.of(1, 1), 4)).toEqual([100, 100, 18, 18]);
});
