import { RecentValues } from './recentValues';
import { Refusal } from './refusal';

const MAX_PEOPLE = 10_000;

/** A token bucket: each person may do something many times in a row, but less often on average. */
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
  use(userId: string): void {
    if (!this.take(userId)) throw tooOften();
  }

  /** False when it is too often, for what can't be refused. */
  take(userId: string, amount = 1): boolean {
    if (this.#after(userId, amount) > this.#now() + this.#maxAheadMs) return false;
    this.add(userId, amount);
    return true;
  }

  /** For what is known only once it has happened: it may go beyond the allowance. */
  add(userId: string, amount: number): void {
    this.#usedUntil.set(userId, this.#after(userId, amount));
  }

  /** Throws a refusal when the allowance is used up. */
  requireRest(userId: string): void {
    if (this.#after(userId, 0) > this.#now() + this.#maxAheadMs) throw tooOften();
  }

  #after(userId: string, amount: number): number {
    return Math.max(this.#now(), this.#usedUntil.get(userId) ?? 0) + amount * this.#costMs;
  }
}

const tooOften = () => new Refusal(429, 'Слишком много действий подряд. Подождите несколько секунд.');
