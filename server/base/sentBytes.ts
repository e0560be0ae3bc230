import { Allowance } from './allowance';

/** In bytes: far more than anybody writes, and a line of any kind still has room for the others. */
const PER_SECOND = 128 * 1024;
const IN_A_ROW = 16 * 1024 * 1024;
/** What comes with even the shortest text. */
const RECORD_BYTES = 1024;

/** What each person makes this server send to others, who can't refuse it. */
export class SentBytes {
  readonly #allowance = new Allowance(PER_SECOND, IN_A_ROW);

  /** Throws a refusal when it is too much. */
  count(userId: string, ...texts: string[]): void {
    this.#allowance.use(
      userId,
      texts.reduce((sum, text) => sum + text.length, RECORD_BYTES),
    );
  }
}
