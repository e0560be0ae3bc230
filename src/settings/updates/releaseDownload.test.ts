/*
 * Runs the release download against a real HTTP server on this machine, whose answers a test can
 * bend with a quirk. `prepare` starts the server and records the requests, the answers still open,
 * the progress and the saved blobs. The tests then compare digests of what was saved, and check
 * that large files come in four ranges, that a faulty range leads to one plain stream, and that
 * failed or cancelled downloads save nothing.
 */
import { createHash, randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, it, onTestFinished, vi } from 'vitest';
import type { DownloadProgress } from './progress';
import { type DownloadRequest, downloadWithFetchProgress } from './releaseDownload';

const MIB = 1024 * 1024;
/**
 * Three bytes over 2 MiB don't divide by four, so the ranges can't all be equal. Random content
 * makes a misplaced piece change the digest.
 */
const installer = randomBytes(2 * MIB + 3);
const sha256 = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');

interface Answer {
  status: number;
  headers: Record<string, string | number>;
  body: Buffer;
  /** The body is sent, and the answer left open or cut. */
  ending?: 'hangs' | 'breaks';
}

/** How a server differs from a sound one. */
type Quirk = (answer: Answer, request: { method?: string; range?: string }) => Partial<Answer> | false;

function soundAnswer(file: Buffer, { headers: { range } }: IncomingMessage): Answer {
  // `bytes=5-9` gives 5 and 9; without the header the whole file is meant. The end of a range is
  // inclusive, hence the `+ 1` for `subarray`.
  const [start = 0, end = file.length - 1] = range?.match(/\d+/g)?.map(Number) ?? [];
  const body = file.subarray(start, end + 1);
  const headers = { 'accept-ranges': 'bytes', etag: '"1"', 'content-length': body.length };
  if (!range) return { status: 200, headers, body };
  return { status: 206, headers: { ...headers, 'content-range': `bytes ${start}-${end}/${file.length}` }, body };
}

