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

/** Received SVG pictures are shown from `createSvgAddress`: their file bears no type that a picture could use. */
export function isSvgPicture(named: string): boolean {
  return typeName(named) === SVG_TYPE;
}

/** The page makes and parses a "data:" address in one go, so a large one would freeze it. */
export const MAX_SVG_ADDRESS_BYTES = 2 * 1024 * 1024;

/** A "data:" address: scripts in it belong to nobody, and browsers refuse to open it as a page. */
export async function createSvgAddress(picture: Blob): Promise<string> {
  return `data:${SVG_TYPE};base64,${toBase64(new Uint8Array(await picture.arrayBuffer()))}`;
}

/** Without parameters such as the codecs of a recording. */
export function typeName(named: string): string {
  return (named.split(';')[0] ?? '').trim().toLowerCase();
}
