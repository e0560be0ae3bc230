/*
 * Runs in the page for the benchmark of the chat list. One function signs anna in on a real
 * server, starts a session over storage and a vault kept in memory, and times it until every room
 * shows its decrypted preview. The other times as many group key derivations with no session
 * around them. Loading the module replaces the platform's `deriveKey` with one that counts, and
 * the count starts anew after the sign-in.
 */
import { io } from 'socket.io-client';
import { deriveAuthPassword, deriveGroupRoomKey, deriveMasterKeyV4 } from '../protocol/crypto/derive';
import { createMemoryVault } from '../src/core/crypto/testing/memoryVault';
import { systemClock } from '../src/core/native/clock';
import { createMemoryPages, createMemoryStorage } from '../src/core/native/testing/memoryStorage';
import { createServerAccess } from '../src/core/server/serverAccess';
import { createSession } from '../src/core/session/assembly/createSession';
import type { Environment } from '../src/core/session/environment';
import { compact } from '../src/core/session/layoutPolicy';
import { createFileTransfer } from '../src/core/transfer/transfer';

/** Counts the keys that are made, and not those that are only asked for. */
let derived = 0;
/**
 * Kept before the property is replaced, or the counting version would call itself. It is bound
 * because the platform's method refuses to run without its own object.
 */
const deriveKey = crypto.subtle.deriveKey.bind(crypto.subtle) as (...parts: unknown[]) => Promise<CryptoKey>;
Object.defineProperty(crypto.subtle, 'deriveKey', {
  value: async (...parts: unknown[]) => {
    const key = await deriveKey(...parts);
    derived += 1;
    return key;
  },
});

/** A browser in which somebody is signed in already. */
async function signIn(serverUrl: string, password: string, kdfSalt: string): Promise<Environment> {
  const storage = createMemoryStorage();
  const server = createServerAccess({ storage, fetch: fetch.bind(window), homeUrl: serverUrl });
  const request = { username: 'anna', authHash: await deriveAuthPassword(password) };
  const { user, token } = await server.apiFetch<{ user: object; token: string }>('/api/auth/login', request);
  storage.setItem('qel_user', JSON.stringify(user));
  // The token serves the requests here and the socket further down, so the login has to come
  // first.
  server.setAuthToken(token);
  const vault = createMemoryVault();
  // The group codes are encrypted with this key, so it has to be in the vault before the session
  // opens them.
  await vault.saveMasterKeyToVault(await deriveMasterKeyV4(password, kdfSalt));
  return {
    ...createMemoryPages(storage)(),
    vault,
    server,
    transfer: createFileTransfer({ server, clock: systemClock }),
    connect: (url) => io(url, { transports: ['websocket'], auth: { token } }),
    clock: systemClock,
    visibility: { isForeground: () => true, isFocused: () => true, subscribe: () => () => undefined },
    notify: () => undefined,
    closeNotifications: () => undefined,
    showError: () => undefined,
    objectUrls: { create: () => '', revoke: () => undefined },
    shell: { isNative: false, saveSession: () => undefined, clearSession: () => undefined },
  };
}

/** From the start of the session to the last preview, with the keys that were there before the names. */
export async function openList(serverUrl: string, password: string, kdfSalt: string, count: number) {
  const environment = await signIn(serverUrl, password, kdfSalt);
  // Keys made while signing in do not belong to the list.
  derived = 0;
  const started = performance.now();
  const session = createSession(environment, compact);
  // Means that the names have not been seen yet. Zero cannot say that, as it is the result hoped
  // for.
  let keysBeforeNames = -1;
  await new Promise<void>((resolve) => {
    // Subscribes before the session starts, so that no state slips by unseen.
    session.store.subscribe(({ rooms }) => {
      // The first state with all the rooms sets the number; later ones find it set and leave it.
      if (keysBeforeNames < 0 && rooms.length === count) keysBeforeNames = derived;
      // The benchmark's messages begin with this word, so a room without a message, or with one
      // not yet decrypted, keeps the clock running.
      if (rooms.length === count && rooms.every(({ lastMessage }) => lastMessage?.text.startsWith('Привет'))) resolve();
    });
    void session.start();
  });
  const ms = performance.now() - started;
  session.dispose();
  return { ms, keysBeforeNames };
}

export async function deriveSideBySide(count: number): Promise<number> {
  const started = performance.now();
  // A different secret for each call, as each group has, and all of them started at once.
  await Promise.all(Array.from({ length: count }, () => deriveGroupRoomKey(crypto.randomUUID())));
  return performance.now() - started;
}
