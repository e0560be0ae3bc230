import { type Answer, fetchAnswer } from '../../core/server/fetchAnswer';
import type { ServerAccess } from '../../core/server/serverAccess';
import type { SignedMedia } from '../../core/server/signedMedia';

/** What players need of the server. */
export interface MediaAccess {
  server: Pick<ServerAccess, 'fetch' | 'getAuthToken' | 'getServerUrl' | 'resolveUrl'>;
  signedMedia: SignedMedia;
}

/**
 * Asks the server about an outside link. A server may pass on the outside host's 401, which must not
 * sign the user out: so the request brings the token itself.
 */
export function askAboutLink({ server }: MediaAccess, path: string, timeLimitMs: number): Promise<Answer> {
  return fetchAnswer(server.fetch, server.resolveUrl(path), { token: server.getAuthToken(), timeLimitMs });
}
