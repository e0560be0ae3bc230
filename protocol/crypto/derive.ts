import { toHex, toUtf8 } from './encoding';
import {
  GROUP_SALT_PREFIX,
  LEGACY_MASTER_SALT,
  LEGACY_VERIFIER_PREFIX,
  MASTER_SALT_PREFIX,
  OLDEST_VERIFIER_SUFFIX,
  PAIR_SALT_PREFIX,
  VERIFIER_PREFIX,
} from './fixedTexts';
import { type Bytes, subtle } from './platform';

const KDF_V4_ITERATIONS = 600_000;
const LEGACY_MASTER_ITERATIONS = 60_000;
const GROUP_ITERATIONS = 25_000;
const PAIR_ITERATIONS = 5_000;

export async function sha256Hex(text: string): Promise<string> {
  return toHex(new Uint8Array(await subtle().digest('SHA-256', toUtf8(text))));
}

/** What the server gets in place of the password. */
export function deriveAuthPassword(password: string): Promise<string> {
  return sha256Hex(VERIFIER_PREFIX + password);
}

/** The same for accounts that older clients made. */
export function deriveLegacyAuthPassword(username: string, password: string): Promise<string> {
  const name = username.trim().replace(/^@/, '').toLowerCase();
  return sha256Hex(`${LEGACY_VERIFIER_PREFIX}${name}:${password}`);
}

/** The same for accounts that the first clients made. */
export function deriveLegacyV1AuthHash(password: string): Promise<string> {
  return sha256Hex(password + OLDEST_VERIFIER_SUFFIX);
}

export function deriveMasterKeyV4(password: string, kdfSalt: string): Promise<CryptoKey> {
  return stretch(toUtf8(password), MASTER_SALT_PREFIX + kdfSalt, KDF_V4_ITERATIONS);
}

/** The master key of accounts that haven't been upgraded: the same for everyone with this password. */
export function deriveMasterKey(password: string): Promise<CryptoKey> {
  return stretch(toUtf8(password), LEGACY_MASTER_SALT, LEGACY_MASTER_ITERATIONS);
}

/** The master key as the account's record asks for it. */
export function deriveMasterKeyForVersion(
  password: string,
  account: { kdfVersion?: number; kdfSalt?: string },
): Promise<CryptoKey> {
  return account.kdfVersion === 4 && account.kdfSalt
    ? deriveMasterKeyV4(password, account.kdfSalt)
    : deriveMasterKey(password);
}

/** Letter case and surrounding space of the secret don't matter. */
export function deriveGroupRoomKey(secret: string): Promise<CryptoKey> {
  const code = secret.trim().toUpperCase();
  return stretch(toUtf8(code), GROUP_SALT_PREFIX + code, GROUP_ITERATIONS);
}

export function derivePairKey(sharedBits: Bytes, context: string): Promise<CryptoKey> {
  return stretch(sharedBits, PAIR_SALT_PREFIX + context, PAIR_ITERATIONS);
}

/** A key that never leaves the platform's cryptography. */
async function stretch(material: Bytes, salt: string, iterations: number): Promise<CryptoKey> {
  const base = await subtle().importKey('raw', material, 'PBKDF2', false, ['deriveKey']);
  const scheme = { name: 'PBKDF2', hash: 'SHA-256', salt: toUtf8(salt), iterations };
  return subtle().deriveKey(scheme, base, { name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
}
