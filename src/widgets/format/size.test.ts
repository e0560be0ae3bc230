/*
 * Pins units and rounding: 1280 / 1024 = 1.25 reads 1.3, a trailing zero is dropped, and gigabytes
 * keep growing past 1024.
 */
import { expect, test } from 'vitest';
import { formatSize } from './size';

const KB = 1024;

test.each([
  [0, '0 Б'],
  [undefined, '0 Б'],
  [1023, '1023 Б'],
  [KB, '1 КБ'],
  [1280, '1.3 КБ'],
  [1536, '1.5 КБ'],
  [10.04 * KB, '10 КБ'],
  [KB ** 2 - 1, '1024 КБ'],
  [KB ** 2, '1 МБ'],
  [KB ** 3, '1 ГБ'],
  [5 * KB ** 4, '5120 ГБ'],
])('%s bytes read %s', (bytes, text) => {
  expect(formatSize(bytes)).toBe(text);
});
