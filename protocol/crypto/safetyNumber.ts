/*
 * Normalises both public keys, puts them in an order that doesn't depend on who asks, hashes them
 * repeatedly and cuts the digest into decimal groups.
 */
import { toUtf8 } from './encoding';
import { SAFETY_NUMBER_SEPARATOR } from './fixedTexts';
import { normalizeEcPublicKeyJwk } from './keyPair';
import { subtle } from './platform';

const FURTHER_HASHINGS = 5;
const GROUPS = 12;
const DIGITS = 5;

/** 60 digits that both people of a chat compare, or "" when a key isn't valid. */
export async function computeSafetyNumber(
  ownPublicKeyJwk: string | null | undefined,
  peerPublicKeyJwk: string | null | undefined,
): Promise<string> {
  const own = normalizeEcPublicKeyJwk(ownPublicKeyJwk);
  const peer = normalizeEcPublicKeyJwk(peerPublicKeyJwk);
  if (!own || !peer) return '';

  // By character code, so that no device's language changes the order.
  const both = own < peer ? [own, peer] : [peer, own];
  let digest = await subtle().digest('SHA-256', toUtf8(both.join(SAFETY_NUMBER_SEPARATOR)));
  // Each round hashes the raw 32 bytes of the last digest, not their hexadecimal text.
  for (let round = 0; round < FURTHER_HASHINGS; round += 1) digest = await subtle().digest('SHA-256', digest);

  const bytes = new Uint8Array(digest);
  const byteAt = (offset: number) => bytes[offset % bytes.length] ?? 0;
  const groups = Array.from({ length: GROUPS }, (_, group) => {
    // Spreads the starts over 32 bytes: group 1 begins at 2, group 11 at 29. Neighbouring groups
    // may share a byte.
    const offset = Math.floor((group * bytes.length) / GROUPS);
    const number = byteAt(offset) * 0x10000 + byteAt(offset + 1) * 0x100 + byteAt(offset + 2);
    // Padding keeps leading zeros: 100042 leaves 42, shown as "00042".
    return String(number % 10 ** DIGITS).padStart(DIGITS, '0');
  });
  return groups.join(' ');
}
