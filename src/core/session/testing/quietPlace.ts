import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import type { EventsToClient } from '../../../../protocol/events';
import type { OwnUser } from '../../../../protocol/records';
import { createMemoryVault } from '../../crypto/testing/memoryVault';
import type { NotificationRequest } from '../../native/notifications';
import { createMemoryStorage } from '../../native/testing/memoryStorage';
import { createServerAccess } from '../../server/serverAccess';
import type { Environment, EventChannel } from '../environment';
import { createManualClock } from './manualClock';

/**
 * Environment in which nothing happens by itself: the test answers requests, sends events and moves the clock.
 * The given person is signed in, and the room's texts are plain, as in the oldest clients.
 */
export async function createQuietPlace(user: OwnUser) {
  const storage = createMemoryStorage({ qel_user: JSON.stringify(user), qel_auth_token: 'token' });
  const vault = createMemoryVault();
  await vault.saveMasterKeyToVault(await deriveGroupRoomKey('some master key'));
  const clock = createManualClock();
  const requests: string[] = [];
  const notifications: NotificationRequest[] = [];
  const answers = new Map<string, () => object | Promise<object>>();
  const channel = createQuietChannel();
  const watchers = new Set<() => void>();
  const attention = { isForeground: true };

  const answer = async (target: string | URL | Request) => {
    const { pathname } = new URL(String(target));
    requests.push(pathname);
    return Response.json((await answers.get(pathname)?.()) ?? {});
  };
  const environment: Environment = {
    storage,
    vault,
    clock,
    server: createServerAccess({ storage, homeUrl: 'http://server', fetch: answer }),
    transfer: {
      uploadEncryptedFile: () => Promise.reject(new Error('no uploads here')),
      downloadAndDecryptFile: () => Promise.reject(new Error('no downloads here')),
    },
    connect: () => channel.channel,
    visibility: {
      isForeground: () => attention.isForeground,
      isFocused: () => attention.isForeground,
      subscribe: (watcher) => {
        watchers.add(watcher);
        return () => watchers.delete(watcher);
      },
    },
    notify: (request) => void notifications.push(request),
    showError: () => undefined,
    objectUrls: { create: () => 'blob:', revoke: () => undefined },
    shell: { isNative: false, saveSession: () => undefined, clearSession: () => undefined },
  };

  return {
    environment,
    clock,
    storage,
    notifications,
    ...channel,
    answers,
    /** How often this path was asked for. */
    countRequests: (path: string) => requests.filter((asked) => asked === path).length,
    look(isForeground: boolean) {
      attention.isForeground = isForeground;
      for (const watcher of watchers) watcher();
    },
    settle: () => new Promise((resolve) => setTimeout(resolve, 0)),
  };
}

function createQuietChannel() {
  const listeners = new Map<string, (payload?: unknown) => void>();
  const sent: { name: string; payload: unknown }[] = [];
  let hear: ((name: string, payload: unknown) => void) | null = null;
  const channel = {
    connected: false,
    on: (name: string, listener: (payload?: unknown) => void) => listeners.set(name, listener),
    onAny: (listener: typeof hear) => {
      hear = listener;
    },
    off: () => listeners.clear(),
    offAny: () => {
      hear = null;
    },
    emit: (name: string, payload: unknown) => sent.push({ name, payload }),
    emitWithAck: async (name: string, payload: unknown) => {
      sent.push({ name, payload });
      return { ok: true };
    },
    connect: () => undefined,
    disconnect: () => {
      channel.connected = false;
    },
  };
  return {
    channel: channel as unknown as EventChannel,
    sent,
    connect() {
      channel.connected = true;
      listeners.get('connect')?.();
    },
    refuse: (message: string) => listeners.get('connect_error')?.({ message }),
    receive: <Name extends keyof EventsToClient>(name: Name, ...payload: Parameters<EventsToClient[Name]>) =>
      hear?.(name, payload[0]),
  };
}
