/*
 * Stands in for the browser's storage in tests: one storage for a single session, and several
 * pages around a shared one. Pages made by the same `createMemoryPages` call hear of each other's
 * changes and messages through common listeners, later and never their own.
 */
import type { TextStorage } from '../../platform';
import { createListeners } from '../../tools/listeners';

/** For sessions without a browser around them. */
export function createMemoryStorage(start: Record<string, string> = {}): TextStorage {
  const texts = new Map(Object.entries(start));
  return {
    getItem: (name) => texts.get(name) ?? null,
    setItem: (name, text) => void texts.set(name, text),
    removeItem: (name) => void texts.delete(name),
    names: () => [...texts.keys()],
  };
}

/** The pages of a browser share its storage. Each hears a little later what another one has changed there. */
export function createMemoryPages(shared: TextStorage) {
  const changes = createListeners<{ by: string; name: string }>();
  const messages = createListeners<{ by: string; message: unknown }>();
  const closings = new Map<string, Promise<void>>();

  return function openPage() {
    const own = `page ${closings.size + 1}`;
    let close = () => {};
    // The promise runs its function at once, so `close` is the real one before the page is
    // returned.
    closings.set(own, new Promise((resolve) => (close = resolve)));
    const change = (name: string, run: () => void) => {
      const before = shared.getItem(name);
      run();
      // Writing the same text again tells nobody.
      if (shared.getItem(name) !== before) setTimeout(() => changes.emit({ by: own, name }));
    };
    const storage: TextStorage = {
      ...shared,
      setItem: (name, text) => change(name, () => shared.setItem(name, text)),
      removeItem: (name) => change(name, () => shared.removeItem(name)),
    };
    const pages = {
      own,
      // A name that no page has counts as gone, so `takeOver` then runs almost at once.
      whenGone: (name: string, takeOver: () => boolean) => void Promise.resolve(closings.get(name)).then(takeOver),
      onStored: (listener: (name: string) => void) => changes.add(({ by, name }) => by !== own && listener(name)),
      // The copy is made when the timer fires, so the sender must not alter the message right
      // after telling it.
      tell: (message: object) => void setTimeout(() => messages.emit({ by: own, message: structuredClone(message) })),
      onTold: (listener: (message: unknown) => void) =>
        messages.add(({ by, message }) => by !== own && listener(message)),
    };
    return { storage, pages, close };
  };
}
