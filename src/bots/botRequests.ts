import type { UntrustedRecord } from '../../protocol/untrusted';
import { type RequestServer, type ServerRequest, sendRequest } from '../core/server/requests';

/** Some requests wait for the AI provider, which the server gives 30 s. */
const TIME_LIMIT_MS = 45_000;

export interface BotRequest {
  /** POST with a body and GET without one, unless given. */
  method?: ServerRequest<unknown>['method'];
  /** Sent as JSON, unless it is a form. */
  body?: object;
  /** The failure's text when the server gives none. */
  fallback: string;
}

/** The reply's record, empty when it has none. Throws a `ServerRefusal` or `Unreachable`. */
export function requestBot(server: RequestServer, path: string, request: BotRequest): Promise<UntrustedRecord> {
  const { body, method = body ? 'POST' : 'GET', fallback } = request;
  const read = (answer: UntrustedRecord | null) => answer ?? {};
  return sendRequest(server, { method, path, body, timeLimitMs: TIME_LIMIT_MS, read, failure: fallback });
}
