/*
 * Builds picture headers by hand and checks what `findPictureKind` makes of them: the size it
 * finds, the files it turns down, and the time it takes over hostile ones. Headers are strings
 * with one character per byte, which `find` turns into a buffer as latin1; UTF-8 would make two
 * bytes of `\xff`.
 */
import { expect, it } from 'vitest';
import { findPictureKind } from './pictureKinds';

const word = (value: number) => String.fromCharCode(value >> 8, value & 255);
const littleWord = (value: number) => String.fromCharCode(value & 255, value >> 8);
const wordPair = (value: number) => word(0) + word(value);
const segment = (marker: string, content: string) => `\xff${marker}${word(content.length + 2)}${content}`;
/**
 * A JPEG frame names its height before its width, so 6400 comes first.
 */
const frame = segment('\xc2', `\x08${word(6400)}${word(8192)}\x01`);
const box = (type: string, ...content: string[]) =>
  `${wordPair(content.join('').length + 8)}${type}${content.join('')}`;
const sizeBox = (width: number, height: number) => box('ispe', wordPair(0), wordPair(width), wordPair(height));
const PNG = '\x89PNG\r\n\x1a\n';
const AVIF = box('ftyp', 'avif', wordPair(0), 'avif');

const find = (content: string) => findPictureKind(Buffer.from(content, 'latin1'));

// All claim 8192 × 6400. The first BMP stores the height as -6400, the bytes 00 e7 ff ff; WebP
// stores each side less one, so ff 1f is 8191. In the AVIF, `pitm` picks item 1, which `ipma` ties
// to the second size. The JPEG's 16 profiles take 960,064 bytes, just within
// `PICTURE_START_BYTES`.
it.each([
  ['.png', `${PNG}${wordPair(13)}IHDR${wordPair(8192)}${wordPair(6400)}`],
  ['.gif', `GIF89a${littleWord(8192)}${littleWord(6400)}`],
  ['.bmp', `BM${'\0'.repeat(12)}\x28\0\0\0${littleWord(8192)}\0\0\x00\xe7\xff\xff`], // from the top down
  ['.bmp', `BM${'\0'.repeat(12)}\x0c\0\0\0${littleWord(8192)}${littleWord(6400)}....`],
  ['.webp', `RIFF....WEBPVP8X\x0a${'\0'.repeat(7)}\xff\x1f\0\xff\x18\0`],
  [
    '.avif', // with a small copy of itself
    AVIF +
      box(
        'meta',
        wordPair(0),
        box('pitm', wordPair(0), word(1)),
        box(
          'iprp',
          box('ipco', sizeBox(100, 80), sizeBox(8192, 6400)),
          box('ipma', wordPair(0), wordPair(2), `${word(2)}\x01\x01${word(1)}\x01\x02`),
        ),
      ),
  ],
  // Behind the small copy, the colour profile and the remarks of a camera.
  ['.jpg', `\xff\xd8${segment('\xe1', frame)}${segment('\xe2', 'x'.repeat(60_000)).repeat(16)}\xff${frame}`],
])('finds the size in the header of a %s, case %#', (ending, header) => {
  expect(find(header)).toMatchObject({ ending, pixels: 8192 * 6400 });
});

// 300,000 empty remarks of 4 bytes are 1,200,000 bytes, so the frame lies beyond the 1,048,576
// that are looked at.
it.each([
  ['one that ends before its size', PNG],
  ['a photo without a frame', '\xff\xd8\xff\xd9'],
  ['a photo that hides it behind thousands of remarks', `\xff\xd8${segment('\xfe', '').repeat(300_000)}${frame}`],
  ['an SVG', '<svg width="1" height="1"/>'],
])('takes %s for no picture', (_case, content) => {
  expect(find(content)).toBeUndefined();
});

it.each([
  ['a photo of nothing but 0xFF', '\xff\xd8', '\xff'],
  ['a photo of a million parts', '\xff\xd8', '\xff\xfe\0\x02'],
  ['an AVIF of a million parts', AVIF, box('free')],
  ['an AVIF of a million kinds', '\0\x40\0\0ftypavif', 'mif1'],
  // It once took ten seconds, in which nobody else got an answer.
])('is soon done with %s', (_case, start, filling) => {
  const file = Buffer.concat([Buffer.from(start, 'latin1'), Buffer.alloc(4 * 1024 * 1024, filling, 'latin1')]);
  const begun = performance.now();
  expect(findPictureKind(file)).toBeUndefined();
  expect(performance.now() - begun).toBeLessThan(2000);
});
