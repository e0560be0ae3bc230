import { ServerRefusal, Unreachable } from '../../failure';
import type { ServerAccess } from '../../server/serverAccess';

const TIME_LIMIT_MS = 12_000;

/** A request for a session that isn't stored, or no longer. */
export async function fetchWithToken<Reply>(
  server: ServerAccess,
  token: string,
  path: string,
  body?: object,
): Promise<Reply> {
  const response = await server
    .fetch(path, {
      method: body ? 'POST' : 'GET',
      headers: { Authorization: `Bearer ${token}`, ...(body && { 'Content-Type': 'application/json' }) },
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
      // Signing out must arrive although the page closes.
      keepalive: true,
    })
    .catch(() => {
      throw new Unreachable();
    });
  if (!response.ok) throw new ServerRefusal(`Ошибка сервера (${response.status})`, response.status, false);
  return response.json();
}

/** Tells the server that a session is over. Nobody waits for it, and nobody needs the answer. */
export function endToken(server: ServerAccess, token: string): void {
  if (!token) return;
  fetchWithToken(server, token, '/api/auth/logout', {}).catch(() => undefined);
}
