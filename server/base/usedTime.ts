/** How much of the time one person's work may take, once the allowance is used up. */
const SHARE = 1 / 8;

/** What one person's work has taken of the one thread that answers everybody. */
export class UsedTime {
  readonly #allowanceMs: number;
  /** When the work so far would be done if it got no more than the person's share of the time. */
  #busyUntil = 0;

  constructor(allowanceMs: number) {
    this.#allowanceMs = allowanceMs;
  }

  /** From a moment until now. */
  add(begunAt: number): void {
    this.#busyUntil = Math.max(this.#busyUntil, begunAt) + (performance.now() - begunAt) / SHARE;
  }

  /** How long the person's next work should wait. */
  restMs(): number {
    return Math.max(0, this.#busyUntil - performance.now() - this.#allowanceMs / SHARE);
  }
}
