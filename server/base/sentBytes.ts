import { Allowance } from './allowance';

/** In bytes: far more than anybody writes, and a line of any kind still has room for the others. */
const PER_SECOND = 128 * 1024;
const IN_A_ROW = 16 * 1024 * 1024;
/** What comes with even the shortest text. */
const RECORD_BYTES = 1024;
/** For each of them the pages of others are drawn anew. Only a held key reports that often, as typing. */
const RECORDS_PER_SECOND = 30;
const RECORDS_IN_A_ROW = 2000;

/** What each person makes this server send to others, who can't refuse it. */
export class SentBytes {
  readonly #bytes = new Allowance(PER_SECOND, IN_A_ROW);
  readonly #records = new Allowance(RECORDS_PER_SECOND, RECORDS_IN_A_ROW);

  /** Something to be shown. Throws a refusal when it is too much. */
  count(userId: string, ...texts: string[]): void {
    this.#records.use(userId);
    this.countUnseen(userId, ...texts);
  }

  /** What only devices read, such as the hundreds of signals at the start of a large call. */
  countUnseen(userId: string, ...texts: string[]): void {
    this.#bytes.use(
      userId,
      texts.reduce((sum, text) => sum + text.length, RECORD_BYTES),
    );
  }
}
