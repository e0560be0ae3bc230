import type { UploadResult } from '../../../protocol/records';
import { readCount, readRecord, readText, type UntrustedRecord } from '../../../protocol/untrusted';
import { Failure, readReason } from '../failure';
import type { ServerAccess } from '../server/serverAccess';
import { RetryableTransferError } from './connection';
import type { Reply, SendOnce } from './send';

const TRANSIENT_HTTP_STATUSES = [408, 429, 500, 502, 503, 504];

export function isTransient(status: number): boolean {
  return TRANSIENT_HTTP_STATUSES.includes(status);
}

export function readBody(reply: Reply): UntrustedRecord {
  return readRecord(reply.responseText) ?? {};
}

/** The server's own sentence, or the given one. */
export function extractErrorMessage(reply: Reply, fallback: string): string {
  return readReason(readBody(reply)) || fallback;
}

/** The body of a good answer. Any other is a failure, and may be retried if it `isRetryable`. */
export function requireSuccess(
  reply: Reply,
  failureText: string,
  isRetryable: (status: number) => boolean,
): UntrustedRecord {
  const { status } = reply;
  if (status >= 200 && status < 300) return readBody(reply);
  if (status === 401) throw new Failure(extractErrorMessage(reply, 'Требуется авторизация'));
  const text = extractErrorMessage(reply, `${failureText} (${status})`);
  throw isRetryable(status) ? new RetryableTransferError(text) : new Failure(text);
}

/** A message can only carry a file that the server has named. */
export function readUploadResult(
  body: UntrustedRecord,
  defaults: Omit<UploadResult, 'fileUrl' | 'fileMime'>,
  failureText: string,
): UploadResult {
  const fileUrl = readText(body.fileUrl);
  if (!fileUrl.startsWith('/uploads/')) throw new Failure(failureText);
  return {
    fileUrl,
    fileName: readText(body.fileName) || defaults.fileName,
    fileSize: readCount(body.fileSize) ?? defaults.fileSize,
    fileMime: readText(body.fileMime) || 'application/octet-stream',
  };
}

/** Requests that report their progress don't pass through `server.fetch`, so they bring the token themselves. */
export function withToken(server: ServerAccess, send: SendOnce): SendOnce {
  return async (request, clock) => {
    const token = server.getAuthToken();
    const headers = token ? { ...request.headers, Authorization: `Bearer ${token}` } : request.headers;
    const reply = await send({ ...request, url: server.resolveUrl(request.url), headers }, clock);
    if (reply.status === 401 && token) server.reportUnauthorized(token);
    return reply;
  };
}
