/** Shares each derivation among all who need its key, for as long as what it is made from stays the same. */
export function createDerivations() {
  const entries = new Map<string, { source: string; key: Promise<CryptoKey | null> }>();

  /** `make` gives null when a key can't be had yet: it is tried again at the next use. */
  function derive(name: string, source: string, make: () => Promise<CryptoKey | null>): Promise<CryptoKey | null> {
    const known = entries.get(name);
    if (known?.source === source) return known.key;

    const entry = { source, key: make() };
    entries.set(name, entry);
    const drop = () => {
      if (entries.get(name) === entry) entries.delete(name);
    };
    entry.key.then((key) => key ?? drop(), drop);
    return entry.key;
  }

  function forget(roomId: string) {
    for (const name of entries.keys()) {
      if (name === roomId || name.startsWith(`${roomId}:`)) entries.delete(name);
    }
  }

  return { derive, forget, reset: () => entries.clear() };
}
