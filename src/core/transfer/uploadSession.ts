import type { UploadResult } from '../../../protocol/records';
import { readText, type UntrustedRecord } from '../../../protocol/untrusted';
import { Failure } from '../failure';
import { type Answer, readAnswer } from '../server/fetchAnswer';
import type { ServerAccess } from '../server/serverAccess';
import { readUploadResult, requireSuccess } from './answers';
import type { TransferParts } from './transfer';
import { type RetryPlan, UPLOAD_WAITS_MS, watchConnection, withRetries } from './watchedConnection';

export interface UploadPlan {
  fileName: string;
  fileSize: number;
  encryptedSize: number;
  totalChunks: number;
}

type Retry = Pick<RetryPlan, 'signal' | 'onReconnect' | 'isConnected' | 'onRetry'>;

/** Opens an upload on the server and gives its id. */
export async function initChunkedUpload(parts: TransferParts, plan: UploadPlan, retry: Retry): Promise<string> {
  // What kind of file it is stays between the people of the chat.
  const body = JSON.stringify({ ...plan, mimeType: 'application/octet-stream' });
  const options = { headers: { 'Content-Type': 'application/json' }, body };
  const answer = await post(parts, '/api/upload/init', options, 'Ошибка инициализации загрузки', retry);
  const uploadId = readText(answer.uploadId);
  if (!uploadId) throw new Failure('Сервер не вернул идентификатор загрузки');
  return uploadId;
}

export async function completeChunkedUpload(
  parts: TransferParts,
  uploadId: string,
  retry: Retry,
): Promise<UploadResult> {
  const failureText = 'Ошибка завершения загрузки';
  const answer = await post(parts, `/api/upload/complete/${encodeURIComponent(uploadId)}`, {}, failureText, retry);
  return readUploadResult(answer, { fileName: 'encrypted.enc', fileSize: 0 }, failureText);
}

/** The server also drops unfinished uploads by itself, in time. */
export function cleanupChunkSessionBestEffort({ server }: TransferParts, uploadId: string): void {
  server.fetch(`/api/upload/${encodeURIComponent(uploadId)}`, { method: 'DELETE' }).catch(() => {});
}

function post(
  { server, clock }: TransferParts,
  path: string,
  options: RequestInit,
  failureText: string,
  retry: Retry,
): Promise<UntrustedRecord> {
  return withRetries({ clock, waits: UPLOAD_WAITS_MS, ...retry }, async () => {
    const connection = watchConnection(clock, retry.signal, retry.onReconnect);
    try {
      const request = { ...options, method: 'POST', signal: connection.signal };
      const answer = await ask(server, path, request).catch((error) => {
        throw error instanceof Failure ? error : connection.explain(failureText);
      });
      return requireSuccess(answer, failureText);
    } finally {
      connection.end();
    }
  });
}

async function ask(server: ServerAccess, path: string, options: RequestInit): Promise<Answer> {
  const response = await server.fetch(path, options);
  return readAnswer(response.status, await response.text());
}
