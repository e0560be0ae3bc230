/*
 * Pins the text of fmtSize at its edges: unusable input, rounding, and each unit's decimals.
 */
import { expect, test } from 'vitest';
import { fmtSize, MIB } from './sizes';

test.each([
  [Number.NaN, '0 Б'],
  [-5, '0 Б'],
  [1023, '1023 Б'],
  [1536, '2 КБ'],
  [MIB, '1.0 МБ'],
  [5.5 * 1024 * MIB, '5.50 ГБ'],
  [MIB * MIB, '1.00 ТБ'],
])('%d bytes are %s', (bytes, text) => {
  expect(fmtSize(bytes)).toBe(text);
});
