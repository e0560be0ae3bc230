/** A cache whose entries expire. When it is full, the oldest one goes. */
export class RecentValues<Value> {
  /**
   * Insertion order serves as age order here. Expired entries stay, and count towards the
   * capacity, until replaced, deleted or pushed out.
   */
  readonly #entries = new Map<string, { value: Value; expiresAt: number }>();
  readonly #capacity: number;
  readonly #lifetimeMs: number;
  readonly #now: () => number;

  constructor(capacity: number, lifetimeMs: number, now: () => number) {
    this.#capacity = capacity;
    this.#lifetimeMs = lifetimeMs;
    this.#now = now;
  }

  get(key: string): Value | undefined {
    const entry = this.#entries.get(key);
    return entry && entry.expiresAt > this.#now() ? entry.value : undefined;
  }

  set(key: string, value: Value): void {
    // Setting an existing key would keep its old place in the map, and a fresh value could go
    // first.
    this.#entries.delete(key);
    this.#entries.set(key, { value, expiresAt: this.#now() + this.#lifetimeMs });
    const [oldest] = this.#entries.keys();
    // With capacity 2, a third key drops the first.
    if (oldest !== undefined && this.#entries.size > this.#capacity) this.#entries.delete(oldest);
  }

  delete(key: string): void {
    this.#entries.delete(key);
  }
}
