import ipaddr from 'ipaddr.js';
import { Queues } from './queues';
import { Refusal } from './refusal';

const WINDOW_MS = 60_000;
const MAX_FAILURES_PER_ACCOUNT = 20;
/** More than for one account: a forgotten password must not lock out the household behind the same address. */
const MAX_FAILURES_PER_ADDRESS = 40;
const MAX_QUEUED_PER_ADDRESS = 256;

const tooManyTries = () => new Refusal(429, 'Слишком много попыток. Попробуйте через минуту.');

/** Limits what one address can do with passwords and codes: how fast it guesses, and how much work it causes. */
export class RateLimiter {
  readonly #queues = new Queues();
  readonly #now: () => number;
  #failures: { address: string; account: string; at: number }[] = [];

  constructor(now: () => number) {
    this.#now = now;
  }

  /** Runs the check unless there were too many failures. A falsy result is one. */
  check<Result>(ip: string, account: string, check: () => Promise<Result> | Result): Promise<Result> {
    const address = networkOf(ip);
    // In the queue, so that tries sent all at once see the failures before them.
    return this.enqueue(ip, async () => {
      if (this.#isLockedOut(address, account)) throw tooManyTries();
      const result = await check();
      if (!result) this.#failures.push({ address, account, at: this.#now() });
      return result;
    });
  }

  /** Slow hashes run one at a time for each address, so a flood delays only the address it comes from. */
  async enqueue<Result>(ip: string, work: () => Promise<Result>): Promise<Result> {
    const address = networkOf(ip);
    if (this.#queues.lengthOf(address) >= MAX_QUEUED_PER_ADDRESS) throw tooManyTries();
    return this.#queues.run(address, work);
  }

  #isLockedOut(address: string, account: string): boolean {
    // A clock that ran ahead for a moment leaves failures of the future, which would lock out until then.
    this.#failures = this.#failures.filter(({ at }) => Math.abs(this.#now() - at) < WINDOW_MS);
    const ofAddress = this.#failures.filter((failure) => failure.address === address);
    const ofAccount = ofAddress.filter((failure) => failure.account === account);
    return ofAddress.length >= MAX_FAILURES_PER_ADDRESS || ofAccount.length >= MAX_FAILURES_PER_ACCOUNT;
  }
}

/** Whoever has one IPv6 address has the 2^64 around it. */
export function networkOf(ip: string): string {
  if (!ipaddr.isValid(ip)) return ip;
  const address = ipaddr.process(ip);
  return address instanceof ipaddr.IPv6 ? address.parts.slice(0, 4).join(':') : address.toString();
}
