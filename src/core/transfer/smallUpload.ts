import { encryptFileBlob } from '../../../protocol/crypto/containers';
import type { UploadResult } from '../../../protocol/records';
import { isTransient, readUploadResult, requireSuccess } from './answers';
import { readFilePart } from './filePart';
import type { TransferParts, UploadRequest } from './transfer';
import { createCancelError, withRetries } from './watchedConnection';

const SMALL_UPLOAD_RETRY_BACKOFFS_MS = [1000, 2000, 4000];

/** One request with the whole file: sealed in memory, which the limit for small files keeps cheap. */
export async function uploadSmallEncryptedFile(
  { clock, send }: TransferParts,
  { file, fileName, roomKey, userId, signal, onProgress }: UploadRequest,
): Promise<UploadResult> {
  const totalBytes = file.size;
  const report = onProgress ?? (() => {});
  report({ percent: 0, loadedBytes: 0, totalBytes, phase: 'preparing' });
  const container = await encryptFileBlob(roomKey, await readFilePart(file, 0, totalBytes));
  if (signal?.aborted) throw createCancelError();

  let percent = 0;
  const onUploadProgress = (share: number) => {
    percent = Math.min(98, Math.round(share * 98));
    const loadedBytes = Math.min(totalBytes, Math.round(totalBytes * share));
    report({ percent, loadedBytes, totalBytes, phase: 'uploading' });
  };
  const onRetry = (retryAttempt: number) => {
    const loadedBytes = Math.round((totalBytes * percent) / 100);
    report({ percent, loadedBytes, totalBytes, phase: 'retrying', retryAttempt });
  };

  const answer = await withRetries({ clock, waits: SMALL_UPLOAD_RETRY_BACKOFFS_MS, signal, onRetry }, async () => {
    const body = new FormData();
    body.append('file', container, fileName);
    const url = `/api/upload?userId=${encodeURIComponent(userId)}`;
    const sent = await send({ method: 'POST', url, headers: {}, body, signal, onUploadProgress }, clock);
    return requireSuccess(sent, 'Ошибка загрузки файла', isTransient);
  });
  const result = readUploadResult(answer, { fileName, fileSize: container.size }, 'Ошибка загрузки файла');
  report({ percent: 100, loadedBytes: totalBytes, totalBytes, phase: 'finalizing' });
  return result;
}
