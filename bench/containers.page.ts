import { encodeQel2Header, encryptQel2Chunk } from '../protocol/crypto/containers';
import { QEL2_CHUNK_PLAIN_SIZE } from '../protocol/limits';
import { decryptFileResponse } from '../src/core/crypto/arrivingFile';
import { releaseDecryptedFile } from '../src/core/crypto/openedFile';
import { compareSpeed } from './compareSpeed';

/** About what a network delivers at once. */
const PIECE_BYTES = 256 * 1024;

const chunk = new Uint8Array(QEL2_CHUNK_PLAIN_SIZE).map((_, index) => (index * 7919) % 251);
const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);

export async function encryptBare(chunks: number): Promise<void> {
  for (let index = 0; index < chunks; index += 1) {
    const iv = crypto.getRandomValues(new Uint8Array(12));
    await crypto.subtle.encrypt({ name: 'AES-GCM', iv, additionalData: new Uint8Array(4) }, key, chunk);
  }
}

export function encrypting(chunks: number): Promise<number> {
  return compareSpeed({
    async own() {
      for (let index = 0; index < chunks; index += 1) await encryptQel2Chunk(key, index, chunk);
    },
    bare: () => encryptBare(chunks),
  });
}

export async function decrypting(chunks: number): Promise<number> {
  const frames = await Promise.all(Array.from({ length: chunks }, (_, index) => encryptQel2Chunk(key, index, chunk)));
  return compareSpeed({
    async own() {
      const file = await decryptFileResponse(key, new Response(deliver(chunks, frames)), 'video/mp4');
      if (file.size !== chunks * chunk.length) throw new Error('The file is not whole');
      releaseDecryptedFile(file);
    },
    async bare() {
      for (const [index, [head, sealed]] of frames.entries()) {
        const additionalData = new Uint8Array([0, 0, 0, index]);
        await crypto.subtle.decrypt({ name: 'AES-GCM', iv: head.subarray(4), additionalData }, key, sealed);
      }
    },
  });
}

/** Seals a file and opens it again, with the container outside the page as it would be on a server. */
export async function thereAndBack(chunks: number): Promise<void> {
  const container = [new Blob([encodeQel2Header(chunks * chunk.length)])];
  for (let index = 0; index < chunks; index += 1) {
    container.push(new Blob(await encryptQel2Chunk(key, index, chunk)));
  }
  releaseDecryptedFile(await decryptFileResponse(key, new Response(new Blob(container)), 'video/mp4'));
}

function deliver(chunks: number, frames: [Uint8Array, ArrayBuffer][]): ReadableStream<Uint8Array> {
  function* pieces() {
    yield encodeQel2Header(chunks * chunk.length);
    for (const [head, sealed] of frames) {
      yield head;
      for (let start = 0; start < sealed.byteLength; start += PIECE_BYTES) {
        yield new Uint8Array(sealed, start, Math.min(PIECE_BYTES, sealed.byteLength - start));
      }
    }
  }
  const source = pieces();
  return new ReadableStream({
    pull(controller) {
      const { done, value } = source.next();
      if (done) controller.close();
      else controller.enqueue(value);
    },
  });
}
