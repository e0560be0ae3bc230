import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';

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
