import { Refusal } from '../base/refusal';

/** Requests to the provider are slow and cost money: one person or bot can't have many of them running. */
export class ParallelLimit {
  readonly #running = new Map<string, number>();

  constructor(private readonly most: number) {}

  async run<Result>(ownerId: string, work: () => Promise<Result>): Promise<Result> {
    const running = this.#running.get(ownerId) ?? 0;
    if (running >= this.most) throw new Refusal(429, 'AI ещё занят вашими прошлыми запросами. Подождите немного.');
    this.#running.set(ownerId, running + 1);
    try {
      return await work();
    } finally {
      const left = (this.#running.get(ownerId) ?? 1) - 1;
      if (left > 0) this.#running.set(ownerId, left);
      else this.#running.delete(ownerId);
    }
  }
}
