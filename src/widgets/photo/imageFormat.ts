export interface ImageFormatInfo {
  ext: '.jpg' | '.png' | '.gif' | '.webp';
  mime: 'image/jpeg' | 'image/png' | 'image/gif' | 'image/webp';
  isGif: boolean;
  isAnimatedWebp: boolean;
}

/** All signatures and flags lie within them. */
const FIRST_BYTES = 64;

/** What a picture really is, whatever its name and type say; null for anything else, unreadable files included. */
export async function detectImageFormatFromBlob(blob: Blob): Promise<ImageFormatInfo | null> {
  try {
    return detectImageFormatFromBytes(new Uint8Array(await blob.slice(0, FIRST_BYTES).arrayBuffer()));
  } catch {
    return null;
  }
}

export function detectImageFormatFromBytes(bytes: Uint8Array): ImageFormatInfo | null {
  const text = String.fromCharCode(...bytes.subarray(0, FIRST_BYTES));
  const still = { isGif: false, isAnimatedWebp: false };

  if (text.startsWith('\xff\xd8\xff')) return { ext: '.jpg', mime: 'image/jpeg', ...still };
  if (text.startsWith('\x89PNG\r\n\x1a\n')) return { ext: '.png', mime: 'image/png', ...still };
  if (/^GIF8[79]a/.test(text)) return { ext: '.gif', mime: 'image/gif', ...still, isGif: true };
  if (text.startsWith('RIFF') && text.startsWith('WEBP', 8))
    return { ext: '.webp', mime: 'image/webp', ...still, isAnimatedWebp: isAnimated(text) };
  return null;
}

/** An extended header has a flag for it; some encoders forget the flag and only write the animation's chunk. */
function isAnimated(webp: string): boolean {
  const flags = webp.startsWith('VP8X', 12) ? webp.charCodeAt(20) : 0;
  return (flags & 2) !== 0 || webp.indexOf('ANIM', 12) > 0;
}

/** Whether it may move: each GIF counts, though some hold a single frame. */
export async function isAnimatedPicture(file: Blob): Promise<boolean> {
  const format = await detectImageFormatFromBlob(file);
  if (format?.mime === 'image/png') return isAnimatedPng(new DataView(await file.arrayBuffer()));
  // An animated AVIF says so where a picture names its kind.
  return format
    ? format.isGif || format.isAnimatedWebp
    : /^.{4}ftyp.*avis/s.test(await file.slice(0, FIRST_BYTES).text());
}

/** The sign stands before the first pixels, behind remarks of any length. */
function isAnimatedPng(file: DataView): boolean {
  const [signature, header, checksum] = [8, 8, 4];
  for (let at = signature; at + header <= file.byteLength; at += header + file.getUint32(at) + checksum) {
    const name = file.getUint32(at + 4);
    if (name === PNG_CHUNK.animation) return true;
    if (name === PNG_CHUNK.pixels) return false;
  }
  return false;
}

/** "acTL" and "IDAT". */
const PNG_CHUNK = { animation: 0x6163544c, pixels: 0x49444154 };

export function isSvgFile({ type, name }: File): boolean {
  return type === 'image/svg+xml' || /\.svg$/i.test(name);
}
