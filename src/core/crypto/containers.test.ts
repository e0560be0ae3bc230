/*
 * Checks how sealed containers are built and opened, with Node's own cipher as a second reader of
 * the stored form. Helpers seal random content as a small container or as a header with frames,
 * then hand it over in one buffer or as a stream cut into pieces. Contents, damage and absent keys
 * are tried both ways, so that how the bytes arrive can't change the outcome. The queue for
 * arriving bytes is tested by itself at the end.
 */
import { createDecipheriv, randomBytes } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import { encodeQel2Header, encryptFileBlob, encryptQel2Chunk } from '../../../protocol/crypto/containers';
import { QEL2_CHUNK_PLAIN_SIZE } from '../../../protocol/limits';
import { decryptFileBuffer, decryptFileResponse } from './arrivingFile';
import { StreamByteQueue } from './byteQueue';

const DAMAGED = 'Файл повреждён или загружен не полностью';
const UNAVAILABLE = 'Файл недоступен на этом устройстве';

const rawKey = randomBytes(32);
const importKey = (raw: Uint8Array<ArrayBuffer>) =>
  crypto.subtle.importKey('raw', raw, 'AES-GCM', false, ['encrypt', 'decrypt']);
const key = await importKey(new Uint8Array(rawKey));
const otherKey = await importKey(new Uint8Array(32));

/**
 * Copies first, because a small Buffer may be a view into a larger shared pool, and its own buffer
 * would bring foreign bytes along.
 */
async function sealSmall(content: Buffer): Promise<Buffer> {
  return Buffer.from(await (await encryptFileBlob(key, new Uint8Array(content).buffer)).arrayBuffer());
}

/** A large container as its header and frames. */
async function sealLarge(content: Buffer, chunkSize = QEL2_CHUNK_PLAIN_SIZE): Promise<Buffer[]> {
  // The header names the default chunk size whatever chunkSize is: with 7000, 50,000 bytes become
  // seven frames of 7000 and one of 1000 under a header that says 4,194,304.
  const parts = [Buffer.from(encodeQel2Header(content.length))];
  for (let start = 0; start < content.length; start += chunkSize) {
    const chunk = new Uint8Array(content.subarray(start, start + chunkSize));
    const [head, sealed] = await encryptQel2Chunk(key, parts.length - 1, chunk);
    parts.push(Buffer.concat([head, Buffer.from(sealed)]));
  }
  return parts;
}

function respond(container: Buffer, pieceSize: number, headers: Record<string, string> = {}): Response {
  let start = 0;
  const body = new ReadableStream<Uint8Array>({
    pull(controller) {
      if (start >= container.length) return controller.close();
      controller.enqueue(new Uint8Array(container.subarray(start, start + pieceSize)));
      start += pieceSize;
    },
  });
  return new Response(body, { headers });
}

async function contentOf(file: Blob | Promise<Blob>): Promise<Buffer> {
  return Buffer.from(await (await file).arrayBuffer());
}

const openBuffer = (container: Buffer, roomKey: CryptoKey | null = key) =>
  decryptFileBuffer(roomKey, new Uint8Array(container).buffer, 'image/png');

