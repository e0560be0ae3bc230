import { createStore } from 'zustand/vanilla';
import { systemClock } from '../../core/native/clock';
import type { ServerAccess } from '../../core/server/serverAccess';
import type { Environment } from '../../core/session/environment';
import type { Session } from '../../core/session/session';
import { type SessionState, signedOut } from '../../core/session/sessionState';

/** Every avatar asks where its picture lies, and the version badge times its taps. The rest is what the test gives. */
export function standInEnvironment(server: Partial<ServerAccess> = {}): Environment {
  return { clock: systemClock, server: { resolveUrl: (path: string) => path, ...server } } as Environment;
}

/**
 * A session for showing and testing single components: the given state and operations, nothing else.
 * Calling anything else is an error that names it.
 */
export function standInSession(state: Partial<SessionState> = {}, operations: Partial<Session> = {}): Session {
  const given: Partial<Session> = {
    store: createStore<SessionState>(() => ({ ...signedOut, ...state })),
    environment: standInEnvironment(),
    onMessageChange: () => () => undefined,
    ...operations,
  };
  return new Proxy(given as Session, {
    get(target, name, receiver) {
      if (name in target || typeof name === 'symbol') return Reflect.get(target, name, receiver);
      throw new Error(`The stand-in session has no "${name}"`);
    },
  });
}
