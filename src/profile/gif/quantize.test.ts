/*
 * Runs the quantizer on one-row pictures and measures how far each opaque pixel's palette entry
 * lies from its original colour.
 */
import { expect, it } from 'vitest';
import { quantizeRgbaToPalette } from './quantize';

/**
 * Alpha 127 is the highest that still counts as transparent; the reds use 128, the lowest opaque
 * value.
 */
const HOLE = [9, 9, 9, 127];
const reds = (count: number) => Array.from({ length: count }, (_, red) => [red, 0, 0, 128]);

function quantize(pixels: number[][]) {
  const result = quantizeRgbaToPalette(Uint8Array.from(pixels.flat()), pixels.length, 1);
  const errors = pixels.flatMap((pixel, at) => {
    const index = result.indices[at] as number;
    // Holes are recognised by reference, so a test must pass this very array and not a copy of it.
    expect(index === result.transparentIndex).toBe(pixel === HOLE);
    const entry = [...result.palette.subarray(index * 3, index * 3 + 3)];
    return pixel === HOLE ? [] : entry.map((value, channel) => Math.abs(value - (pixel[channel] as number)));
  });
  return { ...result, worstError: Math.max(0, ...errors) };
}

it.each([
  ['one colour', reds(1), 1, -1],
  ['two colours and a hole', [HOLE, ...reds(2)], 2, 2],
  ['255 colours and a hole', [...reds(255), HOLE], 8, 255],
  ['nothing but holes', [HOLE, HOLE], 2, 0],
])('keeps %s exactly', (_, pixels, colorBits, transparentIndex) => {
  const result = quantize(pixels);
  expect(result).toMatchObject({ colorBits, transparentIndex, worstError: 0 });
  expect(result.palette).toHaveLength(3 * 2 ** colorBits);
});

it('stops splitting when every box holds one bin', () => {
  // 256 colours are too many to keep exactly. Their reds fill 32 bins of 8 levels, hence 5 bits;
  // levels 0 to 7 average to 4, which is 4 away from 0.
  expect(quantize(reds(256))).toMatchObject({ colorBits: 5, worstError: 4 });
});

it('reduces a gradient to near colours and leaves an entry for its holes', () => {
  const gradient = Array.from({ length: 4096 }, (_, at) => [(at % 64) * 4, 200, (at >> 6) * 4, 255]);
  const result = quantize([...gradient, HOLE]);
  expect(result).toMatchObject({ colorBits: 8, transparentIndex: 255 });
  expect(result.worstError).toBeLessThanOrEqual(16);
});
