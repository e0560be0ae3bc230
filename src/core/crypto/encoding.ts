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

/** Reads Base64 where it stands in a longer text; throws for anything else. Long histories depend on its speed. */
export function fromBase64(text: string, start = 0, end = text.length): Bytes {
  let last = end;
  while (last > start && text[last - 1] === '=') last -= 1;
  const bytes = new Uint8Array(Math.floor(((last - start) * 3) / 4));
  let [pending, pendingBits, seen, written] = [0, 0, 0, 0];
  for (let index = start; index < last; index += 1) {
    const value = BASE64_VALUES[text.charCodeAt(index)] ?? NO_VALUE;
    seen |= value;
    pending = (pending << 6) | value;
    pendingBits += 6;
    if (pendingBits < 8) continue;
    pendingBits -= 8;
    bytes[written] = pending >> pendingBits;
    written += 1;
  }
  if (seen >= NO_VALUE) throw new SyntaxError('Not Base64');
  return bytes;
}
