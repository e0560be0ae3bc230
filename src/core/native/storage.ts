import type { TextStorage } from '../platform';

/** The browser's local storage. Where the browser forbids it, it reads as empty. */
export const browserStorage: TextStorage = {
  getItem(name) {
    try {
      return localStorage.getItem(name);
    } catch {
      return null;
    }
  },
  setItem: (name, text) => localStorage.setItem(name, text),
  removeItem: (name) => localStorage.removeItem(name),
  names() {
    try {
      return Object.keys(localStorage);
    } catch {
      return [];
    }
  },
};

/** What the storage refuses to keep lasts until the page ends: a blocked or full one must not end a session. */
export function lastingForPage(storage: TextStorage): TextStorage {
  const refused = new Map<string, string>();
  return {
    getItem: (name) => refused.get(name) ?? storage.getItem(name),
    setItem(name, text) {
      refused.delete(name);
      try {
        storage.setItem(name, text);
      } catch {
        refused.set(name, text);
      }
    },
    removeItem(name) {
      refused.delete(name);
      try {
        storage.removeItem(name);
      } catch {
        // Where nothing may be touched, nothing lies.
      }
    },
    names: () => [...new Set([...storage.names(), ...refused.keys()])],
  };
}
