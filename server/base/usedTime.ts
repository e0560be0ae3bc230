/** How much of the time one person's work may take, once the allowance is used up. */
const SHARE = 1 / 8;

/** What one person's work has taken of the one thread that answers everybody. */
export class UsedTime {
  readonly #allowanceMs: number;
  /** When all of it is paid off, at the person's share. */
  #paidAt = 0;

  constructor(allowanceMs: number) {
    this.#allowanceMs = allowanceMs;
  }

  /** From a moment until now. */
  add(begunAt: number): void {
    this.#paidAt = Math.max(this.#paidAt, begunAt) + (performance.now() - begunAt) / SHARE;
  }

  /** How long the person's next work should wait. */
  restMs(): number {
    return Math.max(0, this.#paidAt - performance.now() - this.#allowanceMs / SHARE);
  }
}
