import type { UntrustedRecord } from '../../protocol/untrusted';
import { readReason, ServerRefusal, Unreachable } from '../core/failure';
import { fetchWithAuth, type RequestServer } from '../core/server/requests';

/** Some requests wait for the AI provider, which the server gives 30 s. */
const TIME_LIMIT_MS = 45_000;

export interface BotRequest {
  /** POST with a body and GET without one, unless given. */
  method?: string;
  /** Sent as JSON, unless it is a form. */
  body?: object;
  /** The failure's text when the server gives none. */
  fallback: string;
}

/** The reply's record, empty when it has none. Throws a `ServerRefusal` or `Unreachable`. */
export function requestBot(server: RequestServer, path: string, request: BotRequest): Promise<UntrustedRecord> {
  const { body, method = body ? 'POST' : 'GET', fallback } = request;
  return server.withinSession(async () =>
    readJsonOrThrow(await fetchWithAuth(server, { method, path, body, timeLimitMs: TIME_LIMIT_MS }), fallback),
  );
}

function readJsonOrThrow(reply: Awaited<ReturnType<typeof fetchWithAuth>>, fallback: string): UntrustedRecord {
  const { response, record, isWebPage } = reply;
  // A Wi-Fi login or a proxy answers any request with its page and 200: the server has done nothing.
  if (response.ok && isWebPage) throw new Unreachable();
  if (response.ok) return record ?? {};
  const reason = readReason(record);
  throw new ServerRefusal(reason || fallback, response.status, Boolean(reason));
}
