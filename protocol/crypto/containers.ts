import { QEL2_CHUNK_PLAIN_SIZE, QEL2_HEADER_BYTES } from '../limits';
import { type Bytes, randomBytes, subtle } from './platform';

/*
 * Files lie on the server as one of two containers. All numbers are big-endian.
 *
 *   small   "QELE", initialisation vector (12), sealed bytes
 *   large   "QEL2", plain chunk size (4), plain file size (8), then a frame for each chunk:
 *           length of the sealed bytes (4), initialisation vector (12), sealed bytes
 *
 * The index of a chunk is authenticated with it: frames can't be moved, repeated or left out.
 */
export const FILE_MAGIC = 'QELE';
export const QEL2_MAGIC = 'QEL2';

/** What stands before the sealed bytes of a small container, and of each frame of a large one. */
export const HEAD_BYTES = 16;
export const TAG_BYTES = 16;
const MAGIC_BYTES = 4;

/** Head and sealed bytes, apart: whoever sends them joins them without another copy. */
export type Sealed = [head: Bytes, sealed: ArrayBuffer];

export async function encryptFileBlob(roomKey: CryptoKey, content: ArrayBuffer): Promise<Blob> {
  const head = randomBytes(HEAD_BYTES);
  head.set(new TextEncoder().encode(FILE_MAGIC));
  const iv = head.subarray(MAGIC_BYTES);
  const sealed = await subtle().encrypt({ name: 'AES-GCM', iv }, roomKey, content);
  return new Blob([head, sealed], { type: 'application/octet-stream' });
}

export function decryptSmallContainer(roomKey: CryptoKey, head: Bytes, sealed: Bytes): Promise<ArrayBuffer> {
  return subtle().decrypt({ name: 'AES-GCM', iv: head.subarray(MAGIC_BYTES) }, roomKey, sealed);
}

export function encodeQel2Header(fileSize: number): Bytes {
  const header = new Uint8Array(QEL2_HEADER_BYTES);
  header.set(new TextEncoder().encode(QEL2_MAGIC));
  const view = new DataView(header.buffer);
  view.setUint32(4, QEL2_CHUNK_PLAIN_SIZE);
  view.setBigUint64(8, BigInt(fileSize));
  return header;
}

/** The frame of one chunk. */
export async function encryptQel2Chunk(roomKey: CryptoKey, index: number, chunk: BufferSource): Promise<Sealed> {
  const head = randomBytes(HEAD_BYTES);
  new DataView(head.buffer).setUint32(0, chunk.byteLength + TAG_BYTES);
  const iv = head.subarray(MAGIC_BYTES);
  const scheme = { name: 'AES-GCM', iv, additionalData: makeChunkAad(index) };
  return [head, await subtle().encrypt(scheme, roomKey, chunk)];
}

export function decryptQel2Frame(roomKey: CryptoKey, index: number, iv: Bytes, sealed: Bytes): Promise<ArrayBuffer> {
  return subtle().decrypt({ name: 'AES-GCM', iv, additionalData: makeChunkAad(index) }, roomKey, sealed);
}

function makeChunkAad(index: number): Bytes {
  const aad = new Uint8Array(4);
  new DataView(aad.buffer).setUint32(0, index);
  return aad;
}
