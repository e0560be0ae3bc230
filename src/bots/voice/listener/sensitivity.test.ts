import { expect, it } from 'vitest';
import { getSavedVadSensitivity } from './sensitivity';

it.each([
  [null, 55],
  ['громко', 55],
  ['70.4', 70],
  ['9', 10],
  ['96', 95],
])('a stored %j gives %i', (stored, sensitivity) => {
  expect(getSavedVadSensitivity({ getItem: () => stored })).toBe(sensitivity);
});
