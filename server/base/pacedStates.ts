import { Allowance } from './allowance';
import { PacedWork } from './pacedWork';
import { BYTES_IN_A_ROW, BYTES_PER_SECOND, type SentBytes } from './sentBytes';

/** One this long leaves at once, whatever went before it. */
const SHORT_LENGTH = 10_000;
/** What a usual line takes. After a longer state the next one waits until that one has arrived. */
const CHARACTERS_PER_MS = 1000;

/**
 * Sends states whole after each change. They are made of what everybody has added, and change without anybody's doing:
 * so they count for nobody, and have a pace of their own.
 */
export class PacedStates {
  readonly #work: PacedWork;
  readonly #sent = new Allowance(BYTES_PER_SECOND, BYTES_IN_A_ROW);

  /** `send` sends what belongs to the key, and returns it. */
  constructor(sentBytes: SentBytes, send: (key: string) => object | undefined) {
    this.#work = new PacedWork((key) => {
      const state = sentBytes.uncounted(() => send(key));
      const { length } = JSON.stringify(state ?? '');
      if (this.#sent.take(key, length)) return length > SHORT_LENGTH ? length / CHARACTERS_PER_MS : 0;
      this.#sent.add(key, length);
      return (1000 * length) / BYTES_PER_SECOND;
    });
  }

  announce(key: string): void {
    this.#work.run(key);
  }

  stop(): void {
    this.#work.stop();
  }
}
