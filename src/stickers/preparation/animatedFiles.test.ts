/*
 * Checks that content outweighs the file name when motion is detected.
 */
import { expect, test } from 'vitest';
import { isAnimatedStickerFile } from './animatedFiles';

/**
 * The flags are byte 20 and `rest` starts at byte 221, so a late 'ANIM' is found by searching the
 * header, with the flags at zero.
 */
const webp = (flags: string, rest = '') => `RIFF\0\0\0\0WEBPVP8X\n\0\0\0${flags}${'\0'.repeat(200)}${rest}`;

test.each([
  ['a.tgs', '\x1f\x8b', true],
  ['a.webm', '\x1aE\xdf\xa3', true],
  ['a.GIF', 'GIF89a', true],
  ['gif-inside.png', 'GIF89a', true],
  ['jpeg-inside.gif', '\xff\xd8\xff', false],
  ['flagged.webp', webp('\x02'), true],
  ['flagged-webp-inside.png', webp('\x02'), true],
  ['late-chunk.webp', webp('\0', 'ANIM'), true],
  ['still.webp', webp('\0'), false],
  ['a.png', '\x89PNG\r\n\x1a\nANIM', false],
  ['empty.webp', '', false],
])('%s', async (name, bytes, animated) => {
  expect(await isAnimatedStickerFile(new File([Buffer.from(bytes, 'latin1')], name))).toBe(animated);
});
