import type { UntrustedRecord } from '../../../protocol/untrusted';
import { Failure, readReason, ServerRefusal, Unreachable } from '../failure';
import { fetchRecord, type ServerAccess } from './serverAccess';

export const TIME_LIMITS_MS = { ordinary: 12_000, outsideService: 60_000, transfer: 5 * 60_000 };

export type RequestServer = Pick<ServerAccess, 'fetch' | 'resolveUrl' | 'getAuthToken' | 'withinSession'>;

interface PlainRequest {
  method: string;
  path: string;
  /** Sent as JSON, unless it is a form. */
  body?: object;
  timeLimitMs?: number;
}

export interface ServerRequest<Result> extends PlainRequest {
  method: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  /** Takes the result from the answer, which is null unless it is JSON. Without a result the request has failed. */
  read(answer: UntrustedRecord | null): Result | null;
  /** What to say when the server gives no reason. */
  failure: string;
  unreachable?: string;
}

/** A request that brings the token itself doesn't sign the person out when it is refused with 401. */
export function authHeaders(
  server: Pick<ServerAccess, 'getAuthToken'>,
  extra: Record<string, string> = {},
): Record<string, string> {
  const token = server.getAuthToken();
  return token ? { Authorization: `Bearer ${token}`, ...extra } : extra;
}

/** Unlike `apiFetch`, it takes forms and long waits, and a 401 fails only the request. */
export function sendRequest<Result>(server: RequestServer, request: ServerRequest<Result>): Promise<Result> {
  return server.withinSession(async () => {
    const { response, record: answer } = await fetchWithAuth(server, request).catch(() => {
      throw new Unreachable(request.unreachable);
    });
    const reason = readReason(answer);
    if (!response.ok) throw new ServerRefusal(reason || request.failure, response.status, Boolean(reason));
    const result = request.read(answer);
    if (result === null) throw new Failure(reason || request.failure);
    return result;
  });
}

/** The reply as it came, whatever its status. Throws `Unreachable` when none arrives in time. */
export function fetchWithAuth(server: RequestServer, request: PlainRequest): ReturnType<typeof fetchRecord> {
  const { method, path, body, timeLimitMs = TIME_LIMITS_MS.ordinary } = request;
  const init: RequestInit =
    !body || body instanceof FormData
      ? { method, body, headers: authHeaders(server) }
      : { method, body: JSON.stringify(body), headers: authHeaders(server, { 'Content-Type': 'application/json' }) };
  return fetchRecord(server.fetch, server.resolveUrl(path), init, timeLimitMs);
}
