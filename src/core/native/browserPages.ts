import { openChannel } from '../tools/openChannel';

const own = Math.random().toString(36).slice(2);
const lockOf = (page: string) => `qel_page_${page}`;

// Held as long as the page lives, however it ends. Where storage is blocked, locks are too: then no page leaves anything.
navigator.locks?.request(lockOf(own), () => new Promise(() => {})).catch(() => undefined);

const channel = openChannel('qel_pages');

/** This page among all that the browser has open. */
export const browserPages = {
  own,
  whenGone: (name: string, takeOver: () => boolean): void => {
    // Whoever takes over keeps the lock as well: the others get it when that page has gone too.
    const keep = () => (takeOver() ? new Promise(() => {}) : undefined);
    navigator.locks?.request(lockOf(name), keep).catch(() => undefined);
  },
  onStored: (listener: (name: string) => void): (() => void) => {
    const onStorage = ({ key }: StorageEvent) => key && listener(key);
    window.addEventListener('storage', onStorage);
    return () => window.removeEventListener('storage', onStorage);
  },
  tell: (message: object): void => channel?.postMessage(message),
  onTold: (listener: (message: unknown) => void): (() => void) => {
    const onMessage = ({ data }: MessageEvent) => listener(data);
    channel?.addEventListener('message', onMessage);
    return () => channel?.removeEventListener('message', onMessage);
  },
};
