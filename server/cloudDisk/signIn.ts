/*
 * Lets a developer connect the disk through the provider's sign-in page, in two requests. The
 * first remembers a random state and returns the address of that page; the second is the
 * provider's redirect, which brings the state back with a code. The code is exchanged for a token,
 * the disk is connected with it, and the mover tries again at once. The states live in memory, so
 * a restart ends every sign-in that has begun.
 */
import { randomBytes } from 'node:crypto';
import type { FastifyRequest } from 'fastify';
import type { YaDiskOAuthStart } from '../../protocol/cloudDisk';
import type { Caller, Server } from '../base/context';
import { Fields } from '../base/fields';
import { sameSecret } from '../base/passwords';
import { badRequest, Refusal } from '../base/refusal';
import { requireDeveloper } from '../people/users';
import type { Disk } from './Disk';
import type { Mover } from './Mover';
import type { OAuth } from './OAuth';
import { sendResultPage } from './resultPage';

const CALLBACK_PATH = '/api/dev/yadisk/oauth/callback';
const STATE_LIFETIME_MS = 10 * 60_000;

/** As the developer reaches this server, also through a proxy that ends https. */
export function callbackUrl({ headers, protocol, host }: FastifyRequest): string {
  return `${headers['x-forwarded-proto'] === 'https' ? 'https' : protocol}://${host}${CALLBACK_PATH}`;
}

/** Connecting through the provider's sign-in page. */
export function signIn(server: Server, { disk, oauth, mover }: { disk: Disk; oauth: OAuth; mover: Mover }): void {
  const { http, now } = server;
  /** The latest sign-in that each developer has begun. */
  const pending = new Map<string, { caller: Caller; state: string; expiresAt: number }>();

  http.post('/api/dev/yadisk/oauth/start', async (request): Promise<YaDiskOAuthStart> => {
    const { caller } = request;
    requireDeveloper(server, caller);
    const { clientId, clientSecret } = disk.settings;
    if (!clientId || !clientSecret) throw badRequest('Сначала укажите Client ID и Client Secret');
    const state = randomBytes(32).toString('base64url');
    // Replaces an earlier state of the same developer, whose link thereby stops working.
    pending.set(caller.id, { caller, state, expiresAt: now() + STATE_LIFETIME_MS });
    return { authUrl: oauth.authUrl(callbackUrl(request), state) };
  });

  // The provider's redirect carries no token of ours: only the state counts.
  http.get(CALLBACK_PATH, { config: { open: true }, exposeHeadRoute: false }, async (request, reply) => {
    try {
      const query = new Fields(request.query);
      // The state is used up before anything else is looked at, so a denied or failed sign-in has
      // to begin anew. The developer's right is checked again, as it may have been withdrawn since
      // the start.
      requireDeveloper(server, takeState(query.text('state', 100)));
      const code = query.text('code', 1000);
      if (!code) throw badRequest('Доступ к Диску не был разрешён');
      // If the exchange fails, `connect` isn't reached and the disk keeps its settings.
      await disk.connect(await oauth.exchangeCode(code));
      mover.retryNow();
      return sendResultPage(reply);
    } catch (error) {
      // The person sees a page here, so a refusal becomes one, with its own status. Other errors
      // go on to the server's handling.
      if (error instanceof Refusal) return sendResultPage(reply, error);
      throw error;
    }
  });

  function takeState(state: string): Caller {
    const begun = [...pending.values()].find((entry) => sameSecret(entry.state, state));
    if (!begun || begun.expiresAt <= now()) throw badRequest('Ссылка для входа устарела');
    pending.delete(begun.caller.id);
    return begun.caller;
  }
}
