import { encodeQel2Header, encryptQel2Chunk } from '../../../protocol/crypto/containers';
import { QEL2_CHUNK_OVERHEAD, QEL2_CHUNK_PLAIN_SIZE, QEL2_HEADER_BYTES } from '../../../protocol/limits';
import type { UploadResult } from '../../../protocol/records';
import { readCount } from '../../../protocol/untrusted';
import { createCancelError, Failure, ServerRefusal } from '../failure';
import type { Answer } from '../server/fetchAnswer';
import { requireSuccess } from './answers';
import { readFilePart } from './filePart';
import type { UploadParts, UploadRequest } from './transfer';
import { cleanupChunkSessionBestEffort, completeChunkedUpload, initChunkedUpload } from './uploadSession';
import { type RetryStep, UPLOAD_WAITS_MS, withRetries } from './watchedConnection';

/** How often the server may name another chunk than the next one. */
const MAX_JUMPS = 5;
/** How often it may have forgotten the upload, which then begins anew. */
const MAX_NEW_STARTS = 5;

interface SealedChunk {
  index: number;
  body: Promise<Blob>;
}

/** Sends one chunk at a time, so that a file of any size needs no more memory than a small one. */
export async function uploadLargeChunkedFile(
  parts: UploadParts,
  request: UploadRequest,
  newStarts = 0,
): Promise<UploadResult> {
  const { file, fileName, onProgress } = request;
  const totalBytes = file.size;
  const totalChunks = Math.ceil(totalBytes / QEL2_CHUNK_PLAIN_SIZE);
  const encryptedSize = totalBytes + QEL2_HEADER_BYTES + totalChunks * QEL2_CHUNK_OVERHEAD;
  const start = { percent: 0, loadedBytes: 0, totalBytes };
  const end = { loadedBytes: totalBytes, totalBytes, phase: 'finalizing' } as const;

  onProgress?.({ ...start, phase: 'preparing' });
  const plan = { fileName, fileSize: totalBytes, encryptedSize, totalChunks };
  const uploadId = await initChunkedUpload(parts, plan, (step) => onProgress?.({ ...start, ...step }));

  try {
    let jumps = 0;
    let next = sealChunk(request, 0);
    for (let index = 0; index < totalChunks; ) {
      const { body } = next.index === index ? next : sealChunk(request, index);
      const sealed = await body;
      if (parts.line.signal?.aborted) throw createCancelError();
      // While this one travels, the next one is made ready.
      if (index + 1 < totalChunks) next = sealChunk(request, index + 1);
      const answer = await sendChunk(parts, request, uploadId, index, sealed);
      if (answer.status === 409) {
        index = requireExpectedChunk(answer, totalChunks, jumps);
        jumps += 1;
      } else {
        index += 1;
      }
    }
    onProgress?.({ ...end, percent: 99 });
    const result = await completeChunkedUpload(parts, uploadId, (step) =>
      onProgress?.({ ...end, percent: 99, ...step }),
    );
    onProgress?.({ ...end, percent: 100 });
    return result;
  } catch (error) {
    const isForgotten = error instanceof ServerRefusal && error.status === 404;
    if (isForgotten && newStarts < MAX_NEW_STARTS) return uploadLargeChunkedFile(parts, request, newStarts + 1);
    cleanupChunkSessionBestEffort(parts, uploadId);
    throw error;
  }
}

function sealChunk({ file, roomKey }: UploadRequest, index: number): SealedChunk {
  const seal = async () => {
    const start = index * QEL2_CHUNK_PLAIN_SIZE;
    const chunk = await readFilePart(file, start, Math.min(start + QEL2_CHUNK_PLAIN_SIZE, file.size));
    const frame = await encryptQel2Chunk(roomKey, index, chunk);
    // As a Blob: the browser needs ten times as long to take over a byte array.
    return new Blob(index === 0 ? [encodeQel2Header(file.size), ...frame] : frame);
  };
  const body = seal();
  // A failure counts only when the chunk's turn comes.
  body.catch(() => {});
  return { index, body };
}

/** Gives the server's answer when it took the chunk, or when it expects another one. */
async function sendChunk(
  { clock, send, line }: UploadParts,
  { file, onProgress }: UploadRequest,
  uploadId: string,
  index: number,
  body: Blob,
): Promise<Answer> {
  const totalBytes = file.size;
  const start = index * QEL2_CHUNK_PLAIN_SIZE;
  const length = Math.min(totalBytes - start, QEL2_CHUNK_PLAIN_SIZE);
  const percentAt = (loadedBytes: number) => Math.min(98, Math.round((loadedBytes / totalBytes) * 98));

  let percent = percentAt(start);
  const onUploadProgress = (share: number) => {
    const loadedBytes = start + Math.round(length * share);
    percent = percentAt(loadedBytes);
    onProgress?.({ percent, loadedBytes, totalBytes, phase: 'uploading' });
  };
  const onRetry = (step: RetryStep) => onProgress?.({ percent, loadedBytes: start, totalBytes, ...step });

  return withRetries({ ...line, clock, waits: UPLOAD_WAITS_MS, onRetry }, async () => {
    const url = `/api/upload/chunk/${encodeURIComponent(uploadId)}/${index}`;
    const headers = { 'Content-Type': 'application/octet-stream' };
    const answer = await send({ ...line, method: 'PUT', url, headers, body, onUploadProgress }, clock);
    if (answer.status !== 409) requireSuccess(answer, 'Ошибка загрузки фрагмента');
    return answer;
  });
}

/** An answer that got lost, or a restart of the server, leaves the two at different places. */
function requireExpectedChunk({ record, reason }: Answer, totalChunks: number, jumps: number): number {
  const expectedChunkIndex = record?.expectedChunkIndex;
  const expected = readCount(expectedChunkIndex);
  if (expected === undefined || expected !== expectedChunkIndex || expected > totalChunks || jumps >= MAX_JUMPS) {
    throw new Failure(reason || 'Нарушен порядок чанков');
  }
  return expected;
}
