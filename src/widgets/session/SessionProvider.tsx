import { createContext, type ReactNode, useContext } from 'react';
import { useStore } from 'zustand';
import type { Layout } from '../../core/layoutChoice';
import type { Session } from '../../core/session/session';
import type { SessionState } from '../../core/session/sessionState';

const SessionContext = createContext<Session | null>(null);

export function SessionProvider({ session, children }: { session: Session; children: ReactNode }) {
  return <SessionContext value={session}>{children}</SessionContext>;
}

export function useSession(): Session {
  const session = useContext(SessionContext);
  if (!session) throw new Error('useSession outside of SessionProvider');
  return session;
}

/** What the shown layout says or does in its own way: its entry in such a table. */
export function useForLayout<Entry>(table: Record<Layout, Entry>): Entry {
  return table[useSession().getPolicy().layout];
}

/** A slice of the session's state. The selector must return what is stored, not build something new each time. */
export function useSessionState<Slice>(select: (state: SessionState) => Slice): Slice {
  return useStore(useSession().store, select);
}
