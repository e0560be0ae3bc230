import { toBase64 } from '../../../protocol/crypto/encoding';

export const UNKNOWN_TYPE = 'application/octet-stream';
const SVG_TYPE = 'image/svg+xml';

/** Browsers take "text/html (any remark)" for a page, so nothing but a plain name may pass. */
const PLAIN_TYPE = /^[\w!#$&^.+-]+\/[\w!#$&^.+-]+$/;

/** Opened from an object address, a document of these types would run as this very app. */
const LIVE_TYPE = /^text\/(html|xsl)$|[/+]xml$/;

/** The type that a received file may bear, whatever its sender named. */
export function sanitizeDecryptedMime(named: string): string {
  const type = typeName(named);
  return PLAIN_TYPE.test(type) && !LIVE_TYPE.test(type) ? type : UNKNOWN_TYPE;
}

/** More than plain drawings need, and little enough to check and to show at once. */
const MAX_SVG_BYTES = 256 * 1024;

/**
 * Where a received SVG picture can be seen, or null for a file that is none or might freeze the page: that one bears
 * no type that a picture could use, so it stays a file to tap. In a "data:" address scripts belong to nobody, and
 * browsers refuse to open it as a page.
 */
export async function createSvgAddress(file: Blob, named: string): Promise<string | null> {
  if (typeName(named) !== SVG_TYPE || file.size > MAX_SVG_BYTES) return null;
  const bytes = new Uint8Array(await file.arrayBuffer());
  const text = readUtf8(bytes);
  // Few people ever receive a drawing.
  const { isPlainSvg } = await import('./plainSvg');
  return text && isPlainSvg(text) ? `data:${SVG_TYPE};base64,${toBase64(bytes)}` : null;
}

/** Null for anything else, such as compressed drawings. */
function readUtf8(bytes: Uint8Array): string | null {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return null;
  }
}

/** Without parameters such as the codecs of a recording. */
export function typeName(named: string): string {
  return (named.split(';')[0] ?? '').trim().toLowerCase();
}
