/*
 * Checks that extension, canonical type and animation agree for the same type and name.
 */
import { expect, it } from 'vitest';
import { getStickerExtFromMime, getStickerMimeFromExtOrType, isAnimatedSticker } from './formats';

// WebP is tried before GIF, on type and name alike, so "image/gif" with a .WEBP name is webp. In
// the last row "gif" follows the ";" and the "?", where it doesn't count.
it.each([
  ['application/Lottie+json', 'a.png', 'tgs', 'application/x-tgsticker', true],
  ['video/mp4; codecs=x', '', 'webm', 'video/webm', true],
  ['image/gif', '/a.WEBP?pack=1', 'webp', 'image/webp', false],
  ['', 'a.gif ', 'gif', 'image/gif', true],
  [null, 'a.JPEG', 'jpg', 'image/jpeg', false],
  ['image/png; name=gif', '/a?b.gif', 'png', 'image/png', false],
])('reads %s named "%s" as %s', (mime, name, extension, canonical, isAnimated) => {
  expect(getStickerExtFromMime(mime, name)).toBe(extension);
  expect(getStickerMimeFromExtOrType(mime, name)).toBe(canonical);
  expect(isAnimatedSticker({ mimeType: mime, imageUrl: name })).toBe(isAnimated);
  expect(isAnimatedSticker({ fileMime: mime, fileName: name })).toBe(isAnimated);
});
