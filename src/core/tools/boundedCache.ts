export interface CacheBounds<Value> {
  maxEntries?: number;
  /** Bounds the weights of all entries together: bytes, or characters. */
  maxWeight?: number;
  weigh?(value: Value): number;
  /** What was stored first leaves first, however often it was read or replaced. */
  isFirstInFirstOut?: boolean;
  /** Called once for each value that leaves the cache, except by `take`. */
  release?(value: Value): void;
}

/** Drops the least recently used entry first. The newest one stays in any case, however heavy it is. */
export class BoundedCache<Key, Value> {
  /** In the order in which they leave. */
  readonly #entries = new Map<Key, Value>();
  readonly #bounds: CacheBounds<Value>;
  #weight = 0;

  constructor(bounds: CacheBounds<Value>) {
    this.#bounds = bounds;
  }

  get size(): number {
    return this.#entries.size;
  }

  /** What leaves first comes first. */
  keys(): Key[] {
    return [...this.#entries.keys()];
  }

  has(key: Key): boolean {
    return this.#entries.has(key);
  }

  get(key: Key): Value | undefined {
    const value = this.#entries.get(key);
    if (value === undefined || this.#bounds.isFirstInFirstOut) return value;
    this.#entries.delete(key);
    this.#entries.set(key, value);
    return value;
  }

  set(key: Key, value: Value): void {
    const { isFirstInFirstOut, maxEntries = Infinity, maxWeight = Infinity, release } = this.#bounds;
    const before = this.#entries.get(key);
    if (before !== undefined) this.#weight -= this.#weigh(before);
    if (!isFirstInFirstOut) this.#entries.delete(key);
    this.#entries.set(key, value);
    this.#weight += this.#weigh(value);
    if (before !== undefined && before !== value) release?.(before);

    for (const oldest of this.#entries.keys()) {
      if (this.size === 1 || (this.size <= maxEntries && this.#weight <= maxWeight)) break;
      if (oldest !== key) this.delete(oldest);
    }
  }

  /** Removes the entry without releasing its value: from now on that is the caller's task. */
  take(key: Key): Value | undefined {
    const value = this.#entries.get(key);
    if (value === undefined) return undefined;
    this.#entries.delete(key);
    this.#weight -= this.#weigh(value);
    return value;
  }

  delete(key: Key): void {
    const value = this.take(key);
    if (value !== undefined) this.#bounds.release?.(value);
  }

  clear(): void {
    for (const key of this.keys()) this.delete(key);
  }

  #weigh(value: Value): number {
    return this.#bounds.weigh?.(value) ?? 0;
  }
}
