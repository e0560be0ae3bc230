import type { UploadResult } from '../../../protocol/records';
import { readText } from '../../../protocol/untrusted';
import { Failure, Unreachable } from '../failure';
import { type Answer, readAnswer } from '../server/fetchAnswer';
import type { ServerAccess } from '../server/serverAccess';
import { isTransient, readUploadResult, requireSuccess } from './answers';
import type { TransferParts } from './transfer';
import { createCancelError, type RetryPlan, watchConnection, withRetries } from './watchedConnection';

/** Also the waits between the tries of one chunk. */
export const CHUNK_RETRY_BACKOFFS_MS = [1000, 2000, 4000, 6000, 8000];
const COMPLETE_RETRY_BACKOFFS_MS = [1000, 2000];

export interface UploadPlan {
  fileName: string;
  fileSize: number;
  encryptedSize: number;
  totalChunks: number;
}

/** Opens an upload on the server and gives its id. */
export async function initChunkedUpload(
  { server, clock }: TransferParts,
  plan: UploadPlan,
  retry: Pick<RetryPlan, 'signal' | 'onRetry'>,
): Promise<string> {
  const failureText = 'Ошибка инициализации загрузки';
  // What kind of file it is stays between the people of the chat.
  const body = JSON.stringify({ ...plan, mimeType: 'application/octet-stream' });
  const headers = { 'Content-Type': 'application/json' };
  const answer = await withRetries({ clock, waits: CHUNK_RETRY_BACKOFFS_MS, ...retry }, async () => {
    const connection = watchConnection(clock, retry.signal);
    try {
      const options = { method: 'POST', headers, body, signal: connection.signal };
      const reply = await ask(server, '/api/upload/init', options).catch((error) => {
        throw error instanceof Failure ? error : connection.explain(failureText);
      });
      return requireSuccess(reply, failureText, isTransient);
    } finally {
      connection.end();
    }
  });
  const uploadId = readText(answer.uploadId);
  if (!uploadId) throw new Failure('Сервер не вернул идентификатор загрузки');
  return uploadId;
}

export async function completeChunkedUpload(
  { server, clock }: TransferParts,
  uploadId: string,
  signal?: AbortSignal,
): Promise<UploadResult> {
  const failureText = 'Ошибка завершения загрузки';
  const answer = await withRetries({ clock, waits: COMPLETE_RETRY_BACKOFFS_MS, signal }, async () => {
    const path = `/api/upload/complete/${encodeURIComponent(uploadId)}`;
    const reply = await ask(server, path, { method: 'POST', signal }).catch((error) => {
      if (signal?.aborted) throw createCancelError();
      throw error instanceof Failure ? error : new Unreachable(failureText);
    });
    return requireSuccess(reply, failureText, (status) => status >= 500);
  });
  return readUploadResult(answer, { fileName: 'encrypted.enc', fileSize: 0 }, failureText);
}

/** The server also drops unfinished uploads by itself, in time. */
export function cleanupChunkSessionBestEffort({ server }: TransferParts, uploadId: string): void {
  server.fetch(`/api/upload/${encodeURIComponent(uploadId)}`, { method: 'DELETE' }).catch(() => {});
}

async function ask(server: ServerAccess, path: string, options: RequestInit): Promise<Answer> {
  const response = await server.fetch(path, options);
  return readAnswer(response.status, await response.text());
}
