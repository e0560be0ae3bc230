/*
 * Builds the smallest headers that name a picture of 8192 by 6400 and checks that `countPixels`
 * finds the size in each format. A second table covers files that name no size or bury it too
 * deep.
 */
import { expect, it } from 'vitest';
import { countPixels } from './countPixels';

const word = (value: number) => String.fromCharCode(value >> 8, value & 255);
const littleWord = (value: number) => String.fromCharCode(value & 255, value >> 8);
const wordPair = (value: number) => word(0) + word(value);
/**
 * The length counts its own two bytes, hence the 2.
 */
const segment = (marker: string, content: string) => `\xff${marker}${word(content.length + 2)}${content}`;
const frame = segment('\xc2', `\x08${word(6400)}${word(8192)}\x01`);

// Some formats store the size less one: in VP8X `\xff\x1f\0` is 8191, read as 8192. The first BMP
// has a height of -6400. In the last JPEG 9000 zeros fill more than two pieces of 4096 bytes, so
// the search has to go on across pieces without a marker.
it.each([
  ['.png', `\x89PNG\r\n\x1a\n${wordPair(13)}IHDR${wordPair(8192)}${wordPair(6400)}`],
  ['.gif', `GIF89a${littleWord(8192)}${littleWord(6400)}`],
  ['.bmp', `BM${'\0'.repeat(12)}\x28\0\0\0${littleWord(8192)}\0\0\x00\xe7\xff\xff`], // from the top down
  ['.bmp', `BM${'\0'.repeat(12)}\x0c\0\0\0${littleWord(8192)}${littleWord(6400)}`],
  ['.webp', `RIFF....WEBPVP8X${'\0'.repeat(8)}\xff\x1f\0\xff\x18\0`],
  ['.webp', `RIFF....WEBPVP8 ${'\0'.repeat(10)}${littleWord(8192)}${littleWord(6400)}`],
  ['.webp', `RIFF....WEBPVP8L${'\0'.repeat(4)}\x2f\xff\xdf\x3f\x06`],
  [
    '.avif',
    `....ftypavif${'.'.repeat(99)}ispe\0\0\0\0${wordPair(100)}${wordPair(80)}....ispe\0\0\0\0${wordPair(8192)}${wordPair(6400)}`,
  ],
  ['.jpg', `\xff\xd8${segment('\xe1', frame)}${segment('\xc4', 'table')}junk\xff\xff${frame.slice(1)}`],
  ['.jpg', `\xff\xd8${segment('\xfe', 'x'.repeat(60_000)).repeat(20)}${'\0'.repeat(9000)}${frame}`],
])('finds the size in the header of a %s, case %#', async (ending, header) => {
  // Latin-1 turns each character into one byte, so the escapes arrive unchanged.
  const file = Buffer.from(header, 'latin1');
  expect(await countPixels(ending, async (at, length) => file.subarray(at, at + length))).toBe(8192 * 6400);
});

// The cut PNG makes the read at byte 16 throw a `RangeError`, which becomes 0. The 5000 empty
// remarks exceed the 1000 segments that are followed, and the answer is infinity, so a limit on
// pixels would refuse the file.
it.each([
  ['one that ends before it', '\x89PNG\r\n\x1a\n', '.png', 0],
  ['a photo without a frame', '\xff\xd8\xff\xd9', '.jpg', 0],
  [
    'one that hides it behind thousands of remarks',
    `\xff\xd8${segment('\xfe', '').repeat(5000)}${frame}`,
    '.jpg',
    Infinity,
  ],
])('%s', async (_case, content, ending, pixels) => {
  const file = Buffer.from(content, 'latin1');
  expect(await countPixels(ending, async (at, length) => file.subarray(at, at + length))).toBe(pixels);
});
