import { Queues } from './queues';
import { Refusal } from './refusal';
import { WorkPool } from './workPool';

const WINDOW_MS = 60_000;
const MAX_FAILURES_PER_ACCOUNT = 20;
/** More than for one account: a forgotten password must not lock out the household behind the same address. */
const MAX_FAILURES = 40;

const tooManyTries = () => new Refusal(429, 'Слишком много попыток. Попробуйте через минуту.');

/** Who waits for the answer: a device that has signed in, or an address. */
interface Asker {
  who: string;
  socket: { destroyed: boolean };
}

/** Limits what one of them can do with passwords and codes: how fast it guesses, and how much work it causes. */
export class RateLimiter {
  readonly #queues = new Queues();
  readonly #pool: WorkPool;
  readonly #now: () => number;
  #failures: { who: string; account: string; at: number }[] = [];

  constructor(now: () => number, atOnce = 1) {
    this.#now = now;
    this.#pool = new WorkPool(atOnce);
  }

  /** Runs the check unless there were too many failures. A falsy result is one. */
  check<Result>(asker: Asker, account: string, check: () => Promise<Result> | Result): Promise<Result> {
    const { who } = asker;
    // In the queue, so that tries sent all at once see the failures before them.
    return this.enqueue(asker, async () => {
      if (this.#isLockedOut(who, account)) throw tooManyTries();
      const result = await check();
      if (!result) this.#failures.push({ who, account, at: this.#now() });
      return result;
    });
  }

  /** Slow hashes run one at a time for each asker, so a flood delays only the one it comes from. */
  enqueue<Result>({ who, socket }: Asker, work: () => Promise<Result>): Promise<Result> {
    // Whoever has lost patience may have asked again already.
    const requireAsker = () => {
      if (socket.destroyed) throw new Refusal(408, 'Соединение закрыто');
    };
    return this.#queues.run(who, async () => {
      requireAsker();
      return this.#pool.run(() => {
        requireAsker();
        return work();
      }, who);
    });
  }

  #isLockedOut(who: string, account: string): boolean {
    // A clock that ran ahead for a moment leaves failures of the future, which would lock out until then.
    this.#failures = this.#failures.filter(({ at }) => Math.abs(this.#now() - at) < WINDOW_MS);
    const own = this.#failures.filter((failure) => failure.who === who);
    const ofAccount = own.filter((failure) => failure.account === account);
    return own.length >= MAX_FAILURES || ofAccount.length >= MAX_FAILURES_PER_ACCOUNT;
  }
}
