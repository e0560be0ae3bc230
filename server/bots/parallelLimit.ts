import { OpenCounts } from '../base/openCounts';
import { Refusal } from '../base/refusal';

/** Sounds stay in memory until the provider has listened to them, which is slow: nobody can have many of them waiting. */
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
