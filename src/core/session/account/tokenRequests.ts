import { fetchAnswer, requireOk } from '../../server/fetchAnswer';
import type { ServerAccess } from '../../server/serverAccess';

/** A request for a session that isn't stored, or no longer. */
export async function fetchWithToken<Reply>(
  server: ServerAccess,
  token: string,
  path: string,
  body?: object,
): Promise<Reply> {
  // Signing out must arrive although the page closes.
  const answer = await fetchAnswer(server.fetch, path, { body, token, keepalive: true });
  return (requireOk(answer) ?? {}) as Reply;
}

/** Tells the server that a session is over. Nobody waits for it, and nobody needs the answer. */
export function endToken(server: ServerAccess, token: string): void {
  if (!token) return;
  fetchWithToken(server, token, '/api/auth/logout', {}).catch(() => undefined);
}
