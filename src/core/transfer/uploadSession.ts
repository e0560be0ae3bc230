/*
 * Opens, completes and drops a chunked upload on the server. Opening and completing go through
 * `post`, which lets `withRetries` repeat a try and puts each one under its own silence watch,
 * while dropping is a single unwatched request. Opening comes first, because the id it gives is
 * part of the other two paths.
 */
import type { UploadResult } from '../../../protocol/records';
import { readText, type UntrustedRecord } from '../../../protocol/untrusted';
import { Failure } from '../failure';
import { type Answer, readAnswer } from '../server/fetchAnswer';
import type { ServerAccess } from '../server/serverAccess';
import { readUploadResult, requireSuccess } from './answers';
import type { UploadParts } from './transfer';
import { type OnRetry, UPLOAD_WAITS_MS, watchConnection, withRetries } from './watchedConnection';

export interface UploadPlan {
  fileName: string;
  fileSize: number;
  encryptedSize: number;
  totalChunks: number;
}

/** Opens an upload on the server and gives its id. */
export async function initChunkedUpload(parts: UploadParts, plan: UploadPlan, onRetry: OnRetry): Promise<string> {
  // What kind of file it is stays between the people of the chat.
  const body = JSON.stringify({ ...plan, mimeType: 'application/octet-stream' });
  const options = { headers: { 'Content-Type': 'application/json' }, body };
  const answer = await post(parts, '/api/upload/init', options, 'Ошибка инициализации загрузки', onRetry);
  const uploadId = readText(answer.uploadId);
  // Checked outside `post`, so an answer without an id ends the upload and isn't asked for again.
  if (!uploadId) throw new Failure('Сервер не вернул идентификатор загрузки');
  return uploadId;
}

export async function completeChunkedUpload(
  parts: UploadParts,
  uploadId: string,
  onRetry: OnRetry,
): Promise<UploadResult> {
  const failureText = 'Ошибка завершения загрузки';
  // Encoded, so that a slash in the id can't change the path.
  const answer = await post(parts, `/api/upload/complete/${encodeURIComponent(uploadId)}`, {}, failureText, onRetry);
  return readUploadResult(answer, { fileName: 'encrypted.enc', fileSize: 0 }, failureText);
}

/** The server also drops unfinished uploads by itself, in time. */
export function cleanupChunkSessionBestEffort({ server }: UploadParts, uploadId: string): void {
  // Neither awaited nor repeated. The empty catch keeps a failed cleanup from becoming an
  // unhandled rejection.
  server.fetch(`/api/upload/${encodeURIComponent(uploadId)}`, { method: 'DELETE' }).catch(() => {});
}

function post(
  { server, clock, line }: UploadParts,
  path: string,
  options: RequestInit,
  failureText: string,
  onRetry: OnRetry,
): Promise<UntrustedRecord> {
  return withRetries({ ...line, clock, waits: UPLOAD_WAITS_MS, onRetry }, async () => {
    // New for each try: a signal that has fired once would abort the next request at once.
    const connection = watchConnection(clock, line);
    try {
      const request = { ...options, method: 'POST', signal: connection.signal };
      const answer = await ask(server, path, request).catch((error) => {
        // A `Failure` already says what went wrong. Anything else, such as a broken fetch, becomes
        // a cancel, a timeout or `failureText`.
        throw error instanceof Failure ? error : connection.explain(failureText);
      });
      return requireSuccess(answer, failureText);
    } finally {
      // Also after a failed try, or its reconnect listener would stay subscribed.
      connection.end();
    }
  });
}

/**
 * Reads the body as well, so a connection that breaks halfway through the answer counts as a
 * failed try.
 */
async function ask(server: ServerAccess, path: string, options: RequestInit): Promise<Answer> {
  const response = await server.fetch(path, options);
  return readAnswer(response.status, await response.text());
}
