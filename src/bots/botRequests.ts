import { readText, type UntrustedRecord } from '../../protocol/untrusted';
import { ServerRefusal, Unreachable } from '../core/failure';
import { fetchRecord, type ServerAccess } from '../core/server/serverAccess';

/** Some requests wait for the AI provider, which the server gives 30 s. */
const TIME_LIMIT_MS = 45_000;

export type BotServer = Pick<ServerAccess, 'fetch' | 'resolveUrl' | 'getAuthToken' | 'withinSession'>;

export interface BotRequest {
  /** POST with a body and GET without one, unless given. */
  method?: string;
  /** Sent as JSON, unless it is a form. */
  body?: object;
  /** The failure's text when the server gives none. */
  fallback: string;
}

/** A request that brings its own token doesn't sign the person out when it is refused with 401. */
export function authHeaders(server: BotServer, extra: Record<string, string> = {}): Record<string, string> {
  const token = server.getAuthToken();
  return token ? { Authorization: `Bearer ${token}`, ...extra } : extra;
}

/** The reply's record, empty when it has none. Throws a `ServerRefusal` or `Unreachable`. */
export function requestBot(server: BotServer, path: string, request: BotRequest): Promise<UntrustedRecord> {
  const { body, method = body ? 'POST' : 'GET', fallback } = request;
  const init: RequestInit =
    !body || body instanceof FormData
      ? { method, body, headers: authHeaders(server) }
      : { method, body: JSON.stringify(body), headers: authHeaders(server, { 'Content-Type': 'application/json' }) };

  return server.withinSession(async () =>
    readJsonOrThrow(await fetchRecord(server.fetch, server.resolveUrl(path), init, TIME_LIMIT_MS), fallback),
  );
}

function readJsonOrThrow(reply: Awaited<ReturnType<typeof fetchRecord>>, fallback: string): UntrustedRecord {
  const { response, record, isWebPage } = reply;
  // A Wi-Fi login or a proxy answers any request with its page and 200: the server has done nothing.
  if (response.ok && isWebPage) throw new Unreachable();
  if (response.ok) return record ?? {};
  const reason = readText(record?.error);
  throw new ServerRefusal(reason || fallback, response.status, Boolean(reason));
}
