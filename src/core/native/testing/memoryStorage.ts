import type { TextStorage } from '../../platform';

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
