/*
 * Joins the page's storage, network, visibility, notifications and native or desktop shell into
 * the environment a session runs in. Storage and server access are created once, when the module
 * loads, so environments, signed media and the replaced page fetch share one address and one
 * token. The event channel, file transfer and notifications arrive later through
 * `loadConnections`, which must have finished before anything connects or transfers.
 */
import type { DesktopApi } from '../crypto/desktopStorage';
import { createKeyVault } from '../crypto/vault';
import { browserPages } from '../native/browserPages';
import { systemClock } from '../native/clock';
import { isForeground, visListeners } from '../native/foreground';
import { nativeClearSession, nativeSaveSession } from '../native/pushService';
import { isNative } from '../native/shell';
import { browserStorage, lastingForPage } from '../native/storage';
import { registerRunningWork } from '../runningWork';
import { createServerAccess, findHomeServer } from '../server/serverAccess';
import { createSignedMedia } from '../server/signedMedia';
import type { FileTransfer } from '../transfer/transfer';
import type { Environment, Visibility } from './environment';
import { openEventChannel } from './eventChannel';

export const DEFAULT_CLOUD_SERVER_URL = __QEL_DEFAULT_SERVER__;

const { qelDesktop } = window as { qelDesktop?: DesktopApi };

const storage = lastingForPage(browserStorage);

/** Where the browser stores nothing more, texts and unsent messages end with the page. */
registerRunningWork(() => {
  // True also when the browser holds an older value: with 'a new text' here and 'an earlier text'
  // there, the new one would end with the page.
  const isOnlyHere = (name: string) => storage.getItem(name) !== browserStorage.getItem(name);
  // The pattern has no anchor, so names with a server's folder in front, such as
  // `qel_of_new.example/qel_drafts_anna`, count as well.
  return storage.names().some((name) => /qel_(drafts|unsent)_/.test(name) && isOnlyHere(name)) ? 'unsent' : null;
});

/** The server of this page. */
const browserServer = createServerAccess({
  storage,
  fetch: window.fetch.bind(window),
  homeUrl: findHomeServer(
    { isInShell: isNative || qelDesktop !== undefined, protocol: location.protocol, origin: location.origin },
    DEFAULT_CLOUD_SERVER_URL,
  ),
  events: window,
});

export const browserSignedMedia = createSignedMedia(browserServer, systemClock, location.origin);

/** From here on every request of the page that goes to the server finds it and carries the token. */
export function installServerUrlFetchInterceptor(): void {
  const page = window as { __qel_fetch_installed?: boolean };
  // The mark sits on `window` and not in the module, so it holds for the page however often this
  // code is loaded.
  if (page.__qel_fetch_installed) return;
  page.__qel_fetch_installed = true;
  // `browserServer` was given the platform's fetch when the module loaded, so this replacement
  // doesn't end up calling itself.
  window.fetch = browserServer.fetch;
}

const visibility: Visibility = {
  isForeground,
  // A page can be visible beside another window that has the focus, hence the second condition and
  // the focus and blur events below.
  isFocused: () => isForeground() && document.hasFocus(),
  subscribe(listener) {
    visListeners.add(listener);
    window.addEventListener('focus', listener);
    window.addEventListener('blur', listener);
    return () => {
      visListeners.delete(listener);
      window.removeEventListener('focus', listener);
      window.removeEventListener('blur', listener);
    };
  },
};

let io: typeof import('socket.io-client').io;

let transfer: FileTransfer;

/**
 * May still be undefined when a session wants to notify; such calls are skipped, whereas `io` and
 * `transfer` have to be there.
 */
let notifications: typeof import('../native/notifications') | undefined;

/** Code that nobody needs before signing in. `connect` and `transfer` work once it is here. */
export async function loadConnections(): Promise<void> {
  const [channel, { createFileTransfer }, shown] = await Promise.all([
    import('socket.io-client'),
    import('../transfer/transfer'),
    import('../native/notifications'),
  ]);
  // Reached only when all three imports have succeeded. A failed load assigns nothing, and calling
  // again is possible.
  ({ io } = channel);
  notifications = shown;
  transfer = createFileTransfer({ server: browserServer, clock: systemClock });
}

let errorSink: Environment['showError'] = () => undefined;

/** Notices belong to a layer above this one, so the page passes in how to show them. */
export function setErrorSink(sink: Environment['showError']): void {
  errorSink = sink;
}

/** What a session in a real page lives in. */
export function createBrowserEnvironment(): Environment {
  return {
    storage,
    pages: browserPages,
    vault: createKeyVault({ storage, desktopApi: qelDesktop }),
    server: browserServer,
    transfer: {
      // These wrappers look up `transfer` at the time of the call, so an environment can be
      // created before the connections are loaded. The same goes for `io` in `connect`.
      uploadEncryptedFile: (request) => transfer.uploadEncryptedFile(request),
      downloadAndDecryptFile: (request) => transfer.downloadAndDecryptFile(request),
      releaseDecryptedFile: (file) => transfer.releaseDecryptedFile(file),
    },
    connect: (url) => openEventChannel(io, url, browserServer),
    clock: systemClock,
    visibility,
    notify: (request) => void notifications?.showPushNotification(request),
    closeNotifications: (isOver) => void notifications?.closeNotifications(isOver),
    // Reads the sink with each call, so one that is set later also serves environments that exist
    // already.
    showError: (text) => errorSink(text),
    objectUrls: { create: (blob) => URL.createObjectURL(blob), revoke: (url) => URL.revokeObjectURL(url) },
    shell: {
      isNative,
      saveSession: (session) => void nativeSaveSession(session),
      clearSession: () => {
        void nativeClearSession();
        void notifications?.closeNotifications();
      },
    },
  };
}
