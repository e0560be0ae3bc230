import type { TextStorage } from '../platform';

export type QuietStorage = Omit<TextStorage, 'names'>;

/** Private windows and full disks make storage throw: then nothing is there, and nothing is kept. */
export function quietStorage(storage: TextStorage): QuietStorage {
  const attempt = <Result>(use: () => Result): Result | null => {
    try {
      return use();
    } catch {
      return null;
    }
  };
  return {
    getItem: (name) => attempt(() => storage.getItem(name)),
    setItem: (name, text) => void attempt(() => storage.setItem(name, text)),
    removeItem: (name) => void attempt(() => storage.removeItem(name)),
  };
}
