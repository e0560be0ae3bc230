/*
 * Feeds handwritten bytes to the format detection, just enough of each format for its signature
 * and flags. One group names the format, one tells moving pictures from still ones, and the rest
 * must give null instead of an error.
 */
import { expect, it } from 'vitest';
import { detectImageFormatFromBlob, isAnimatedPicture } from './imageFormat';

/**
 * One byte for each character: a Blob made from the string itself would write \x89 or \xff as two
 * bytes of UTF-8.
 */
const bytes = (text: string) => new Blob([Uint8Array.from(text, (sign) => sign.charCodeAt(0))]);
const webp = (chunks: string) => `RIFF\x10\x00\x00\x00WEBP${chunks}`;

// The flags are at byte 20, where 2 means animation. The plain still WebP has a 2 there as well,
// but without the VP8X header it is only image data.
it.each([
  ['a photo', '\xff\xd8\xff\xe0', 'image/jpeg', false],
  ['a drawing', '\x89PNG\r\n\x1a\n', 'image/png', false],
  ['an old GIF', 'GIF87a', 'image/gif', false],
  ['a still WebP', webp('VP8 \x10\x00\x00\x00\x02\x02\x02\x02'), 'image/webp', false],
  ['a still extended WebP', webp('VP8X\x0a\x00\x00\x00\x10\x00\x00\x00'), 'image/webp', false],
  ['an animated WebP', webp('VP8X\x0a\x00\x00\x00\x02\x00\x00\x00'), 'image/webp', true],
  ['an animated WebP without the flag', webp(`VP8X\x0a\x00\x00\x00${'\x00'.repeat(10)}ANIM`), 'image/webp', true],
])('%s', async (_, content, mime, isAnimatedWebp) => {
  expect(await detectImageFormatFromBlob(bytes(content))).toMatchObject({ mime, isAnimatedWebp });
});

/**
 * Each chunk is 65,536 bytes longer than the number given, hence the \x01 in its length field.
 * This puts the next chunk far beyond the first 64 bytes, so it is found only by stepping from
 * length to length; the 4 extra bytes stand for the checksum.
 */
const png = (...chunks: [name: string, length: number][]) =>
  `\x89PNG\r\n\x1a\n${chunks.map(([name, length]) => `\x00\x01${String.fromCharCode(length >> 8, length & 255)}${name}${'\x00'.repeat(65_536 + length + 4)}`).join('')}`;

it.each([
  ['a GIF', 'GIF89a', true],
  ['an animated AVIF', '\x00\x00\x00\x20ftypavis', true],
  ['a still AVIF', '\x00\x00\x00\x20ftypavif\x00\x00\x00\x00avifmif1', false],
  ['an animated PNG behind a long remark', png(['tEXt', 300], ['acTL', 8], ['IDAT', 8]), true],
  ['a still PNG', png(['tEXt', 300], ['IDAT', 8], ['acTL', 8]), false],
  ['a photo', '\xff\xd8\xff\xe0', false],
])('tells whether %s moves', async (_, content, isAnimated) => {
  expect(await isAnimatedPicture(bytes(content))).toBe(isAnimated);
});

it.each([
  ['nothing', ''],
  ['the beginning of a signature', '\x89PNG'],
  ['another RIFF file', 'RIFF\x10\x00\x00\x00WAVEfmt '],
  ['a page', '<html>GIF89a'],
])('%s is no picture', async (_, content) => {
  expect(await detectImageFormatFromBlob(bytes(content))).toBeNull();
});

it('an unreadable file is no picture', async () => {
  // Only the read fails, as with a file that has gone since it was picked; the rejection has to
  // end as null.
  const lost = { slice: () => ({ arrayBuffer: () => Promise.reject(new Error('gone')) }) } as unknown as Blob;
  expect(await detectImageFormatFromBlob(lost)).toBeNull();
});
