/*
 * Compares `decryptString` with bare Web Crypto calls on the same ciphertexts and key. Sealing,
 * splitting and Base64 decoding are done before the comparison, so the bare side pays for
 * decryption alone and doesn't even turn the result into text.
 */
import { decryptString, encryptString } from '../protocol/crypto/texts';
import { compareSpeed } from './compareSpeed';

export async function decrypting(count: number): Promise<number> {
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  const texts = Array.from({ length: count }, (_, index) => `Сообщение ${index}: увидимся в семь у метро?`);
  const stored = await Promise.all(texts.map((text) => encryptString(key, text)));
  const bytes = stored.map((text) => {
    // The first two parts between colons are a prefix; the IV and the sealed text follow, both in
    // Base64.
    const [iv, sealed] = text
      .split(':')
      .slice(2)
      .map((part) => Uint8Array.from(atob(part), (c) => c.charCodeAt(0)));
    if (!iv || !sealed) throw new Error('Not sealed');
    return { iv, sealed };
  });
  const own = () => Promise.all(stored.map((text) => decryptString(key, text)));
  const bare = () =>
    Promise.all(bytes.map(({ iv, sealed }) => crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, sealed)));
  return compareSpeed({ own, bare }, 25);
}
