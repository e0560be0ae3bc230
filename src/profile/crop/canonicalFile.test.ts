/*
 * Checks how picked files are renamed and retyped by their content, and how they are judged by
 * name when the content tells nothing. The files are built in memory with only as many bytes as
 * the case needs.
 */
import { expect, it } from 'vitest';
import { buildCanonicalFileName, ensureCanonicalImageFile, isImageFileLike } from './canonicalFile';

// A tail of ten characters after the dot is replaced as an extension, while one of eleven stays as
// part of the name.
it.each([
  ['photo.JPEG', '.jpg', 'photo.JPEG'],
  [' photo.png ', '.jpg', 'photo.jpg'],
  ['my.picture', '.png', 'my.png'],
  ['a.0123456789', '.png', 'a.png'],
  ['a.0123456789x', '.png', 'a.0123456789x.png'],
  ['.hidden', '.png', '.hidden.png'],
  ['v1.2/cat', '.gif', 'v1.2/cat.gif'],
  ['  ', '.gif', 'panorama.gif'],
] as const)('"%s" holding %s is named %s', (name, extension, expected) => {
  expect(buildCanonicalFileName(name, extension, 'panorama')).toBe(expected);
});

it('a GIF under the name of a photo gets its own type and keeps its bytes and date', async () => {
  const picked = new File(['GIF89a...'], 'cat.jpg', { type: 'image/jpeg', lastModified: 1234 });
  const { file, isGif } = await ensureCanonicalImageFile(picked);
  expect([file.name, file.type, file.lastModified, isGif]).toEqual(['cat.gif', 'image/gif', 1234, true]);
  expect(await file.text()).toBe('GIF89a...');
  // A file that is already canonical comes back as the same object, not as a copy.
  expect((await ensureCanonicalImageFile(file)).file).toBe(file);
});

it('a file of unknown content stays as it is and is judged by its name', async () => {
  // The capital letters show that the extension is compared without regard to case.
  const picked = new File(['hello'], 'note.GIF');
  const canonical = await ensureCanonicalImageFile(picked);
  expect(canonical).toMatchObject({ format: null, isGif: true, isAnimatedWebp: false });
  expect(canonical.file).toBe(picked);
});

it.each([
  ['scan.BMP', '', true],
  ['scan', 'image/heic', true],
  ['png.txt', 'text/plain', false],
])('%s of type "%s" looks like a picture: %s', (name, type, expected) => {
  expect(isImageFileLike(new File([], name, { type }))).toBe(expected);
});
