import { expect, test } from 'vitest';
import { isEditablePhoto } from './staging';

test.each([
  ['a.gif', 'image/gif', false],
  ['a.png', 'image/svg+xml', false],
  ['a.BMP', 'application/octet-stream', true],
  ['a', 'image/webp', true],
  ['a.heic', 'image/heic', false],
])('%s (%s) can be edited: %s', (name, type, can) => {
  expect(isEditablePhoto(new File([], name, { type }))).toBe(can);
});
