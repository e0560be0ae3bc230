import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Room, User } from '../../protocol/records';
import type { Session } from '../core/session/session';

const PAUSE_MS = 250;

export interface RoomSearchState {
  query: string;
  /** From the first letter until the server has answered for the last one. */
  phase: 'idle' | 'searching' | 'failed';
  /** The server's answer: people, and rooms that the list may not hold yet. */
  rooms: Room[];
  users: User[];
}

export interface RoomSearch {
  readonly store: StoreApi<RoomSearchState>;
  type(query: string): void;
  retry(): void;
}

/** Asks the server once somebody stops typing. Answers to earlier letters are too late. */
export function createRoomSearch({ search, surroundings: { clock } }: Session): RoomSearch {
  const store = createStore<RoomSearchState>(() => ({ query: '', phase: 'idle', rooms: [], users: [] }));
  let callOff = () => {};
  let latest = 0;

  const ask = async () => {
    latest += 1;
    const request = latest;
    try {
      const found = await search(store.getState().query.trim());
      if (request === latest) store.setState({ phase: 'idle', ...found });
    } catch {
      if (request === latest) store.setState({ phase: 'failed' });
    }
  };

  const type = (query: string) => {
    callOff();
    latest += 1;
    if (!query.trim()) return store.setState({ query, phase: 'idle', rooms: [], users: [] });
    store.setState({ query, phase: 'searching' });
    callOff = clock.after(PAUSE_MS, () => void ask());
  };

  return { store, type, retry: () => type(store.getState().query) };
}

/** Chats of the list by name, by the other person's user name, or by their last message. */
export function findListedRooms(rooms: readonly Room[], query: string): Room[] {
  const text = query.trim().toLowerCase();
  const username = text.replace(/^@/, '');
  return rooms.filter(
    ({ displayName, name, dmPeer, lastMessage }) =>
      (displayName || name).toLowerCase().includes(text) ||
      (username !== '' && dmPeer?.username.toLowerCase().includes(username)) ||
      lastMessage?.text.toLowerCase().includes(text),
  );
}