/** Stored files depend on the form: it is opened here without the code that reads it. */
describe('the stored form', () => {
  // In both forms the nonce is bytes 4 to 15 of the head: behind the four letters of a small file,
  // or behind the length of a frame. The last 16 bytes are the tag, and `final` throws unless it
  // fits the key, the content and the additional data.
  function open(head: Buffer, sealed: Buffer, aad?: Buffer): Buffer {
    const decipher = createDecipheriv('aes-256-gcm', rawKey, head.subarray(4, 16));
    if (aad) decipher.setAAD(aad);
    decipher.setAuthTag(sealed.subarray(-16));
    return Buffer.concat([decipher.update(sealed.subarray(0, -16)), decipher.final()]);
  }

  it('of a small file', async () => {
    const container = await sealSmall(Buffer.from('abc'));
    expect(container).toHaveLength(35);
    expect(container.toString('latin1', 0, 4)).toBe('QELE');
    expect(open(container, container.subarray(16)).toString()).toBe('abc');
  });

  it('of a large file', async () => {
    const content = randomBytes(4_194_305);
    const [header, first, second] = await sealLarge(content);
    // Four letters, the chunk size in four bytes (0x400000 is 4,194,304) and the content length in
    // eight (0x400001 is one more).
    expect(header?.toString('hex')).toBe(`${Buffer.from('QEL2').toString('hex')}004000000000000000400001`);
    expect(encodeQel2Header(5 * 2 ** 32 + 7).subarray(8)).toEqual(new Uint8Array([0, 0, 0, 5, 0, 0, 0, 7]));
    if (!first || !second) throw new Error('two frames expected');
    // The one byte over the chunk size gets its own frame: 16 of head, 1 of content, 16 of tag.
    // The length field counts only what follows the head, so it says 17.
    expect([first.length, second.length]).toEqual([4_194_304 + 32, 33]);
    expect(second.readUInt32BE(0)).toBe(17);
    // The frame's number, as four bytes, is the additional data, so a frame opens only in its own
    // place.
    const opened = [
      open(first, first.subarray(16), Buffer.alloc(4)),
      open(second, second.subarray(16), Buffer.from([0, 0, 0, 1])),
    ];
    expect(Buffer.concat(opened).equals(content)).toBe(true);
  });
});

