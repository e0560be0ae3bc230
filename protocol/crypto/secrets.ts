import { toBase64, toHex } from './encoding';
import { randomBytes } from './platform';
import { isSealed } from './texts';

export const MIN_NEW_PASSWORD_LENGTH = 6;
const MAX_NEW_PASSWORD_LENGTH = 256;
const MIN_SECRET_LENGTH = 8;

/** The salt of an account's master key. */
export function generateKdfSalt(): string {
  return toHex(randomBytes(16));
}

/** The secret of a new room. */
export function generateGroupRoomSecret(): string {
  return toHex(randomBytes(16));
}

/** The secret that follows at a key rotation. */
export function generateRoomSecret(): string {
  return toBase64(randomBytes(32)).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}

/**
 * Keeps a failed decryption, or a text that is still sealed, from being taken for a room's secret. The same goes for
 * JSON: private keys and key histories lie under the master key too, and a server that offered one of them as a room's
 * secret would get it wrapped for a member of its choice.
 */
export function isUsableSecret(secret: unknown): secret is string {
  if (typeof secret !== 'string' || secret.length < MIN_SECRET_LENGTH) return false;
  return !secret.startsWith('🔒') && !secret.trimStart().startsWith('{') && !isSealed(secret);
}

/**
 * White space doesn't count for a room's key, so a line end can tell whose secret it is: every client still derives the
 * same key, and a server that stores the secret sealed can't take the mark off.
 */
const PERSONAL_MARK = '\n';

/** The secret of notes to oneself, which nobody else may get, whatever room a server offers it for. */
export function markPersonal(secret: string): string {
  return isPersonalSecret(secret) ? secret : secret + PERSONAL_MARK;
}

export function isPersonalSecret(secret: string): boolean {
  return secret.endsWith(PERSONAL_MARK);
}

/** What is wrong with a new password, or null. */
export function validateNewPassword(password: string | null | undefined, confirmation: string): string | null {
  if (!password || password.length < MIN_NEW_PASSWORD_LENGTH) {
    return `Новый пароль должен содержать минимум ${MIN_NEW_PASSWORD_LENGTH} символов`;
  }
  if (password.length > MAX_NEW_PASSWORD_LENGTH) return 'Слишком длинный пароль';
  if (password !== confirmation) return 'Пароли не совпадают';
  return null;
}
