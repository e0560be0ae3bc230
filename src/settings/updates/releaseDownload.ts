import { toHex } from '../../../protocol/crypto/encoding';
import type { ReleaseFile } from '../../../protocol/release';
import { Failure } from '../../core/failure';
import { refuseWebPage } from '../../core/transfer/fetchFile';
import { type DownloadProgress, startingProgress } from './progress';
import { createFetchSpeedReporter } from './speedReporter';

const RANGES_FROM_BYTES = 2 * 1024 * 1024;
const RANGE_COUNT = 4;
const READ_BYTES = 2 * 1024 * 1024;

const INCOMPLETE = 'Загрузка обновления оборвалась. Попробуйте ещё раз.';
const CORRUPTED = 'Файл обновления повреждён: контрольная сумма не совпадает. Попробуйте ещё раз.';
const MISSING = 'Файл обновления не найден на сервере';

type Bytes = Uint8Array<ArrayBuffer>;

export interface DownloadRequest extends Omit<ReleaseFile, 'signature'> {
  fileName: string;
  signal: AbortSignal;
  onProgress(progress: DownloadProgress): void;
  save(file: Blob, fileName: string): void;
}

/** Downloads a file in the page and saves it, but only if it is whole and has the digest that the record names. */
export async function downloadWithFetchProgress(request: DownloadRequest): Promise<void> {
  const { fileName, signal, onProgress } = request;
  onProgress({ ...startingProgress(), speedBytesPerSec: 0 });
  const bytes = await fetchInRanges(request).catch(() => null);
  const content = bytes ?? (await fetchAsStream(request));
  signal.throwIfAborted();

  const complete = { downloadedBytes: content.length, totalBytes: content.length, percent: 100 };
  onProgress({ state: 'verifying', ...complete });
  if (!(await hasDigest(content, request.sha256))) throw new Failure(CORRUPTED);
  signal.throwIfAborted();
  const type = fileName.endsWith('.apk') ? 'application/vnd.android.package-archive' : 'application/octet-stream';
  request.save(new Blob([content], { type }), fileName);
  onProgress({ state: 'ready', ...complete });
}

/** Null where ranges are not offered or not worth it. */
async function fetchInRanges({ url, signal, onProgress }: DownloadRequest): Promise<Bytes | null> {
  const head = await fetch(url, { method: 'HEAD', cache: 'no-store', signal });
  const size = contentLength(head);
  const acceptsRanges = /bytes/i.test(head.headers.get('accept-ranges') ?? '');
  if (!head.ok || isWebPage(head) || !acceptsRanges || size < RANGES_FROM_BYTES) return null;

  const content = new Uint8Array(size);
  const rangeSize = Math.ceil(size / RANGE_COUNT);
  const report = createFetchSpeedReporter(onProgress);
  const ranges = new AbortController();
  const stopRanges = () => ranges.abort();
  let received = 0;

  async function fetchRange(start: number): Promise<void> {
    const end = Math.min(size, start + rangeSize);
    const headers = { Range: `bytes=${start}-${end - 1}` };
    const response = await fetch(url, { headers, cache: 'no-store', signal: ranges.signal });
    // The file may be replaced at any moment, and ranges of two files make none.
    const isSameFile = response.headers.get('etag') === head.headers.get('etag');
    const [, first, total] = /^bytes (\d+)-\d+\/(\d+)$/.exec(response.headers.get('content-range') ?? '') ?? [];
    const isWanted = response.status === 206 && Number(first) === start && Number(total) === size;
    if (!isSameFile || !isWanted) throw new Error('The server sent another range');

    let offset = start;
    for await (const chunk of readChunks(response, ranges.signal)) {
      const needed = chunk.subarray(0, end - offset);
      content.set(needed, offset);
      offset += needed.length;
      received += needed.length;
      report(received, size);
      if (offset === end) return;
    }
    throw new Failure(INCOMPLETE);
  }

  signal.throwIfAborted();
  signal.addEventListener('abort', stopRanges);
  try {
    await Promise.all(Array.from({ length: RANGE_COUNT }, (_, index) => fetchRange(index * rangeSize)));
    return content;
  } finally {
    // When one range fails, the others must not go on beside the single stream.
    stopRanges();
    signal.removeEventListener('abort', stopRanges);
  }
}

async function fetchAsStream({ url, size, signal, onProgress }: DownloadRequest): Promise<Bytes> {
  const response = await fetch(url, { cache: 'no-store', signal });
  if (!response.ok) throw new Failure(`Ошибка сервера HTTP ${response.status}`);
  if (isWebPage(response)) throw new Failure(MISSING);

  const total = contentLength(response);
  const report = createFetchSpeedReporter(onProgress);
  const chunks: Uint8Array[] = [];
  let received = 0;
  for await (const chunk of readChunks(await refuseWebPage(response), signal)) {
    chunks.push(chunk.slice());
    received += chunk.length;
    report(received, total);
  }
  if (received === 0 || received < (total || size || 0)) throw new Failure(INCOMPLETE);

  const content = new Uint8Array(received);
  let offset = 0;
  for (const chunk of chunks) {
    content.set(chunk, offset);
    offset += chunk.length;
  }
  return content;
}

/** A chunk is valid only until the next one is read. */
async function* readChunks({ body }: Response, signal: AbortSignal): AsyncGenerator<Uint8Array> {
  if (!body) return;
  const read = createRead(body);
  for (;;) {
    const chunk = await read().catch(() => null);
    // A chunk that was already on its way must not be reported after the end.
    signal.throwIfAborted();
    if (!chunk) throw new Failure(INCOMPLETE);
    if (chunk.done) return;
    yield chunk.value;
  }
}

/** Reading into the same buffer again and again is a quarter faster, but not every browser can. */
function createRead(body: ReadableStream<Uint8Array>): () => Promise<ReadableStreamReadResult<Uint8Array>> {
  try {
    const reader = body.getReader({ mode: 'byob' });
    let buffer = new ArrayBuffer(READ_BYTES);
    return async () => {
      const chunk = await reader.read(new Uint8Array(buffer));
      if (chunk.value) buffer = chunk.value.buffer;
      return chunk;
    };
  } catch {
    const reader = body.getReader();
    return () => reader.read();
  }
}

/** 0 when unknown. The length of a compressed answer is not the file's. */
function contentLength({ headers }: Response): number {
  return headers.has('content-encoding') ? 0 : Number(headers.get('content-length')) || 0;
}

/** Many servers answer a missing file with their start page, and a Wi-Fi login answers everything with its own. */
function isWebPage({ headers }: Response): boolean {
  return /^text\/html/i.test(headers.get('content-type') ?? '');
}

/** Another server than ours may name no digest. */
async function hasDigest(content: Bytes, sha256?: string): Promise<boolean> {
  if (!sha256) return true;
  return toHex(new Uint8Array(await crypto.subtle.digest('SHA-256', content))) === sha256.trim().toLowerCase();
}