describe('opening a file', () => {
  const content = randomBytes(50_000);

  it.each([1, 1000, 1_000_000])('that arrives in pieces of %i bytes', async (pieceSize) => {
    const plain = Buffer.from('из старой программы, без шифрования');
    // Only the first two are containers. Sixteen bytes that begin with QELE leave nothing behind
    // the nonce, so they pass as a plain file, while 17 bytes count as damaged in the test below.
    const cases: [container: Buffer, expected: Buffer][] = [
      [Buffer.concat(await sealLarge(content, 7000)), content],
      [await sealSmall(content), content],
      [plain, plain],
      [Buffer.from('QELE567890123456'), Buffer.from('QELE567890123456')],
      [Buffer.from('QEL2'), Buffer.from('QEL2')],
      [Buffer.alloc(0), Buffer.alloc(0)],
    ];
    for (const [container, expected] of cases) {
      expect((await contentOf(decryptFileResponse(key, respond(container, pieceSize), ''))).equals(expected)).toBe(
        true,
      );
      expect((await contentOf(openBuffer(container))).equals(expected)).toBe(true);
    }
  });

  // A piece of 100 out of 50,272 bytes adds about 0.2 percent, so no whole percentage is jumped
  // over and the list must run from 0 to 100 without gaps or repeats.
  it('reports whole percentages once, and 100 only when it is open', async () => {
    const container = Buffer.concat(await sealLarge(content, 7000));
    const seen: number[] = [];
    const known = respond(container, 100, { 'Content-Length': String(container.length) });
    await decryptFileResponse(key, known, '', { onProgress: (percent) => seen.push(percent) });
    expect(seen).toEqual(Array.from({ length: 101 }, (_, percent) => percent));

    seen.length = 0;
    await decryptFileResponse(key, respond(container, 100), '', { onProgress: (percent) => seen.push(percent) });
    expect(seen).toEqual([100]);
  });

  it('refuses whatever is damaged, in one sentence', async () => {
    const [header, first, second, third] = (await sealLarge(content, 20_000)) as [Buffer, Buffer, Buffer, Buffer];
    const small = await sealSmall(content);
    const flipped = Buffer.from(small);
    flipped[20000] = (flipped[20000] ?? 0) ^ 1;
    // A frame head with a chosen length and 64 bytes behind it, so that a length of 15 is refused
    // for itself and not because the bytes ran out.
    const claim = (length: number) => {
      const head = Buffer.alloc(16);
      head.writeUInt32BE(length);
      return Buffer.concat([header, head, Buffer.alloc(64)]);
    };
    // With the last frame missing, the two before it still open; the content length in the header
    // is what gives the loss away.
    const damaged: Record<string, Buffer> = {
      'frames in another order': Buffer.concat([header, second, first, third]),
      'a frame twice': Buffer.concat([header, first, second, third, third]),
      'last frame missing': Buffer.concat([header, first, second]),
      'cut short': Buffer.concat([header, first, second, third.subarray(0, -1)]),
      'stray bytes': Buffer.concat([header, first, second, third, Buffer.alloc(5)]),
      'no frames': header,
      'a frame shorter than its tag': claim(15),
      'a frame of gigabytes': claim(0xffffffff),
      'small, cut short': small.subarray(0, -1),
      'small, without content': small.subarray(0, 17),
      'small, changed': flipped,
    };
    for (const [name, container] of Object.entries(damaged)) {
      await expect(openBuffer(container), name).rejects.toThrow(DAMAGED);
      await expect(decryptFileResponse(key, respond(container, 9999), ''), name).rejects.toThrow(DAMAGED);
    }
    await expect(openBuffer(small, otherKey)).rejects.toThrow(DAMAGED);
  });

  it('gives up at once on a frame that claims gigabytes, and lets go of the connection', async () => {
    // All bits set make a frame length of 4,294,967,295. The header claims even more, 2 ** 40, so
    // the frame can't be refused for exceeding the total, and the source goes on delivering for as
    // long as it is read.
    const head = Buffer.alloc(16, 0xff);
    let isCancelled = false;
    const endless = new ReadableStream<Uint8Array>({
      start: (controller) => controller.enqueue(new Uint8Array(Buffer.concat([encodeQel2Header(2 ** 40), head]))),
      pull: (controller) => controller.enqueue(new Uint8Array(1000)),
      cancel: () => {
        isCancelled = true;
      },
    });
    await expect(decryptFileResponse(key, new Response(endless), '')).rejects.toThrow(DAMAGED);
    expect(isCancelled).toBe(true);
  });

  it('needs a key for containers only', async () => {
    for (const container of [await sealSmall(content), Buffer.concat(await sealLarge(content))]) {
      await expect(openBuffer(container, null)).rejects.toThrow(UNAVAILABLE);
      await expect(decryptFileResponse(null, respond(container, 10), '')).rejects.toThrow(UNAVAILABLE);
    }
    expect((await contentOf(openBuffer(content, null))).equals(content)).toBe(true);
  });

  it('passes on a broken connection as it is, since another try may help', async () => {
    const broken = new ReadableStream({ pull: (controller) => controller.error(new TypeError('network error')) });
    await expect(decryptFileResponse(key, new Response(broken), '')).rejects.toThrow(TypeError);
  });
});

it('the queue takes millions of single bytes', () => {
  const queue = new StreamByteQueue();
  const count = 3_000_000;
  let sum = 0;
  for (let index = 0; index < count; index += 1) {
    queue.push(new Uint8Array([index % 251]));
    // Taking 999 of 1000 leaves one byte behind. The buffer doubles up to 1024; when that is full,
    // 25 bytes wait behind 999 used ones, so `makeRoom` moves them to the front and the size stays
    // at 1024. The bytes are summed at once, since the next push may overwrite them.
    if (queue.total >= 1000) sum += queue.consume(999)?.reduce((total, byte) => total + byte, 0) ?? 0;
  }
  sum += queue.consume(queue.total)?.reduce((total, byte) => total + byte, 0) ?? 0;
  let expected = 0;
  for (let index = 0; index < count; index += 1) expected += index % 251;
  expect(sum).toBe(expected);
  expect(queue.peek(1)).toBeNull();
});
