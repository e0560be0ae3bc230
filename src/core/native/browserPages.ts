import { openChannel } from '../tools/openChannel';
import { wait } from '../tools/wait';

const own = Math.random().toString(36).slice(2);
const lockOf = (page: string) => `qel_page_${page}`;

// Held as long as the page lives, however it ends. Where storage is blocked, locks are too: then no page leaves anything.
navigator.locks?.request(lockOf(own), () => new Promise(() => {})).catch(() => undefined);

/** A page hears a little later what another one has stored. */
const STORED_FOR_ALL_MS = 2000;

const channel = openChannel('qel_pages');

/** This page among all that the browser has open. */
export const browserPages = {
  own,
  whenGone: (name: string, takeOver: () => boolean): void => {
    // Not for ever: its session may end, or something may come to lie there that it didn't see.
    const keep = () => (takeOver() ? wait(STORED_FOR_ALL_MS) : undefined);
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
