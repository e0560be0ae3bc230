import { GifByteSink } from './GifByteSink';

const MAX_CODE_SIZE = 12;
const MAX_CODES = 1 << MAX_CODE_SIZE;
const HASH_BITS = 13;
const HASH_SLOTS = 1 << HASH_BITS;
/** Not 0: that is the key of index 0 following index 0, the most common pair of all. */
const EMPTY_SLOT = -1;
const MAX_SUB_BLOCK = 255;
/** Copying goes by whole words, which reach up to this many bytes beyond a string. */
const SLACK = 8;

/** The decoder's table. All calls share it: each runs to its end and reads only entries that it wrote. */
const starts = new Int32Array(MAX_CODES);
const lengths = new Uint16Array(MAX_CODES);

/** Gives at least that many bytes, of any content. */
export type Allocate = (length: number) => Uint8Array;

/**
 * Exactly `pixelCount` palette indices; from where the stream ends or is damaged, they are 0.
 *
 * The string of every code has been output before, so the table only keeps where, and how long it is. The single
 * indices are put in front of the output: then every code is the same copy, without a branch to mispredict.
 */
export function lzwDecode(
  minCodeSize: number,
  stream: Uint8Array,
  pixelCount: number,
  allocate: Allocate = (length) => new Uint8Array(length),
): Uint8Array {
  if (minCodeSize < 1 || minCodeSize >= MAX_CODE_SIZE) return new Uint8Array(pixelCount);

  const clearCode = 1 << minCodeSize;
  const endCode = clearCode + 1;
  const outputEnd = clearCode + pixelCount;
  const output = allocate(outputEnd + MAX_CODES + SLACK);
  const outputWords = new DataView(output.buffer, output.byteOffset);
  const inputWords = new DataView(stream.buffer, stream.byteOffset);
  for (let root = 0; root < clearCode; root += 1) {
    output[root] = root;
    starts[root] = root;
    lengths[root] = 1;
  }

  const bitCount = stream.length * 8;
  const lastWord = stream.length - 4;
  let bitsRead = 0;
  let written = clearCode;
  let nextCode = endCode + 1;
  let codeSize = minCodeSize + 1;
  let length = 0;

  while (written < outputEnd && bitsRead + codeSize <= bitCount) {
    const at = bitsRead >> 3;
    const word = at <= lastWord ? inputWords.getInt32(at, true) : readLastBytes(stream, at);
    const code = (word >> (bitsRead & 7)) & ((1 << codeSize) - 1);
    bitsRead += codeSize;
    if (code === clearCode) {
      nextCode = endCode + 1;
      codeSize = minCodeSize + 1;
      length = 0;
      continue;
    }

    // The new entry is the previous string and the index after it. It comes first, as this very code may name it.
    if (length > 0 && nextCode < MAX_CODES) {
      starts[nextCode] = written - length;
      lengths[nextCode++] = length + 1;
      if (nextCode === 1 << codeSize && codeSize < MAX_CODE_SIZE) codeSize += 1;
    }
    if (code === endCode || code >= nextCode) break;

    const start = starts[code] as number;
    length = lengths[code] as number;
    outputWords.setInt32(written, outputWords.getInt32(start, true), true);
    outputWords.setInt32(written + 4, outputWords.getInt32(start + 4, true), true);
    for (let copied = 8; copied < length; copied += 4) {
      outputWords.setInt32(written + copied, outputWords.getInt32(start + copied, true), true);
    }
    // The newest entry ends with the first index of this very copy, which was not there yet when it was read.
    if (start + length > written) output[written + length - 1] = output[start] as number;
    written += length;
  }
  return output.fill(0, written, outputEnd).subarray(clearCode, outputEnd);
}

function readLastBytes(stream: Uint8Array, start: number): number {
  return stream.subarray(start).reduceRight((word, byte) => (word << 8) | byte, 0);
}

/** The compressed indices as sub-blocks with their terminator, without the byte that names the minimum code size. */
export function lzwEncode(indices: Uint8Array, minCodeSize: number): Uint8Array {
  const rootSize = Math.max(2, minCodeSize);
  const clearCode = 1 << rootSize;
  const endCode = clearCode + 1;
  const keys = new Int32Array(HASH_SLOTS).fill(EMPTY_SLOT);
  const codes = new Uint16Array(HASH_SLOTS);
  const packed = new GifByteSink(Math.max(512, indices.length >> 1));
  let nextCode = endCode + 1;
  let codeSize = rootSize + 1;
  let bits = 0;
  let bitCount = 0;

  function write(code: number): void {
    bits |= code << bitCount;
    for (bitCount += codeSize; bitCount >= 8; bitCount -= 8) {
      packed.pushByte(bits);
      bits >>= 8;
    }
  }

  write(clearCode);
  let current = indices[0] ?? 0;
  for (let position = 1; position < indices.length; position += 1) {
    const index = indices[position] as number;
    const key = (current << 8) | index;
    let slot = Math.imul(key, 2654435761) >>> (32 - HASH_BITS);
    while (keys[slot] !== EMPTY_SLOT && keys[slot] !== key) slot = (slot + 1) % HASH_SLOTS;
    if (keys[slot] === key) {
      current = codes[slot] as number;
      continue;
    }

    write(current);
    current = index;
    keys[slot] = key;
    codes[slot] = nextCode++;
    if (nextCode > 1 << codeSize) codeSize += 1;
    if (nextCode === MAX_CODES) {
      write(clearCode);
      keys.fill(EMPTY_SLOT);
      nextCode = endCode + 1;
      codeSize = rootSize + 1;
    }
  }
  if (indices.length > 0) write(current);
  // A reader adds one more entry for that last code, and may then expect a wider end code.
  if (nextCode === 1 << codeSize) codeSize += 1;
  write(endCode);
  if (bitCount > 0) packed.pushByte(bits);
  return toSubBlocks(packed.toUint8Array());
}

function toSubBlocks(bytes: Uint8Array): Uint8Array {
  const blocks = new GifByteSink(bytes.length + Math.ceil(bytes.length / MAX_SUB_BLOCK) + 1);
  for (let start = 0; start < bytes.length; start += MAX_SUB_BLOCK) {
    const block = bytes.subarray(start, start + MAX_SUB_BLOCK);
    blocks.pushByte(block.length);
    blocks.pushBytes(block);
  }
  blocks.pushByte(0);
  return blocks.toUint8Array();
}
