/*
 * Checks which files count as editable photos, by type and name, and how a misleading name is
 * changed for sending.
 */
import { expect, test } from 'vitest';
import { isEditablePhoto, nameFile } from './staging';

test.each([
  ['a.gif', 'image/gif', false],
  ['a.png', 'image/svg+xml', false],
  ['a.BMP', 'application/octet-stream', true],
  ['a', 'image/webp', true],
  ['a.heic', 'image/heic', false],
])('%s (%s) can be edited: %s', (name, type, can) => {
  expect(isEditablePhoto(new File([], name, { type }))).toBe(can);
});

test('a file is sent under the name that it seems to have', () => {
  // U+202E reverses how the rest is displayed, so `fdp.exe` would look like `exe.pdf`.
  const named = nameFile(new File(['abc'], 'отчёт\u202efdp.exe', { type: 'a/b' }), 0);
  expect([named.name, named.type, named.size]).toEqual(['отчётfdp.exe', 'a/b', 3]);
});
