import { RecentValues } from './recentValues';
import { Refusal } from './refusal';

const MAX_PEOPLE = 10_000;

/** How often each person may do something: many times in a row, but fewer on average. */
export class Allowance {
  readonly #now: () => number;
  /** What an action of the amount 1 costs, in milliseconds of the average. */
  readonly #costMs: number;
  readonly #maxAheadMs: number;
  /** How far each person's actions reach into the future, at the average rate. */
  readonly #usedUntil = new RecentValues<number>(MAX_PEOPLE);

  /** The clock must never go back, or people would be kept waiting until it has caught up. */
  constructor(perSecond: number, inARow: number, now = () => performance.now()) {
    this.#now = now;
    this.#costMs = 1000 / perSecond;
    this.#maxAheadMs = inARow * this.#costMs;
  }

  /** Throws a refusal when it is too often. */
  use(userId: string, amount = 1): void {
    if (!this.take(userId, amount)) {
      throw new Refusal(429, 'Слишком много действий подряд. Подождите несколько секунд.');
    }
  }

  /** False when it is too often, for what can't be refused. */
  take(userId: string, amount = 1): boolean {
    const now = this.#now();
    const usedUntil = Math.max(now, this.#usedUntil.get(userId) ?? 0) + amount * this.#costMs;
    if (usedUntil > now + this.#maxAheadMs) return false;
    this.#usedUntil.set(userId, usedUntil);
    return true;
  }
}
