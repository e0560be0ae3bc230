/*
 * Seals a whole file in memory and sends it as one form, trying again through withRetries. The
 * container is made once, before the first try, so every try sends the same bytes. The last
 * percent is shared between upload and retry reports, so a retry shows where the upload stood.
 */
import { encryptFileBlob } from '../../../protocol/crypto/containers';
import type { UploadResult } from '../../../protocol/records';
import { createCancelError } from '../failure';
import { readUploadResult, requireSuccess } from './answers';
import { readFilePart } from './filePart';
import type { UploadParts, UploadRequest } from './transfer';
import { type RetryStep, UPLOAD_WAITS_MS, withRetries } from './watchedConnection';

/** One request with the whole file: sealed in memory, which the limit for small files keeps cheap. */
export async function uploadSmallEncryptedFile(
  { clock, send, line }: UploadParts,
  { file, fileName, roomKey, userId, onProgress }: UploadRequest,
): Promise<UploadResult> {
  const totalBytes = file.size;
  const report = onProgress ?? (() => {});
  report({ percent: 0, loadedBytes: 0, totalBytes, phase: 'preparing' });
  const container = await encryptFileBlob(roomKey, await readFilePart(file, 0, totalBytes));
  // Encryption gets no signal, so a cancel during it is noticed here, before a request is made.
  if (line.signal?.aborted) throw createCancelError();

  let percent = 0;
  const onUploadProgress = (share: number) => {
    // A share of 0.5 gives 49 and a full one 98; 100 is kept until the answer has been read.
    percent = Math.min(98, Math.round(share * 98));
    const loadedBytes = Math.min(totalBytes, Math.round(totalBytes * share));
    report({ percent, loadedBytes, totalBytes, phase: 'uploading' });
  };
  const onRetry = (step: RetryStep) => {
    // Counted from the percent: at 49 a file of 1000 bytes reports 490.
    const loadedBytes = Math.round((totalBytes * percent) / 100);
    report({ percent, loadedBytes, totalBytes, ...step });
  };

  const answer = await withRetries({ ...line, clock, waits: UPLOAD_WAITS_MS, onRetry }, async () => {
    const body = new FormData();
    body.append('file', container, fileName);
    const url = `/api/upload?userId=${encodeURIComponent(userId)}`;
    const sent = await send({ ...line, method: 'POST', url, headers: {}, body, onUploadProgress }, clock);
    return requireSuccess(sent, 'Ошибка загрузки файла');
  });
  const result = readUploadResult(answer, { fileName, fileSize: container.size }, 'Ошибка загрузки файла');
  report({ percent: 100, loadedBytes: totalBytes, totalBytes, phase: 'finalizing' });
  return result;
}
