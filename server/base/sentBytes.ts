import { AsyncLocalStorage } from 'node:async_hooks';
import { Allowance } from './allowance';

/** Far more than anybody writes, and a line of any kind still has room for the others. */
export const BYTES_PER_SECOND = 128 * 1024;
export const BYTES_IN_A_ROW = 16 * 1024 * 1024;
/** For each of them the pages of others are drawn anew. Nobody acts that often for long. */
const RECORDS_PER_SECOND = 30;
const RECORDS_IN_A_ROW = 2000;

/**
 * What each person makes this server send to others, who can't refuse it. The event channel counts it by itself.
 * An action is never stopped halfway: whoever has sent too much can't begin the next one.
 */
export class SentBytes {
  readonly #bytes = new Allowance(BYTES_PER_SECOND, BYTES_IN_A_ROW);
  readonly #records = new Allowance(RECORDS_PER_SECOND, RECORDS_IN_A_ROW);
  /** Whose action is under way, also behind an `await` or a timer. */
  readonly #sender = new AsyncLocalStorage<string | null>();

  /** Whatever follows from this work counts for this person. */
  actAs<Result>(userId: string, work: () => Result): Result {
    return this.#sender.run(userId, work);
  }

  /** For what the others have asked for themselves. */
  uncounted<Result>(work: () => Result): Result {
    return this.#sender.run(null, work);
  }

  /** Throws a refusal for whoever has sent too much lately. */
  requireRest(userId: string): void {
    this.#bytes.requireRest(userId);
    this.#records.requireRest(userId);
  }

  /** `measure` gives the size, and is asked only where it counts. */
  count(recipients: string[], isShown: boolean, measure: () => number): void {
    const sender = this.#sender.getStore();
    if (!sender || recipients.every((userId) => userId === sender)) return;
    this.#bytes.add(sender, measure());
    if (isShown) this.#records.add(sender, 1);
  }
}
