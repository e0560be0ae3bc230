import type { Socket } from 'socket.io-client';
import type { EventsFromClient, EventsToClient } from '../../../protocol/events';
import type { KeyVault } from '../crypto/vault';
import type { NotificationRequest } from '../native/notifications';
import type { NotificationSubject } from '../native/notificationWorker';
import type { Clock, TextStorage } from '../platform';
import type { ServerAccess } from '../server/serverAccess';
import type { FileTransfer } from '../transfer/transfer';

export type EventChannel = Socket<EventsToClient, EventsFromClient>;

export interface Visibility {
  /** The page is visible, and in the Android shell the app is active. */
  isForeground(): boolean;
  /** Visible and focused: somebody is looking. */
  isFocused(): boolean;
  subscribe(listener: () => void): () => void;
}

export interface ObjectUrls {
  create(blob: Blob): string;
  revoke(url: string): void;
}

/** The pages of this browser share one storage. What one of them has begun is no business of another while it is open. */
export interface Pages {
  /** The name of this page. */
  own: string;
  /**
   * Once the page of that name has gone, asks those that wait for it one by one. After one that takes over, true, the next
   * is asked only when it can see what was stored.
   */
  whenGone(name: string, takeOver: () => boolean): void;
  /** Another page has stored or removed what lies under this name. */
  onStored(listener: (name: string) => void): () => void;
  /** The other pages hear it through `onTold`. */
  tell(message: object): void;
  onTold(listener: (message: unknown) => void): () => void;
}

/** What the Android and desktop shells need to know about a session; a plain page ignores it. */
export interface SessionShell {
  isNative: boolean;
  saveSession(session: { userId: string; serverUrl: string; token: string }): void;
  clearSession(): void;
}

/**
 * Everything a session needs from outside, so that a test can hold many sessions in one process.
 * `core/session` uses the platform only through this record.
 */
export interface Environment {
  storage: TextStorage;
  pages: Pages;
  vault: KeyVault;
  server: ServerAccess;
  transfer: FileTransfer;
  connect(url: string): EventChannel;
  clock: Clock;
  visibility: Visibility;
  notify(request: NotificationRequest): void;
  closeNotifications(isOver: (subject: NotificationSubject) => boolean): void;
  /** Shows a failure that no caller waits for any more, such as a refusal that came late. */
  showError(text: string): void;
  objectUrls: ObjectUrls;
  shell: SessionShell;
}
