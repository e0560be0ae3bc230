import type { Bytes } from './platform';

const encoder = new TextEncoder();
// Otherwise a text that begins with a byte order mark comes back shorter.
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

const BASE64_CHARACTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
/** Beyond the six bits of a character. */
const NO_VALUE = 64;
const BASE64_VALUES = new Uint8Array(128).fill(NO_VALUE);
for (const [value, character] of [...BASE64_CHARACTERS].entries()) BASE64_VALUES[character.charCodeAt(0)] = value;

/** Arguments of one call: more of them overflow the stack. */
const CALL_LIMIT = 0x2000;

/** From this many characters on, the platform's decoder is worth the cost of calling it. Older platforms have none. */
const NATIVE_FROM = 4096;

function hasNativeBase64(bytes: object): bytes is { setFromBase64(text: string): { written: number } } {
  return 'setFromBase64' in bytes;
}

export function toUtf8(text: string): Bytes {
  return encoder.encode(text);
}

export function fromUtf8(bytes: ArrayBuffer): string {
  return decoder.decode(bytes);
}

export function toHex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

export function toBase64(bytes: Uint8Array): string {
  let characters = '';
  for (let start = 0; start < bytes.length; start += CALL_LIMIT) {
    characters += String.fromCharCode(...bytes.subarray(start, start + CALL_LIMIT));
  }
  return btoa(characters);
}

/** Throws when the text isn't Base64. */
export function fromBase64(text: string): Bytes {
  const bytes = new Uint8Array(Math.ceil((text.length * 3) / 4));
  return bytes.subarray(0, decodeBase64(text, 0, text.length, bytes, 0));
}

/**
 * Decodes a part of a text into `target` from `at` on, and gives the place after the last byte.
 * For usual texts it neither cuts nor allocates anything, because long histories depend on its speed.
 */
export function decodeBase64(text: string, start: number, end: number, target: Bytes, at: number): number {
  let last = end;
  while (last > start && text[last - 1] === '=') last -= 1;
  if (last - start > NATIVE_FROM && hasNativeBase64(target)) {
    return at + target.setFromBase64.call(target.subarray(at), text.slice(start, last)).written;
  }
  let [pending, pendingBits, seen, place] = [0, 0, 0, at];
  for (let index = start; index < last; index += 1) {
    const value = BASE64_VALUES[text.charCodeAt(index)] ?? NO_VALUE;
    seen |= value;
    pending = (pending << 6) | value;
    pendingBits += 6;
    if (pendingBits < 8) continue;
    pendingBits -= 8;
    target[place] = pending >> pendingBits;
    place += 1;
  }
  if (seen >= NO_VALUE) throw new SyntaxError('Not Base64');
  return place;
}
