const HEADER_BYTES = 44;
const SAMPLE_BYTES = 2;

/** One channel of 16-bit samples, the chunks in their order. */
export function encodePcm16ToWavBlob(chunks: readonly Int16Array[], sampleRate = 16_000): Blob {
  const dataBytes = chunks.reduce((sum, chunk) => sum + chunk.length * SAMPLE_BYTES, 0);
  const file = new DataView(new ArrayBuffer(HEADER_BYTES + dataBytes));
  const setText = (offset: number, text: string) =>
    new Uint8Array(file.buffer).set(new TextEncoder().encode(text), offset);

  setText(0, 'RIFF');
  file.setUint32(4, file.byteLength - 8, true);
  setText(8, 'WAVEfmt ');
  file.setUint32(16, 16, true); // size of the format chunk
  file.setUint16(20, 1, true); // PCM
  file.setUint16(22, 1, true); // mono
  file.setUint32(24, sampleRate, true);
  file.setUint32(28, sampleRate * SAMPLE_BYTES, true);
  file.setUint16(32, SAMPLE_BYTES, true);
  file.setUint16(34, 8 * SAMPLE_BYTES, true);
  setText(36, 'data');
  file.setUint32(40, dataBytes, true);

  // Copied whole, in the platform's byte order: like the format, every platform with a browser is little-endian.
  const samples = new Int16Array(file.buffer, HEADER_BYTES);
  let offset = 0;
  for (const chunk of chunks) {
    samples.set(chunk, offset);
    offset += chunk.length;
  }
  return new Blob([file], { type: 'audio/wav' });
}
