import ipaddr from 'ipaddr.js';
import { Queues } from './queues';
import { Refusal } from './refusal';
import { WorkPool } from './workPool';

const WINDOW_MS = 60_000;
const MAX_FAILURES_PER_ACCOUNT = 20;
/** More than for one account: a forgotten password must not lock out the household behind the same address. */
const MAX_FAILURES_PER_ADDRESS = 40;

const tooManyTries = () => new Refusal(429, 'Слишком много попыток. Попробуйте через минуту.');

/** Who waits for the answer: a request, from an address, or from a person if the address is their id. */
interface Asker {
  ip: string;
  socket: { destroyed: boolean };
}

/** Limits what one address can do with passwords and codes: how fast it guesses, and how much work it causes. */
export class RateLimiter {
  readonly #queues = new Queues();
  readonly #pool: WorkPool;
  readonly #now: () => number;
  #failures: { address: string; account: string; at: number }[] = [];

  constructor(now: () => number, atOnce = 1) {
    this.#now = now;
    this.#pool = new WorkPool(atOnce);
  }

  /** Runs the check unless there were too many failures. A falsy result is one. */
  check<Result>(asker: Asker, account: string, check: () => Promise<Result> | Result): Promise<Result> {
    const address = networkOf(asker.ip);
    // In the queue, so that tries sent all at once see the failures before them.
    return this.enqueue(asker, async () => {
      if (this.#isLockedOut(address, account)) throw tooManyTries();
      const result = await check();
      if (!result) this.#failures.push({ address, account, at: this.#now() });
      return result;
    });
  }

  /** Slow hashes run one at a time for each address, so a flood delays only the address it comes from. */
  enqueue<Result>({ ip, socket }: Asker, work: () => Promise<Result>): Promise<Result> {
    const address = networkOf(ip);
    return this.#queues.run(address, async () => {
      // Whoever has lost patience may have asked again already.
      if (socket.destroyed) throw new Refusal(408, 'Соединение закрыто');
      return this.#pool.run(work, address);
    });
  }

  #isLockedOut(address: string, account: string): boolean {
    // A clock that ran ahead for a moment leaves failures of the future, which would lock out until then.
    this.#failures = this.#failures.filter(({ at }) => Math.abs(this.#now() - at) < WINDOW_MS);
    const ofAddress = this.#failures.filter((failure) => failure.address === address);
    const ofAccount = ofAddress.filter((failure) => failure.account === account);
    return ofAddress.length >= MAX_FAILURES_PER_ADDRESS || ofAccount.length >= MAX_FAILURES_PER_ACCOUNT;
  }
}

/** Whoever has one IPv6 address has many: homes get the 2^72 around it. */
export function networkOf(ip: string): string {
  if (!ipaddr.isValid(ip)) return ip;
  const address = ipaddr.process(ip);
  if (address instanceof ipaddr.IPv4) return address.toString();
  const [first, second, third, fourth = 0] = address.parts;
  return [first, second, third, fourth >> 8].join(':');
}
