/*
 * Checks that whatever text the storage holds, loading gives a whole number within the bounds, or
 * the usual 55 for what is no number.
 */
import { expect, it } from 'vitest';
import { createMemoryStorage } from '../../../core/native/testing/memoryStorage';
import { storedSensitivity } from './sensitivity';

it.each([
  [null, 55],
  ['громко', 55],
  ['70.4', 70],
  ['9', 10],
  ['96', 95],
])('a stored %j gives %i', (stored, sensitivity) => {
  expect(storedSensitivity({ ...createMemoryStorage(), getItem: () => stored }).load()).toBe(sensitivity);
});
