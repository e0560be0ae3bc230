import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Room, User } from '../../protocol/records';
import type { Session } from '../core/session/session';

export interface RoomSearchState {
  query: string;
  /** "searching" from the first letter until the server has answered the latest query. */
  phase: 'idle' | 'searching' | 'failed';
  /** The server's answer: people, and rooms that the list may not hold yet. */
  rooms: Room[];
  users: User[];
}

export interface RoomSearch {
  readonly store: StoreApi<RoomSearchState>;
  setQuery(query: string): void;
  retry(): void;
}

/** A debounced search on the server. A new query aborts the request of the previous one. */
export function createRoomSearch(session: Session, debounceMs: number): RoomSearch {
  const store = createStore<RoomSearchState>(() => ({ query: '', phase: 'idle', rooms: [], users: [] }));
  let cancelTimer = () => {};
  let request: AbortController | undefined;

  const runSearch = async () => {
    request = new AbortController();
    const { signal } = request;
    try {
      const found = await session.search(store.getState().query.trim(), signal);
      if (!signal.aborted) store.setState({ phase: 'idle', ...found });
    } catch {
      if (!signal.aborted) store.setState({ phase: 'failed' });
    }
  };

  const setQuery = (query: string) => {
    cancelTimer();
    request?.abort();
    if (!query.trim()) return store.setState({ query, phase: 'idle', rooms: [], users: [] });
    store.setState({ query, phase: 'searching' });
    cancelTimer = session.environment.clock.after(debounceMs, () => void runSearch());
  };

  return { store, setQuery, retry: () => setQuery(store.getState().query) };
}
