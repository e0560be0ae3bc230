/*
 * Builds a client session around the account server, with the real keyring, account, sharing and
 * rotation code on storage and a vault in memory. Requests go through `createServerAccess` into
 * the server's `fetch`, and what comes back lands in the store and the keyring by way of
 * `context`. Timers never fire by themselves, and calls to the shell, notices and account hooks
 * are recorded in `happened`. Rooms have to be loaded with `reloadRooms` before `room`, `write` or
 * `read` can find them.
 */
import { createStore } from 'zustand/vanilla';
import { encryptString } from '../../../../protocol/crypto/texts';
import type { OwnUser, Room, WireMessage, WireRoom } from '../../../../protocol/records';
import { createMemoryVault } from '../../crypto/testing/memoryVault';
import type { KeyVault } from '../../crypto/vault';
import { createMemoryStorage } from '../../native/testing/memoryStorage';
import type { TextStorage } from '../../platform';
import { createServerAccess } from '../../server/serverAccess';
import { createAccount } from '../account/account';
import { writeStoredUser } from '../account/storedUser';
import type { Environment } from '../environment';
import { createKeyring } from '../keys/keyring';
import { createKeyRotation } from '../keys/rotation';
import { createKeySharing } from '../keys/sharing';
import { compact, type LayoutPolicy } from '../layoutPolicy';
import type { SessionContext } from '../sessionContext';
import { findRoom, type SessionState, signedOut } from '../sessionState';
import type { createAccountServer } from './accountServer';

export type AccountServer = ReturnType<typeof createAccountServer>;

/**
 * Two devices that are given the same storage and vault act as two pages of one browser. Whatever
 * is left out starts empty for that device.
 */
interface Rest {
  storage?: TextStorage;
  vault?: KeyVault;
  policy?: LayoutPolicy;
}

/** One page of one person's browser, with everything of a session that concerns keys and accounts. */
export function openDevice(server: AccountServer, { policy = compact, ...rest }: Rest = {}) {
  const storage = rest.storage ?? createMemoryStorage();
  const vault = rest.vault ?? createMemoryVault();
  // A test fires a timer by calling its `run`, which does not remove it from the list.
  const timers: { ms: number; run: () => void }[] = [];
  const happened: string[] = [];
  const environment = {
    storage,
    vault,
    server: createServerAccess({ storage, fetch: server.fetch, homeUrl: 'http://server' }),
    clock: {
      now: () => 0,
      after(ms: number, run: () => void) {
        const timer = { ms, run };
        timers.push(timer);
        // Changes the array in place, because the test holds this same array through the returned
        // `timers`.
        return () => void timers.splice(0, timers.length, ...timers.filter((other) => other !== timer));
      },
    },
    shell: { isNative: false, saveSession: () => undefined, clearSession: () => void happened.push('shell cleared') },
  } as unknown as Environment;
  const store = createStore<SessionState>(() => signedOut);
  // `context` is declared further down, so this callback must not run before `openDevice` has got
  // there.
  const keyring = createKeyring(environment, { onRoomsOutdated: () => void context.reloadRooms() });

  const context: SessionContext = {
    environment,
    store,
    keyring,
    getPolicy: () => policy,
    setSessionUser(user) {
      store.setState({ user });
      keyring.setUser(user);
      writeStoredUser(storage, user);
    },
    mergeSessionUser(patch) {
      const { user } = store.getState();
      // Goes through `setSessionUser` so that the store, the keyring and the storage all get the
      // merged user.
      context.setSessionUser({ ...user, ...patch } as OwnUser);
      return store.getState().user;
    },
    patchRoom: (roomId, patch) =>
      store.setState(({ rooms }) => ({
        rooms: rooms.map((room) => (room.id === roomId ? { ...room, ...patch } : room)),
      })),
    fetchRooms: async () => (await environment.server.apiFetch<{ rooms: WireRoom[] }>('/api/rooms')).rooms,
    async reloadRooms() {
      const rooms = await context.fetchRooms().catch(() => null);
      // A failed request leaves the rooms as they were.
      if (!rooms) return;
      // The keyring hears of the rooms before the store does, so whoever reacts to the store finds
      // it informed.
      for (const room of rooms) keyring.noteRoom(room);
      store.setState({ rooms: rooms.map((room) => ({ ...room, lastMessage: null })), roomsPhase: 'ready' });
    },
    notice: (text) => void happened.push(text),
  };

  const account = createAccount(context, {
    stop: () => void happened.push('stopped'),
    forget({ keepDrafts }) {
      happened.push(keepDrafts ? 'drafts kept' : 'drafts erased');
      store.setState(signedOut);
    },
  });

  return {
    storage,
    vault,
    context,
    store,
    keyring,
    account,
    happened,
    timers,
    sharing: createKeySharing(context),
    rotation: createKeyRotation(context),
    get userId() {
      return store.getState().user?.id ?? '';
    },
    room(roomId: string): Room {
      const room = findRoom(store.getState(), roomId);
      if (!room) throw new Error(`${roomId} is not listed`);
      return room;
    },
    /** What a member writes, as it travels. */
    async write(roomId: string, text: string): Promise<WireMessage> {
      // Sends nothing: the message is only encrypted with this device's key and returned, for
      // another device to pass to `read`. The text also serves as its id.
      const found = await keyring.roomKey(this.room(roomId));
      if (!found) throw new Error('no key');
      const { key, keyEpoch } = found;
      return { id: text, roomId, keyEpoch, type: 'text', text: await encryptString(key, text) } as WireMessage;
    },
    async read(message: WireMessage): Promise<string> {
      return (await keyring.decryptMessage(message, this.room(message.roomId))).text;
    },
  };
}

export type Device = ReturnType<typeof openDevice>;
