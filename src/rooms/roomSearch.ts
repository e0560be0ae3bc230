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

/** A debounced search on the server. Answers to earlier queries are ignored. */
export function createRoomSearch({ search, surroundings: { clock } }: Session, debounceMs: number): RoomSearch {
  const store = createStore<RoomSearchState>(() => ({ query: '', phase: 'idle', rooms: [], users: [] }));
  let cancelTimer = () => {};
  let latest = 0;

  const runSearch = async () => {
    latest += 1;
    const request = latest;
    try {
      const found = await search(store.getState().query.trim());
      if (request === latest) store.setState({ phase: 'idle', ...found });
    } catch {
      if (request === latest) store.setState({ phase: 'failed' });
    }
  };

  const setQuery = (query: string) => {
    cancelTimer();
    latest += 1;
    if (!query.trim()) return store.setState({ query, phase: 'idle', rooms: [], users: [] });
    store.setState({ query, phase: 'searching' });
    cancelTimer = clock.after(debounceMs, () => void runSearch());
  };

  return { store, setQuery, retry: () => setQuery(store.getState().query) };
}
