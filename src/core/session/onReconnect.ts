import type { Session } from './session';

/** Events sent while the connection was down are lost, so `refetch` runs when it is back. Returns the unsubscribe. */
export function onReconnect({ store }: Pick<Session, 'store'>, refetch: () => void): () => void {
  return store.subscribe((now, before) => {
    if (now.connected && !before.connected) refetch();
  });
}
