/** Work that runs one at a time for each key, in the order in which it came. */
export class Queues {
  readonly #queues = new Map<string, { length: number; last: Promise<unknown> }>();

  async run<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
    const queue = this.#queues.get(key) ?? { length: 0, last: Promise.resolve() };
    const result = queue.last.then(work);
    queue.last = result.catch(() => {});
    queue.length += 1;
    this.#queues.set(key, queue);
    try {
      return await result;
    } finally {
      queue.length -= 1;
      if (queue.length === 0) this.#queues.delete(key);
    }
  }
}
