/**
 * Makes test files whose bytes follow from their size alone, and checks a file by generating the
 * same bytes again and comparing.
 */
const PERIOD = 251;

/** A file whose every byte is known on both sides. */
export function makeFile(size: number): Blob {
  return new Blob([makeBytes(size)], { type: 'application/x-blueprint' });
}

export async function isWhole(file: Blob | undefined, size: number): Promise<boolean> {
  const bytes = new Uint8Array((await file?.arrayBuffer()) ?? []);
  const expected = makeBytes(size);
  return bytes.length === size && bytes.every((byte, index) => byte === expected[index]);
}

function makeBytes(size: number) {
  const bytes = new Uint8Array(size);
  for (let index = 0; index < Math.min(size, PERIOD); index += 1) bytes[index] = (index * 7919 + size) % PERIOD;
  // Doubles the filled part each round, 251, 502, 1004 and so on; `copyWithin` stops at the
  // array's end.
  for (let filled = PERIOD; filled < size; filled *= 2) bytes.copyWithin(filled, 0, filled);
  return bytes;
}
