/*
 * Holds the LZW coder to exact bytes, and the decoder to exact pixels for code streams packed by
 * hand. Some streams are damaged: there the pixels that can't be read must come out as 0.
 */
import { expect, it } from 'vitest';
import { lzwDecode, lzwEncode } from './lzw';

/** Codes with their widths in bits, packed as in a GIF. */
function pack(...codes: [code: number, size: number][]): Uint8Array {
  const bits = codes.flatMap(([code, size]) => Array.from({ length: size }, (_, bit) => (code >> bit) & 1));
  return Uint8Array.from({ length: Math.ceil(bits.length / 8) }, (_, byte) =>
    bits.slice(byte * 8, byte * 8 + 8).reduce((sum, bit, place) => sum | (bit << place), 0),
  );
}

it('finds the pair of two zeros again, and widens the end code as a reader will expect it', () => {
  // The codes are 4, 0, 6 and 0 at three bits, then 5 at four, as the last 0 brings the reader's
  // next free code to 8.
  expect([...lzwEncode(new Uint8Array(4), 2)]).toEqual([0x02, 0x84, 0x51, 0x00]);
});

// At size 2, code 4 clears, 5 ends and 6 is the first free one. In the first case 6 arrives while
// it is being defined as 1 and its own first index, so it stands for 1, 1.
it.each([
  ['a code that is being defined', 2, pack([4, 3], [1, 3], [6, 3], [2, 3]), [1, 1, 1, 2]],
  ['more output than pixels', 2, pack([1, 3], [6, 3], [7, 3]), [1, 1, 1, 1]],
  ['an early end code', 2, pack([1, 3], [5, 3], [2, 3]), [1, 0, 0, 0]],
  ['a stream that stops', 2, pack([1, 3], [2, 3]), [1, 2, 0, 0]],
  ['a code beyond the table', 2, pack([1, 3], [7, 3], [2, 3]), [1, 0, 0, 0]],
  ['a table code right after a clear', 2, pack([1, 3], [2, 3], [4, 3], [6, 3], [3, 3]), [1, 2, 0, 0]],
  ['an impossible code size', 12, pack([1, 13], [1, 13]), [0, 0, 0, 0]],
])('decodes %s', (_, minCodeSize, stream, pixels) => {
  expect([...lzwDecode(minCodeSize, stream, 4)]).toEqual(pixels);
});

it('goes on with a full table until a clear code comes', () => {
  // Each root after the first adds an entry, from 2050 for the pair 0, 1 up to 4095 for 2045,
  // 2046. Then the table is full, and both must still be found.
  const roots = Array.from({ length: 2100 }, (_, index): [number, number] => [index % 251, 12]);
  const pixels = lzwDecode(11, pack(...roots, [4095, 12], [2050, 12]), 2104);
  expect([...pixels.subarray(2100)]).toEqual([2045 % 251, 2046 % 251, 0, 1]);
});
