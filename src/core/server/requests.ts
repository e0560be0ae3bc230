import type { UntrustedRecord } from '../../../protocol/untrusted';
import { Failure, Unreachable } from '../failure';
import { fetchAnswer, requireOk, TIME_LIMIT_MS } from './fetchAnswer';
import type { ServerAccess } from './serverAccess';

export const TIME_LIMITS_MS = { ordinary: TIME_LIMIT_MS, outsideService: 60_000, transfer: 5 * 60_000 };

export type RequestServer = Pick<ServerAccess, 'fetch' | 'resolveUrl' | 'getAuthToken' | 'withinSession'>;

export interface ServerRequest<Result> {
  method: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  path: string;
  /** Sent as JSON, unless it is a form. */
  body?: object;
  timeLimitMs?: number;
  /** Takes the result from the answer, which is null unless it is JSON. Without a result the request has failed. */
  read(answer: UntrustedRecord | null): Result | null;
  /** What to say when the server gives no reason. */
  failure: string;
  unreachable?: string;
}

/** Unlike `apiFetch`, it takes forms and long waits, and a 401 fails only the request. */
export function sendRequest<Result>(server: RequestServer, request: ServerRequest<Result>): Promise<Result> {
  const { path, read, failure, unreachable, ...sent } = request;
  return server.withinSession(async () => {
    const token = server.getAuthToken();
    const answer = await fetchAnswer(server.fetch, server.resolveUrl(path), { ...sent, token }).catch((error) => {
      throw unreachable ? new Unreachable(unreachable) : error;
    });
    const result = read(requireOk(answer, failure));
    if (result === null) throw new Failure(answer.reason || failure);
    return result;
  });
}

/** The token for this address, or "". Whatever host a record names, only our server gets it. */
export function tokenFor(server: Pick<ServerAccess, 'normalizeUrlInput' | 'getAuthToken'>, address: string): string {
  return server.normalizeUrlInput(address).path && server.getAuthToken();
}
