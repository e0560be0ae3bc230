/** The whole stream, or null as soon as it proves longer: whatever loads without a tap has a bound. */
export async function readWithinLimit(
  stream: ReadableStream<Uint8Array<ArrayBuffer>>,
  maxBytes: number,
  type = '',
  onBytes?: (count: number) => void,
): Promise<Blob | null> {
  const reader = stream.getReader();
  const chunks: BlobPart[] = [];
  let size = 0;
  for (let next = await reader.read(); !next.done; next = await reader.read()) {
    size += next.value.length;
    onBytes?.(next.value.length);
    if (size > maxBytes) {
      await reader.cancel();
      return null;
    }
    chunks.push(next.value);
  }
  return new Blob(chunks, { type });
}
