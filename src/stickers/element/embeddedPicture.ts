/** A multiple of 4, and room for the metadata that a JPEG may have in front of its size. */
const HEADER_CHARACTERS = 128 * 1024;

/**
 * How many pixels a picture in a `data:` address has once it is decoded, read from its header.
 * Infinity for whatever can't be measured: anything but PNG, WebP and JPEG in base64.
 */
export function embeddedPixels(address: string): number {
  const prefix = /^data:image\/[\w.+-]+;base64,/.exec(address)?.[0];
  if (!prefix) return Infinity;
  try {
    const text = atob(address.slice(prefix.length, prefix.length + HEADER_CHARACTERS));
    const bytes = new DataView(Uint8Array.from(text, (character) => character.charCodeAt(0)).buffer);
    if (text.startsWith('\x89PNG') && text.startsWith('IHDR', 12)) return bytes.getUint32(16) * bytes.getUint32(20);
    if (text.startsWith('RIFF')) return webpPixels(bytes, text.slice(12, 16));
    if (text.startsWith('\xff\xd8')) return jpegPixels(bytes);
  } catch {
    // Not base64, or the header is cut off.
  }
  return Infinity;
}

function webpPixels(bytes: DataView, firstChunk: string): number {
  const readBits = (offset: number, count: number, skip = 0) => (bytes.getUint32(offset, true) >>> skip) % 2 ** count;
  if (firstChunk === 'VP8X') return (readBits(24, 24) + 1) * (readBits(27, 24) + 1);
  if (firstChunk === 'VP8L') return (readBits(21, 14) + 1) * (readBits(21, 14, 14) + 1);
  return firstChunk === 'VP8 ' ? readBits(26, 14) * readBits(28, 14) : Infinity;
}

/** Walks the segments up to the frame header. A decoder would skip stray bytes, which could hide another header. */
function jpegPixels(bytes: DataView): number {
  for (let offset = 2; ; offset += 2 + bytes.getUint16(offset + 2)) {
    const marker = bytes.getUint16(offset);
    if (marker >= 0xffc0 && marker <= 0xffc2) return bytes.getUint16(offset + 5) * bytes.getUint16(offset + 7);
    const isTableOrNote = marker === 0xffc4 || (marker >= 0xffdb && marker <= 0xfffe);
    if (!isTableOrNote) return Infinity;
  }
}
