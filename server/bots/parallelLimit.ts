import { OpenCounts } from '../base/openCounts';
import { Refusal } from '../base/refusal';

/** Requests to the provider are slow and cost money: one person or bot can't have many of them running. */
export class ParallelLimit {
  readonly #running = new OpenCounts();

  constructor(private readonly most: number) {}

  async run<Result>(ownerId: string, work: () => Promise<Result>): Promise<Result> {
    if (this.#running.of(ownerId) >= this.most)
      throw new Refusal(429, 'AI ещё занят вашими прошлыми запросами. Подождите немного.');
    const close = this.#running.open(ownerId);
    try {
      return await work();
    } finally {
      close();
    }
  }
}
