import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import type { EventsToClient } from '../../../../protocol/events';
import type { OutgoingMessage, OwnUser } from '../../../../protocol/records';
import { createMemoryVault } from '../../crypto/testing/memoryVault';
import type { NotificationRequest } from '../../native/notifications';
import { createMemoryPages, createMemoryStorage } from '../../native/testing/memoryStorage';
import { createServerAccess } from '../../server/serverAccess';
import type { Environment, EventChannel } from '../environment';
import { createManualClock } from './manualClock';

/** That of whoever is signed in there. */
export const quietMasterKey = deriveGroupRoomKey('some master key');

/**
 * Environment in which nothing happens by itself: the test answers requests, sends events and moves the clock.
 * The given person is signed in, and the room's texts are plain, as in the oldest clients.
 */
export async function createQuietPlace(user: OwnUser) {
  const storage = createMemoryStorage({ qel_user: JSON.stringify(user), qel_auth_token: 'token' });
  const openPage = createMemoryPages(storage);
  const vault = createMemoryVault();
  await vault.saveMasterKeyToVault(await quietMasterKey);
  const clock = createManualClock();
  const requests: { path: string; body: Record<string, unknown> }[] = [];
  const notifications: NotificationRequest[] = [];
  const notices: string[] = [];
  const answers: Answers = new Map();
  const channel = createQuietChannel(answers);
  const watchers = new Set<() => void>();
  const attention = { isForeground: true, isFocused: true };

  const answer = async (target: string | URL | Request, { body }: RequestInit = {}) => {
    const { pathname } = new URL(String(target));
    requests.push({ path: pathname, body: typeof body === 'string' ? JSON.parse(body) : {} });
    const given = (await answers.get(pathname)?.()) ?? {};
    return given instanceof Response ? given : Response.json(given);
  };
  const environment: Environment = {
    ...openPage(),
    vault,
    clock,
    server: createServerAccess({ storage, homeUrl: 'http://server', fetch: answer }),
    transfer: {
      uploadEncryptedFile: () => Promise.reject(new Error('no uploads here')),
      downloadAndDecryptFile: () => Promise.reject(new Error('no downloads here')),
      releaseDecryptedFile: () => undefined,
    },
    connect: () => channel.channel,
    visibility: {
      isForeground: () => attention.isForeground,
      isFocused: () => attention.isFocused,
      subscribe: (watcher) => {
        watchers.add(watcher);
        return () => watchers.delete(watcher);
      },
    },
    notify: (request) => void notifications.push(request),
    closeNotifications: (isOver) =>
      void notifications.splice(0, notifications.length, ...notifications.filter((shown) => !isOver(shown))),
    showError: (text) => void notices.push(text),
    objectUrls: { create: () => 'blob:', revoke: () => undefined },
    shell: { isNative: false, saveSession: () => undefined, clearSession: () => undefined },
  };

  const settle = () => new Promise((resolve) => setTimeout(resolve, 0));

  return {
    environment,
    /** What another page of the same browser has in place of these. */
    openPage,
    clock,
    storage,
    notifications,
    notices,
    ...channel,
    /** What the server says to requests of this path, and to events that want an acknowledgement. */
    answers,
    /** Keeps these waiting until the test answers them, in any order; the first has the number 0. */
    hold(name: string) {
      const waiting: ((answer: Answer) => void)[] = [];
      answers.set(name, () => new Promise((resolve) => waiting.push(resolve)));
      return {
        count: () => waiting.length,
        async answer(number: number, answer: Answer) {
          waiting[number]?.(answer);
          await settle();
        },
      };
    },
    /** Secrets that this device has seen, by room id and key epoch: "group:2". */
    knowSecrets: async (secrets: Record<string, string>) => vault.saveRoomCodes(await quietMasterKey, secrets),
    /** The bodies of the requests to this path. */
    sentTo: (path: string) => requests.flatMap((request) => (request.path === path ? [request.body] : [])),
    /** How often this path was asked for. */
    countRequests: (path: string) => requests.filter((request) => request.path === path).length,
    look(isForeground: boolean, isFocused = isForeground) {
      Object.assign(attention, { isForeground, isFocused });
      for (const watcher of watchers) watcher();
    },
    settle,
  };
}

type Answer = object | Promise<object>;
type Answers = Map<string, () => Answer>;

function createQuietChannel(answers: Answers) {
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
      return answers.get(name)?.() ?? { ok: true };
    },
    timeout: () => channel,
    connect: () => undefined,
    disconnect: () => {
      channel.connected = false;
    },
  };
  return {
    channel: channel as unknown as EventChannel,
    sent,
    sentMessages: () =>
      sent.flatMap(({ name, payload }) => (name === 'message:send' ? [payload as OutgoingMessage] : [])),
    connect() {
      channel.connected = true;
      listeners.get('connect')?.();
    },
    breakConnection() {
      channel.connected = false;
      listeners.get('disconnect')?.('transport close');
    },
    refuse: (message: string) => listeners.get('connect_error')?.({ message }),
    receive: <Name extends keyof EventsToClient>(name: Name, ...payload: Parameters<EventsToClient[Name]>) =>
      hear?.(name, payload[0]),
  };
}
