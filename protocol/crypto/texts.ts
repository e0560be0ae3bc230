import { MAX_MESSAGE_TEXT } from '../limits';
import { decodeBase64, fromUtf8, toBase64, toUtf8 } from './encoding';
import { type Bytes, randomBytes, subtle } from './platform';

export const SEALED_PREFIX = 'e2ee:v1:';
const IV_BYTES = 12;
const TAG_BYTES = 16;

/** Stands for a field that its key doesn't open. */
const UNREADABLE = '🔒 [Зашифрованное сообщение]';

/** What a reader without any key sees of a sealed field. */
export const PLACEHOLDERS = {
  text: UNREADABLE,
  fileName: '🔒 Зашифрованный файл',
  fileMime: 'application/octet-stream',
  forwardedFrom: '🔒 Скрыто',
  replySender: '🔒 Отправитель',
  replyText: UNREADABLE,
  pollQuestion: '🔒 [Зашифрованный опрос]',
  pollOption: '🔒 Вариант ответа',
} as const;

const LOCKED_TEXTS = new Set<string>(Object.values(PLACEHOLDERS).filter((text) => text.startsWith('🔒')));

/** Whether this is shown in place of something that could not be read here. */
export function isUnreadable(text: string): boolean {
  return LOCKED_TEXTS.has(text);
}

export function isSealed(stored: string): boolean {
  return stored.startsWith(SEALED_PREFIX);
}

/** The printable sealed form of a text; an empty text stays empty. */
export async function encryptString(key: CryptoKey, text: string | null | undefined): Promise<string> {
  if (!text) return '';
  const iv = randomBytes(IV_BYTES);
  const sealed = await subtle().encrypt({ name: 'AES-GCM', iv }, key, toUtf8(text));
  return `${SEALED_PREFIX}${toBase64(iv)}:${toBase64(new Uint8Array(sealed))}`;
}

/** How many characters `encryptString` will give, without the work. */
export function sealedLength(text: string): number {
  if (!text) return 0;
  const inBase64 = (bytes: number) => 4 * Math.ceil(bytes / 3);
  return SEALED_PREFIX.length + inBase64(IV_BYTES) + 1 + inBase64(toUtf8(text).length + TAG_BYTES);
}

/** Never fails: a text that doesn't open becomes a placeholder, one that was never sealed stays as it is. */
export async function decryptString(key: CryptoKey | null, stored: string | null | undefined): Promise<string> {
  if (!stored) return '';
  const separator = findSeparator(stored);
  if (separator < 0) return stored;
  return (key && (await open(key, stored, separator))) ?? UNREADABLE;
}

/**
 * For keys and secrets: null for anything that wasn't sealed with this very key.
 * Whoever holds the stored texts could otherwise slip in a plain secret of their own.
 */
export async function openSealed(key: CryptoKey, stored: string | null | undefined): Promise<string | null> {
  const separator = stored ? findSeparator(stored) : -1;
  return stored && separator >= 0 ? open(key, stored, separator) : null;
}

/** Where the sealed bytes begin, or -1 for a text of another form. */
function findSeparator(stored: string): number {
  return isSealed(stored) ? stored.indexOf(':', SEALED_PREFIX.length) : -1;
}

/** The cipher copies what it gets before it returns, so one buffer serves for all texts that fit a message. */
const workspace: Bytes = new Uint8Array(MAX_MESSAGE_TEXT);

async function open(key: CryptoKey, stored: string, separator: number): Promise<string | null> {
  try {
    const bytes = stored.length > workspace.length ? new Uint8Array(stored.length) : workspace;
    const ivEnd = decodeBase64(stored, SEALED_PREFIX.length, separator, bytes, 0);
    const end = decodeBase64(stored, separator + 1, stored.length, bytes, ivEnd);
    const scheme = { name: 'AES-GCM', iv: bytes.subarray(0, ivEnd) };
    return fromUtf8(await subtle().decrypt(scheme, key, bytes.subarray(ivEnd, end)));
  } catch {
    return null;
  }
}
