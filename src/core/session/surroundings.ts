import type { Socket } from 'socket.io-client';
import type { EventsFromClient, EventsToClient } from '../../../protocol/events';
import type { KeyVault } from '../crypto/vault';
import type { NotificationRequest } from '../native/notifications';
import type { ServerAccess } from '../server/serverAccess';
import type { FileTransfer } from '../transfer/transfer';

export type EventChannel = Socket<EventsToClient, EventsFromClient>;

/** Texts by name that outlive the page: the browser's local storage, or a map in a test. May throw. */
export interface TextStorage {
  getItem(name: string): string | null;
  setItem(name: string, text: string): void;
  removeItem(name: string): void;
  names(): string[];
}

export interface Clock {
  now(): number;
  /** Runs once after the time; the returned function calls it off. */
  after(ms: number, run: () => void): () => void;
}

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

/** What the Android and desktop shells want to know of a session; a plain page ignores it. */
export interface SessionShell {
  isNative: boolean;
  saveSession(session: { userId: string; serverUrl: string; token: string }): void;
  clearSession(): void;
}

/**
 * Everything a session needs from outside, so that a test can hold many sessions in one process.
 * Nothing in `core/session` reaches for the platform past this record.
 */
export interface Surroundings {
  storage: TextStorage;
  vault: KeyVault;
  server: ServerAccess;
  transfer: FileTransfer;
  connect(url: string, token: string): EventChannel;
  clock: Clock;
  visibility: Visibility;
  notify(request: NotificationRequest): void;
  /** Shows a failure that no caller waits for any more, such as a refusal that came late. */
  showError(text: string): void;
  objectUrls: ObjectUrls;
  shell: SessionShell;
}
