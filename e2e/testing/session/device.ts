import { io } from 'socket.io-client';
import { createMemoryVault } from '../../../src/core/crypto/testing/memoryVault';
import { Unreachable } from '../../../src/core/failure';
import { systemClock } from '../../../src/core/native/clock';
import type { NotificationRequest } from '../../../src/core/native/notifications';
import { createMemoryStorage } from '../../../src/core/native/testing/memoryStorage';
import type { Clock } from '../../../src/core/platform';
import { createServerAccess } from '../../../src/core/server/serverAccess';
import type { Environment, EventChannel } from '../../../src/core/session/environment';
import { sendFetchOnce } from '../../../src/core/transfer/send';
import { createFileTransfer } from '../../../src/core/transfer/transfer';

/** Nothing listens there. */
const NOWHERE = 'http://127.0.0.1:1';

/** A browser without a page: it keeps what a browser keeps, and its network can be cut. */
export interface Device {
  environment: Environment;
  notifications: NotificationRequest[];
  notices: string[];
  goOffline(): void;
  comeBack(): void;
  /** Whether somebody looks at the page. */
  setForeground(isForeground: boolean): void;
}

export interface Transport {
  fetch: typeof fetch;
  watch(channel: EventChannel): void;
}

export interface DeviceOptions {
  clock?: Clock;
  /** How long a request, and then its answer, is on its way. */
  travel?(): Promise<void>;
  /** Stands between the device and the server, and may change what passes. */
  transport?: Transport;
}

export function createDevice(serverUrl: string, options: DeviceOptions = {}): Device {
  const { clock = systemClock, travel, transport } = options;
  const storage = createMemoryStorage();
  const notifications: NotificationRequest[] = [];
  const notices: string[] = [];
  const channels = new Set<EventChannel>();
  const watchers = new Set<() => void>();
  let isOffline = false;
  let isForeground = true;

  /** A break also loses the answers that are still on their way: then nobody here knows what the server has done. */
  const overNetwork = async <Answer>(ask: () => Promise<Answer>): Promise<Answer> => {
    await travel?.();
    if (isOffline) throw new Unreachable();
    const answer = await ask();
    await travel?.();
    if (isOffline) throw new Unreachable();
    return answer;
  };

  const server = createServerAccess({
    storage,
    homeUrl: serverUrl,
    fetch: (target, init) => overNetwork(() => (transport?.fetch ?? fetch)(target, init)),
  });
  const aim = (channel: EventChannel) =>
    Object.assign(channel.io, { uri: isOffline ? NOWHERE : server.getServerUrl() });

  return {
    notifications,
    notices,
    environment: {
      storage,
      pages: { own: 'page', gone: async () => undefined },
      vault: createMemoryVault(),
      server,
      transfer: createFileTransfer({
        server,
        clock,
        send: (request, timers) => overNetwork(() => sendFetchOnce(request, timers)),
      }),
      connect: (url) => {
        const channel: EventChannel = io(url, {
          transports: ['websocket'],
          forceNew: true,
          autoConnect: false,
          reconnectionDelay: 10,
          reconnectionDelayMax: 50,
          timeout: 1000,
          auth: (give) => give({ token: server.getAuthToken() }),
        });
        channels.add(channel);
        transport?.watch(channel);
        aim(channel);
        return channel.connect();
      },
      clock,
      visibility: {
        isForeground: () => isForeground,
        isFocused: () => isForeground,
        subscribe: (listener) => {
          watchers.add(listener);
          return () => watchers.delete(listener);
        },
      },
      notify: (request) => void notifications.push(request),
      showError: (text) => void notices.push(text),
      objectUrls: { create: (blob) => URL.createObjectURL(blob), revoke: (url) => URL.revokeObjectURL(url) },
      shell: { isNative: false, saveSession: () => undefined, clearSession: () => undefined },
    },
    goOffline: () => {
      isOffline = true;
      for (const channel of channels) {
        aim(channel);
        // One that its session has closed would open again.
        if (channel.active) breakOff(channel);
      }
    },
    comeBack: () => {
      isOffline = false;
      for (const channel of channels) aim(channel);
    },
    setForeground: (next) => {
      isForeground = next;
      for (const watcher of watchers) watcher();
    },
  };
}

/** As a network does it: closing the connection in good order could also leave one that is just being opened in doubt. */
function breakOff(channel: EventChannel): void {
  const engine = channel.io.engine as unknown as { _onError(error: Error): void } | undefined;
  engine?._onError(new Error('offline'));
}
