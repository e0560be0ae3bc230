/*
 * Moves a generated file both ways and returns the seconds that each direction took. `own` goes
 * through the file transfer, while `bare` makes the requests and the encryption calls itself, each
 * awaited before the next. Both build their file alike and share one key. `bare` downloads from a
 * URL that it is given, so some upload must have finished before it.
 */
import { QEL2_CHUNK_OVERHEAD, QEL2_CHUNK_PLAIN_SIZE, QEL2_HEADER_BYTES } from '../protocol/limits';
import { releaseDecryptedFile } from '../src/core/crypto/openedFile';
import { systemClock } from '../src/core/native/clock';
import { createMemoryStorage } from '../src/core/native/testing/memoryStorage';
import { createServerAccess } from '../src/core/server/serverAccess';
import { createFileTransfer } from '../src/core/transfer/transfer';

const CHUNK = QEL2_CHUNK_PLAIN_SIZE;
const SEALED_CHUNK = CHUNK + QEL2_CHUNK_OVERHEAD;

const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
const seal = (chunk: ArrayBuffer) => crypto.subtle.encrypt({ name: 'AES-GCM', iv: new Uint8Array(12) }, key, chunk);

/** As large as wanted, from the same few megabytes. */
function makeFile(chunks: number): Blob {
  // Remainders of 251 fit into a byte. The file lists this one Blob again and again, so no array
  // of the whole size is ever filled here.
  const chunk = new Blob([new Uint8Array(CHUNK).map((_, index) => (index * 7919) % 251)]);
  return new Blob(Array.from({ length: chunks }, () => chunk));
}

function signIn(serverUrl: string, token: string) {
  // The browser's `fetch` throws when called as a method of another object, hence the binding to
  // `window`.
  const server = createServerAccess({ storage: createMemoryStorage(), fetch: fetch.bind(window), homeUrl: serverUrl });
  server.setAuthToken(token);
  return server;
}

async function secondsOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return (performance.now() - start) / 1000;
}

export async function own(serverUrl: string, token: string, userId: string, chunks: number) {
  const transfer = createFileTransfer({ server: signIn(serverUrl, token), clock: systemClock });
  const file = makeFile(chunks);
  let url = '';
  const up = await secondsOf(async () => {
    const request = {
      file,
      fileName: 'encrypted.enc',
      roomKey: key,
      userId,
      isDev: false,
      // The transfer is told that the connection is up and never comes back anew; the inner
      // function stands for ending the subscription.
      onReconnect: () => () => {},
      isConnected: () => true,
    };
    url = (await transfer.uploadEncryptedFile(request)).fileUrl;
  });
  const down = await secondsOf(async () => {
    const received = await transfer.downloadAndDecryptFile({ url, roomKey: key, mimeType: 'video/mp4' });
    // Only the size is compared, which costs the measured time next to nothing.
    if (received.size !== file.size) throw new Error('The file is not whole');
    releaseDecryptedFile(received);
  });
  return { up, down, url };
}

/** Nothing but reading, sealing and sending, and the same backwards. */
export async function bare(serverUrl: string, token: string, chunks: number, url: string) {
  const server = signIn(serverUrl, token);
  const file = makeFile(chunks);
  const up = await secondsOf(async () => {
    // `makeFile` yields whole chunks only, so no shorter last one has to be reckoned with.
    const encryptedSize = QEL2_HEADER_BYTES + chunks * SEALED_CHUNK;
    const plan = { fileName: 'x', fileSize: file.size, encryptedSize, totalChunks: chunks, mimeType: 'x/y' };
    const { uploadId } = await server.apiFetch<{ uploadId: string }>('/api/upload/init', plan);
    for (let index = 0; index < chunks; index += 1) {
      const chunk = await file.slice(index * CHUNK, (index + 1) * CHUNK).arrayBuffer();
      // AES-GCM appends a tag of 16 bytes to the ciphertext, so with the 16 bytes in front each
      // body is 32 bytes longer than its chunk.
      const body = new Blob([new Uint8Array(16), await seal(chunk)]);
      const answer = await server.fetch(`/api/upload/chunk/${uploadId}/${index}`, { method: 'PUT', body });
      // An unread answer keeps its request's body alive, and the browser runs out of room for blobs.
      await answer.text();
    }
  });
  // Sealed before the clock starts. The download opens this one piece repeatedly, so the received
  // bytes needn't be put together first.
  const sealed = await seal(new ArrayBuffer(CHUNK));
  const down = await secondsOf(async () => {
    const reader = (await server.fetch(url)).body?.getReader();
    let waiting = 0;
    for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
      waiting += piece.value.length;
      // The network delivers pieces of any size, so their lengths are added up until a sealed
      // chunk is reached. Were that 100 bytes, reads of 60 and 70 would lead to one decryption and
      // leave 30 waiting.
      if (waiting < SEALED_CHUNK) continue;
      waiting -= SEALED_CHUNK;
      await crypto.subtle.decrypt({ name: 'AES-GCM', iv: new Uint8Array(12) }, key, sealed);
    }
  });
  return { up, down };
}
