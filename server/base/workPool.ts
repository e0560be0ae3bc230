import { RecentValues } from './recentValues';

/** So long everybody else goes before somebody who has had a turn. */
const PAUSE_MS = 10 * 60_000;
const MAX_REMEMBERED = 10_000;

/** A semaphore: at most so much work at once. The rest waits, in the order in which it came. */
export class WorkPool {
  readonly #atOnce: number;
  /** The next one first. */
  readonly #waiting: { since: number; begin: () => void }[] = [];
  readonly #lastTurns = new RecentValues<number>(MAX_REMEMBERED);
  #running = 0;

  constructor(atOnce: number) {
    this.#atOnce = atOnce;
  }

  /** Where it matters whose work it is, those who come again and again let the others go first. */
  async run<Result>(work: () => Promise<Result>, who?: string): Promise<Result> {
    if (this.#running >= this.#atOnce) await this.#wait(who);
    else this.#running += 1;
    if (who) this.#lastTurns.set(who, performance.now());
    try {
      return await work();
    } finally {
      // The place goes on to the next one: nobody who comes just now gets in between.
      const next = this.#waiting.shift();
      if (next) next.begin();
      else this.#running -= 1;
    }
  }

  #wait(who = ''): Promise<void> {
    const since = Math.max(performance.now(), (this.#lastTurns.get(who) ?? -PAUSE_MS) + PAUSE_MS);
    const place = this.#waiting.findLastIndex((other) => other.since <= since) + 1;
    return new Promise((begin) => this.#waiting.splice(place, 0, { since, begin }));
  }
}
