import type { Bytes } from './platform';

const encoder = new TextEncoder();
// Otherwise a text that begins with a byte order mark comes back shorter.
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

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

/** Throws when the text isn't Base64. */
export function fromBase64(text: string): Bytes {
  const characters = atob(text);
  const bytes = new Uint8Array(characters.length);
  for (let index = 0; index < characters.length; index += 1) bytes[index] = characters.charCodeAt(index);
  return bytes;
}
