import { Queues } from './queues';
import { Refusal } from './refusal';
import type { Share } from './shares';
import { WorkPool } from './workPool';

const WINDOW_MS = 60_000;
const MAX_FAILURES_PER_ACCOUNT = 20;
/**
 * More than for one account: a forgotten password must not lock out the household behind the same address, nor a thief
 * with one device the owner of the others.
 */
const MAX_FAILURES = 40;

const tooManyTries = () => new Refusal(429, 'Слишком много попыток. Попробуйте через минуту.');

/** Who waits for the answer. */
interface Asker extends Share {
  socket: { destroyed: boolean };
}

/** Limits what one of them can do with passwords and codes: how fast it guesses, and how much work it causes. */
export class RateLimiter {
  readonly #devices = new Queues();
  readonly #people = new Queues();
  readonly #pool: WorkPool;
  readonly #now: () => number;
  #failures: (Share & { account: string; at: number })[] = [];

  constructor(now: () => number, atOnce = 1) {
    this.#now = now;
    this.#pool = new WorkPool(atOnce);
  }

  /** Runs the check unless there were too many failures. A falsy result is one. */
  check<Result>(asker: Asker, account: string, check: () => Promise<Result> | Result): Promise<Result> {
    const { person, device } = asker;
    // In the queue, so that tries sent all at once see the failures before them.
    return this.enqueue(asker, async () => {
      if (this.#isLockedOut(asker, account)) throw tooManyTries();
      const result = await check();
      if (!result) this.#failures.push({ person, device, account, at: this.#now() });
      return result;
    });
  }

  /**
   * Slow hashes run one at a time for each person, so a flood delays only the one it comes from. The person's devices take
   * turns.
   */
  enqueue<Result>({ person, device, socket }: Asker, work: () => Promise<Result>): Promise<Result> {
    // Whoever has lost patience may have asked again already.
    const whileThere = (next: () => Promise<Result>) => async () => {
      if (socket.destroyed) throw new Refusal(408, 'Соединение закрыто');
      return next();
    };
    const begin = whileThere(work);
    const waitForOthers = whileThere(() => this.#pool.run(begin, person));
    const waitForDevices = whileThere(() => this.#people.run(person, waitForOthers));
    return this.#devices.run(device, waitForDevices);
  }

  #isLockedOut({ person, device }: Share, account: string): boolean {
    // A clock that ran ahead for a moment leaves failures of the future, which would lock out until then.
    this.#failures = this.#failures.filter(({ at }) => Math.abs(this.#now() - at) < WINDOW_MS);
    const own = this.#failures.filter((failure) => failure.person === person);
    const ofAccount = own.filter((failure) => failure.device === device && failure.account === account);
    return own.length >= MAX_FAILURES || ofAccount.length >= MAX_FAILURES_PER_ACCOUNT;
  }
}
