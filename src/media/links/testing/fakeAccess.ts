/*
 * Gives tests a MediaAccess whose network is a function, together with a record of what went
 * through it. Requests, the number of signatures and a sign-out all collect in one shared object,
 * which tests read afterwards.
 */
import { createMemoryStorage } from '../../../core/native/testing/memoryStorage';
import { createServerAccess } from '../../../core/server/serverAccess';
import { createSignedMedia } from '../../../core/server/signedMedia';

export const HOME = 'https://qel.example';
export const TOKEN = 'secret-token';

/** The real server access and signing, over a network that `answer` plays. Signatures are "m1", "m2" and so on. */
export function createFakeAccess(answer: (url: URL) => Response | Promise<Response>) {
  const seen = { requests: [] as Request[], signatures: 0, signedOut: false };
  const server = createServerAccess({
    storage: createMemoryStorage({ qel_auth_token: TOKEN }),
    homeUrl: HOME,
    fetch: async (target, init) => {
      const request = new Request(target, init);
      const url = new URL(request.url);
      // Signing is answered here and isn't recorded, so the list of requests holds only what
      // `answer` was asked.
      if (url.pathname === '/api/media/sign') return Response.json({ mt: `m${++seen.signatures}` });
      seen.requests.push(request);
      return answer(url);
    },
  });
  server.onUnauthorized(() => {
    seen.signedOut = true;
  });
  return { server, signedMedia: createSignedMedia(server, Date), seen };
}
