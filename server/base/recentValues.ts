interface Expiry {
  lifetimeMs: number;
  now(): number;
}

/** A cache that keeps the newest values, and each only for its lifetime if there is one. */
export class RecentValues<Value> {
  /** The oldest first. */
  readonly #entries = new Map<string, { value: Value; expiresAt: number }>();

  constructor(
    private readonly maxEntries: number,
    private readonly expiry: Expiry = { lifetimeMs: Number.POSITIVE_INFINITY, now: () => 0 },
  ) {}

  get(key: string): Value | undefined {
    const entry = this.#entries.get(key);
    return entry && entry.expiresAt > this.expiry.now() ? entry.value : undefined;
  }

  set(key: string, value: Value): void {
    this.#entries.delete(key);
    this.#entries.set(key, { value, expiresAt: this.expiry.now() + this.expiry.lifetimeMs });
    const [oldest] = this.#entries.keys();
    if (oldest !== undefined && this.#entries.size > this.maxEntries) this.#entries.delete(oldest);
  }

  delete(key: string): void {
    this.#entries.delete(key);
  }

  clear(): void {
    this.#entries.clear();
  }
}
