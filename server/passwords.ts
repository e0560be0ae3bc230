import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { Refusal } from './refusal';

/** Together a quarter of a second and 32 MiB for each check on an ordinary machine. */
const DEFAULT_COST = 2 ** 15;
const PARALLEL = 3;
const BLOCK = 8;

/** Verifiers are fast hashes of the password, so what is kept is a slow, salted one of them. */
export async function hashVerifier(verifier: string, cost = DEFAULT_COST): Promise<string> {
  const salt = randomBytes(16).toString('base64');
  return `${cost}:${salt}:${(await derive(verifier, salt, cost)).toString('base64')}`;
}

export async function verifierMatches(verifier: string, stored: string): Promise<boolean> {
  const [cost = '', salt = '', hash = ''] = stored.split(':');
  const derived = await derive(verifier, salt, Number(cost));
  return verifier !== '' && timingSafeEqual(derived, Buffer.from(hash, 'base64'));
}

/** Nothing matches it, and finding that out takes as long as with a real one. */
export function decoyHash(cost = DEFAULT_COST): string {
  return `${cost}:${randomBytes(16).toString('base64')}:${randomBytes(32).toString('base64')}`;
}

export function sameSecret(given: string, expected: string): boolean {
  const digest = (text: string) => createHash('sha256').update(text).digest();
  return timingSafeEqual(digest(given), digest(expected));
}

function derive(verifier: string, salt: string, cost: number): Promise<Buffer> {
  const options = { N: cost, r: BLOCK, p: PARALLEL, maxmem: 128 * BLOCK * (cost + PARALLEL + 2) };
  return new Promise((resolve, reject) =>
    scrypt(verifier, salt, 32, options, (error, key) => (error ? reject(error) : resolve(key))),
  );
}

const MAX_FAILED_TRIES = 20;
const TRIES_WINDOW_MS = 60_000;

/** Counts failed tries for each key, such as an account and an address. */
export class TryLimit {
  readonly #failures = new Map<string, { at: number }[]>();
  readonly #now: () => number;

  constructor(now: () => number) {
    this.#now = now;
  }

  /** Runs the check unless there were too many failures. A falsy result is one. */
  async check<Result>(key: string, check: () => Promise<Result> | Result): Promise<Result> {
    this.#forgetOld();
    const failures = this.#failures.get(key) ?? [];
    if (failures.length >= MAX_FAILED_TRIES) {
      throw new Refusal(429, 'Слишком много попыток. Попробуйте через минуту.');
    }
    // Counts as failed until it succeeded: tries sent all at once are limited too.
    const failure = { at: this.#now() };
    this.#failures.set(key, [...failures, failure]);
    const result = await check();
    if (result) {
      const others = (this.#failures.get(key) ?? []).filter((one) => one !== failure);
      this.#failures.set(key, others);
    }
    return result;
  }

  #forgetOld(): void {
    const oldest = this.#now() - TRIES_WINDOW_MS;
    for (const [key, failures] of this.#failures) {
      const recent = failures.filter((failure) => failure.at > oldest);
      if (recent.length > 0) this.#failures.set(key, recent);
      else this.#failures.delete(key);
    }
  }
}