async function prepare(quirk: Quirk = () => false, file = installer) {
  const requests: string[] = [];
  const open = new Set<ServerResponse>();
  const server = createServer((request, response) => {
    const { range } = request.headers;
    requests.push(range ? 'range' : (request.method ?? ''));
    // An answer leaves the set when it is finished or its connection is dropped, so an empty set
    // proves that the client let go of every request.
    open.add(response.on('close', () => open.delete(response)));
    const sound = soundAnswer(file, request);
    // A quirk replaces whole fields: `headers: {}` also removes the length and the ETag. Spreading
    // false changes nothing.
    const { status, headers, body, ending } = { ...sound, ...quirk(sound, { method: request.method, range }) };
    response.writeHead(status, headers);
    // HEAD is always completed, so that a hanging or breaking quirk strikes the download itself
    // and not the question before it.
    if (!ending || request.method === 'HEAD') response.end(body);
    else response.write(body, () => ending === 'breaks' && response.destroy());
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Answers left hanging would otherwise keep the server from closing.
  onTestFinished(() => void server.close().closeAllConnections());

  const saved: Blob[] = [];
  const progress: DownloadProgress[] = [];
  const control = new AbortController();
  // The digest of the served file is expected by default. A test that passes `sha256: undefined`
  // switches this check off, because the spread comes last.
  const download = (request: Partial<DownloadRequest> = {}) =>
    downloadWithFetchProgress({
      url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/file`,
      fileName: 'QEL.apk',
      sha256: sha256(file),
      signal: control.signal,
      onProgress: (record) => progress.push(record),
      save: (blob) => saved.push(blob),
      ...request,
    });
  const savedDigests = () => Promise.all(saved.map(async (blob) => sha256(new Uint8Array(await blob.arrayBuffer()))));
  return { download, control, requests, open, saved, savedDigests, progress };
}

// The sizes sit on both sides of the limit: one byte below 2 MiB takes a single GET, and from 2
// MiB on there are four ranges.
it.each([
  [2 * MIB - 1, ['HEAD', 'GET']],
  [2 * MIB, ['HEAD', 'range', 'range', 'range', 'range']],
  [2 * MIB + 3, ['HEAD', 'range', 'range', 'range', 'range']],
])('saves %i bytes as they are', async (size, expectedRequests) => {
  const file = installer.subarray(0, size);
  const { download, requests, saved, savedDigests, progress } = await prepare(undefined, file);
  await download();
  expect(requests).toEqual(expectedRequests);
  expect(await savedDigests()).toEqual([sha256(file)]);
  expect(saved[0]?.type).toBe('application/vnd.android.package-archive');
  // The set keeps the order of first appearance, so this checks the sequence of states without
  // counting the reports.
  expect([...new Set(progress.map(({ state }) => state))]).toEqual(['downloading', 'verifying', 'ready']);
});

/**
 * Only the range from byte 0 misbehaves. The others send one byte and hang, so the download can
 * finish only if the client gives them up. Requests without a range stay sound.
 */
const inFirstRange =
  (change: (answer: Answer) => Partial<Answer>): Quirk =>
  (answer, { range }) =>
    !!range && (range.startsWith('bytes=0-') ? change(answer) : { body: Buffer.from('x'), ending: 'hangs' });

/**
 * Zeros of the right length: if the client accepted this piece in spite of its headers, only the
 * digest of the saved file would show it.
 */
const otherBytes = ({ headers, body }: Answer, changed: Answer['headers']) => ({
  headers: { ...headers, ...changed },
  body: Buffer.alloc(body.length),
});

it.each<[string, Quirk]>([
  ['HEAD is refused', (_, { method }) => method === 'HEAD' && { status: 405 }],
  ['ranges are ignored', (_, { range }) => !!range && { status: 200, headers: { etag: '"1"' }, body: installer }],
  ['a range has another ETag', inFirstRange((answer) => otherBytes(answer, { etag: '"2"' }))],
  ['a range has another total', inFirstRange((answer) => otherBytes(answer, { 'content-range': 'bytes 0-5/9' }))],
  ['a range breaks', inFirstRange(({ body }) => ({ body: body.subarray(1), ending: 'breaks' }))],
  [
    'a range ends early',
    inFirstRange(({ headers }) => ({ headers: { ...headers, 'content-length': 1 }, body: Buffer.from('x') })),
  ],
])('stops the ranges and takes one stream when %s', async (_, quirk) => {
  const { download, open, savedDigests } = await prepare(quirk);
  // Without an expected digest the client can't notice wrong bytes at the end; it has to reject
  // the range by its answer.
  await download({ sha256: undefined });
  expect(await savedDigests()).toEqual([sha256(installer)]);
  await expect.poll(() => open.size).toBe(0);
});

// The last three cases differ in what gives the loss away: a `content-length` one byte too high,
// the `size` from the request when the server names no length, and, with neither, the bare fact
// that nothing came.
it.each<[string, Quirk, Partial<DownloadRequest>, string]>([
  ['is missing', () => ({ status: 404 }), {}, 'Ошибка сервера HTTP 404'],
  ['has another digest', () => false, { sha256: '0'.repeat(64) }, 'контрольная сумма не совпадает'],
  ['is a web page', () => ({ headers: { 'content-type': 'text/html' } }), {}, 'не найден'],
  ['breaks off', ({ body }) => ({ body: body.subarray(1), ending: 'breaks' }), {}, 'оборвалась'],
  ['ends short', ({ body }) => ({ headers: {}, body: body.subarray(1) }), { size: installer.length }, 'оборвалась'],
  ['is empty', () => ({ headers: {}, body: Buffer.alloc(0) }), {}, 'оборвалась'],
])('saves nothing when the file %s', async (_, quirk, request, text) => {
  const { download, saved } = await prepare(quirk);
  // The default digest is dropped so that a case fails for its own reason and not by a mismatch;
  // the digest case puts one back.
  await expect(download({ sha256: undefined, ...request })).rejects.toThrow(text);
  expect(saved).toEqual([]);
});

it('reads from a browser whose streams take no buffer', async () => {
  const { download, savedDigests } = await prepare();
  const realFetch = fetch;
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const response = await realFetch(url, init);
    // Piping through a TransformStream yields an ordinary stream instead of a byte stream, so
    // asking it for a reader that fills a given buffer throws. The old response passes on its
    // status and headers.
    return new Response(response.body?.pipeThrough(new TransformStream()), response);
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  await download();
  expect(await savedDigests()).toEqual([sha256(installer)]);
});

it('stops all four ranges when it is cancelled', async () => {
  // Each range lacks its last byte and stays open, so none can finish before the abort.
  const { download, control, requests, open, saved } = await prepare(({ body }) => ({
    body: body.subarray(1),
    ending: 'hangs',
  }));
  const downloading = download();
  await expect.poll(() => open.size).toBe(4);
  control.abort();
  await expect(downloading).rejects.toMatchObject({ name: 'AbortError' });
  await expect.poll(() => open.size).toBe(0);
  // No plain GET may appear: a cancellation must not be taken for a faulty range and start the
  // single stream.
  expect([requests.includes('GET'), saved]).toEqual([false, []]);
});

it('saves nothing when it is cancelled during the check', async () => {
  const { download, control, saved } = await prepare();
  // By this state the bytes have arrived, so the abort has no request left to stop and must be
  // noticed before saving.
  const onProgress = ({ state }: DownloadProgress) => state === 'verifying' && control.abort();
  await expect(download({ onProgress })).rejects.toMatchObject({ name: 'AbortError' });
  expect(saved).toEqual([]);
});
