import { io } from 'socket.io-client';
import { createMemoryVault } from '../../../src/core/crypto/testing/memoryVault';
import { systemClock } from '../../../src/core/native/clock';
import type { NotificationRequest } from '../../../src/core/native/notifications';
import { createMemoryPages, createMemoryStorage } from '../../../src/core/native/testing/memoryStorage';
import type { Clock } from '../../../src/core/platform';
import { createServerAccess } from '../../../src/core/server/serverAccess';
import type { Environment } from '../../../src/core/session/environment';
import { openEventChannel } from '../../../src/core/session/eventChannel';
import { sendFetchOnce } from '../../../src/core/transfer/send';
import { createFileTransfer } from '../../../src/core/transfer/transfer';
import type { LineSettings } from '../line/direction';
import { type Line, openLine } from '../line/line';

/** A browser without a page: it keeps what a browser keeps, and has a line of its own. */
export interface Device {
  environment: Environment;
  /** What a second page of the browser has in place of these. */
  openPage: ReturnType<typeof createMemoryPages>;
  line: Line;
  notifications: NotificationRequest[];
  notices: string[];
  /** Whether somebody looks at the page. */
  setForeground(isForeground: boolean): void;
}

export interface Transport {
  fetch: typeof fetch;
}

export interface DeviceOptions {
  clock?: Clock;
  line?: Partial<LineSettings>;
  /** Stands between the device and its line, and may change what passes. */
  transport?: Transport;
}

export async function createDevice(server: { url: string }, options: DeviceOptions = {}): Promise<Device> {
  const { clock = systemClock, transport } = options;
  const line = await openLine(server, options.line);
  const storage = createMemoryStorage();
  const openPage = createMemoryPages(storage);
  const notifications: NotificationRequest[] = [];
  const notices: string[] = [];
  const watchers = new Set<() => void>();
  let isForeground = true;
  const access = createServerAccess({
    storage,
    homeUrl: line.url,
    fetch: (target, init) => (transport?.fetch ?? fetch)(target, init),
  });

  return {
    openPage,
    line,
    notifications,
    notices,
    environment: {
      ...openPage(),
      vault: createMemoryVault(),
      server: access,
      transfer: createFileTransfer({ server: access, clock, send: sendFetchOnce }),
      connect: (url) =>
        openEventChannel(io, url, access, {
          reconnectionDelay: 10,
          reconnectionDelayMax: 50,
          // The line's rules for single events know nothing else, and so soon after a break it might begin with polling.
          ...(line.webSockets === 'pass' && { transports: ['websocket'] }),
        }),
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
      closeNotifications: (isOver) =>
        void notifications.splice(0, notifications.length, ...notifications.filter((shown) => !isOver(shown))),
      showError: (text) => void notices.push(text),
      objectUrls: { create: (blob) => URL.createObjectURL(blob), revoke: (url) => URL.revokeObjectURL(url) },
      shell: { isNative: false, saveSession: () => undefined, clearSession: () => undefined },
    },
    setForeground: (next) => {
      isForeground = next;
      for (const watcher of watchers) watcher();
    },
  };
}
