import { readRecord, readText, type UntrustedRecord } from '../../../protocol/untrusted';
import { Failure, ServerRefusal, Unreachable } from '../../core/failure';
import type { ServerAccess } from '../../core/server/serverAccess';

export const TIME_LIMITS_MS = { ordinary: 12_000, outsideService: 60_000, transfer: 5 * 60_000 };

export interface StickerRequest<Result> {
  method: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  path: string;
  body?: object;
  timeLimitMs?: number;
  /** Takes the result from the answer, which is null unless it is JSON. Without a result the request has failed. */
  read(answer: UntrustedRecord | null): Result | null;
  /** What to say when the server gives no reason. */
  failure: string;
  unreachable?: string;
}

/**
 * The token goes to our server alone, whatever host a record names. Since these requests bring it themselves,
 * a 401 fails the request without ending the session.
 */
export function getAuthHeaders(server: ServerAccess, url: string): Record<string, string> {
  const token = server.getAuthToken();
  return token && server.normalizeUrlInput(url).path ? { Authorization: `Bearer ${token}` } : {};
}

export function sendRequest<Result>(server: ServerAccess, request: StickerRequest<Result>): Promise<Result> {
  return server.withinSession(async () => {
    const { response, answer } = await exchange(server, request).catch(() => {
      throw new Unreachable(request.unreachable);
    });
    const reason = readText(answer?.error);
    if (!response.ok) throw new ServerRefusal(reason || request.failure, response.status, Boolean(reason));
    const result = request.read(answer);
    if (result === null) throw new Failure(reason || request.failure);
    return result;
  });
}

async function exchange(server: ServerAccess, request: StickerRequest<unknown>) {
  const { method, path, body, timeLimitMs = TIME_LIMITS_MS.ordinary } = request;
  const isForm = body instanceof FormData;
  const response = await server.fetch(path, {
    method,
    headers: { ...getAuthHeaders(server, path), ...(body && !isForm && { 'Content-Type': 'application/json' }) },
    body: isForm ? body : JSON.stringify(body),
    signal: AbortSignal.timeout(timeLimitMs),
  });
  return { response, answer: readRecord(await response.text()) };
}
