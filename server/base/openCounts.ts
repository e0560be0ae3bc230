/** How much is open for each key: running requests of a person, readers of a file, or bytes that nobody has read yet. */
export class OpenCounts {
  readonly #counts = new Map<string, number>();

  of(key: string): number {
    return this.#counts.get(key) ?? 0;
  }

  /** The returned function says that it is closed, once. */
  open(key: string, amount = 1): () => void {
    this.#counts.set(key, this.of(key) + amount);
    return () => {
      const left = this.of(key) - amount;
      if (left > 0) this.#counts.set(key, left);
      else this.#counts.delete(key);
    };
  }
}
