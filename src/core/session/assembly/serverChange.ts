import { createLatest } from '../../tools/latest';
import type { Account } from '../account/account';
import { hostOf, type ServerRecords } from '../serverRecords';
import type { Session } from '../session';
import type { SessionCore } from '../sessionContext';

const SIGN_IN_AGAIN = 'Адрес сервера обновлён. Войдите заново.';
const UNSENT_WAITS = 'Неотправленные сообщения ждут возвращения на прежний адрес.';

/** A token is shown only to the server that issued it: the address changes here, and nowhere else. */
export function createServerChange(
  core: SessionCore,
  account: Account,
  records: ServerRecords,
): Pick<Session, 'auth' | 'changeServer'> {
  const { store, environment, channel } = core;
  const { server } = environment;
  const signIns = new Set<Promise<void>>();
  const changes = createLatest();
  let serverLeft = new AbortController();

  function signOut(isOtherServer: boolean): void {
    const { user, unsentCount } = store.getState();
    const leavesUnsent = isOtherServer && unsentCount > 0;
    const notice = user ? [SIGN_IN_AGAIN, ...(leavesUnsent ? [UNSENT_WAITS] : [])].join(' ') : undefined;
    // What was written for the old server is there again for whoever returns to it.
    const logout = () => account.logout(notice, 'everything');
    if (notice) logout();
    // Another page of this browser has signed in since.
    if (server.getAuthToken()) logout();
  }

  return {
    auth(request) {
      const signal = AbortSignal.any([serverLeft.signal, ...(request.signal ? [request.signal] : [])]);
      const signIn = account.auth({ ...request, signal }).finally(() => signIns.delete(signIn));
      signIns.add(signIn);
      return signIn;
    },

    async changeServer(text) {
      const change = changes.begin();
      const address = await server.checkServerUrl(text);
      // A running sign-in would use its token at whatever address is stored then, and may wait for its turn for minutes.
      if (address !== server.getServerUrl()) {
        serverLeft.abort();
        serverLeft = new AbortController();
      }
      while (signIns.size > 0) await Promise.allSettled(signIns);
      if (!change.isLatest()) return 'unchanged';

      const before = server.getServerUrl();
      const isOtherOrigin = originOf(address) !== originOf(before);
      // First: the logout must still go to the old server.
      if (isOtherOrigin) signOut(hostOf(address) !== hostOf(before));
      records.changeServer(() => server.setServerUrl(text.trim() && address));
      if (address === before) return 'unchanged';
      const { user } = store.getState();
      if (!user) return 'signedOut';
      channel.open(user);
      return 'reconnecting';
    },
  };
}

function originOf(address: string): string {
  try {
    return new URL(address).origin;
  } catch {
    return '';
  }
}
