/*
 * Compares encoded files with the exact bytes or header fields expected.
 */
import { expect, it } from 'vitest';
import { encodePcm16ToWavBlob } from './wav';

const hexOf = async (file: Blob) => Buffer.from(await file.arrayBuffer()).toString('hex');

it('writes the header and the chunks in their order, also views of a larger buffer', async () => {
  // The second view starts 2 bytes into its buffer, and the 9 before it must not appear.
  const file = encodePcm16ToWavBlob([Int16Array.of(1, -2), Int16Array.of(9, -32_768).subarray(1)]);
  // Little-endian: 2a is 42, the file's 50 bytes less 8, and 06 counts the bytes of three samples.
  const header = '52494646 2a000000 57415645 666d7420 10000000 0100 0100 803e0000 007d0000 0200 1000 64617461 06000000';
  expect(await hexOf(file)).toBe(`${header} 0100 feff 0080`.replaceAll(' ', ''));
  expect(file.type).toBe('audio/wav');
});

it('names another rate, and is a bare header without sound', async () => {
  const file = Buffer.from(await encodePcm16ToWavBlob([], 8000).arrayBuffer());
  expect([file.length, file.readUInt32LE(24), file.readUInt32LE(28), file.readUInt32LE(40)]).toEqual([
    44, 8000, 16_000, 0,
  ]);
});
