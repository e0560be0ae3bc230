/*
 * Checks which type a received file may bear and which SVG pictures may be shown. Names that are
 * malformed or stand for live documents must fall back to the unknown type, and a drawing must
 * either load as an image or yield null.
 */
import { expect, it } from 'vitest';
import { createSvgAddress, sanitizeDecryptedMime } from './fileTypes';

const UNKNOWN = 'application/octet-stream';

it.each([
  ['audio/webm; codecs=opus', 'audio/webm'],
  [' image/PNG ', 'image/png'],
  ['application/vnd.ms-excel', 'application/vnd.ms-excel'],
  ['', UNKNOWN],
  ['png', UNKNOWN],
  ['🔒 Вид/файла', UNKNOWN],
  // Opened from an object address, all of these would run as the app.
  ['text/html', UNKNOWN],
  ['Text/HTML; charset=utf-8', UNKNOWN],
  ['text/html (remark)', UNKNOWN],
  ['text/html,x', UNKNOWN],
  ['text/xsl', UNKNOWN],
  ['text/xml', UNKNOWN],
  ['application/xhtml+xml', UNKNOWN],
  ['image/svg+xml', UNKNOWN],
])('a received file called %j bears the type %j', (named, expected) => {
  expect(sanitizeDecryptedMime(named)).toBe(expected);
});

it('SVG pictures can still be seen', async () => {
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="9"></svg>';
  const image = new Image();
  image.src = (await createSvgAddress(new Blob([picture], { type: UNKNOWN }), 'image/SVG+xml; charset=utf-8')) ?? '';
  await image.decode();
  expect([image.naturalWidth, image.naturalHeight]).toEqual([7, 9]);
});

const PLAIN = '<svg xmlns="http://www.w3.org/2000/svg"/>';
/**
 * The byte order mark is not valid UTF-8, so with it decoding already fails. Without it, each
 * letter is an ASCII byte beside a zero byte, which decodes well, so `isPlainSvg` has to refuse
 * it.
 */
const inUtf16 = (text: string) => new Uint16Array([0xfeff, ...Array.from(text, (letter) => letter.charCodeAt(0))]);
/**
 * The second byte of gzip data, 0x8b, can't follow the first in UTF-8, so the strict decoder
 * throws.
 */
const compressed = () => new Response(new Blob([PLAIN]).stream().pipeThrough(new CompressionStream('gzip'))).blob();

it.each<[string, () => BlobPart | Promise<BlobPart>]>([
  ['compressed', compressed],
  ['in another encoding', () => inUtf16(PLAIN)],
  ['in another encoding, without saying so', () => inUtf16(PLAIN).slice(1)],
  ['huge', () => PLAIN + ' '.repeat(1024 * 1024)],
  ['empty', () => ''],
])('a drawing that is %s stays a file', async (_, make) => {
  expect(await createSvgAddress(new Blob([await make()]), 'image/svg+xml')).toBeNull();
});
