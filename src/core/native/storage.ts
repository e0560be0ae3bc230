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
