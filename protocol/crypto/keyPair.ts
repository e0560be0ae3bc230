import { derivePairKey, sha256Hex } from './derive';
import { subtle } from './platform';
import { encryptString, openSealed } from './texts';

const CURVE = { name: 'ECDH', namedCurve: 'P-256' };

export interface UserKeyPair {
  publicKeyJwk: string;
  /** The private key under the owner's master key. */
  encryptedPrivateKey: string;
}

export async function generateUserEcdhKeyPair(masterKey: CryptoKey): Promise<UserKeyPair> {
  const { publicKeyJwk, privateKeyJwk } = await generateEcdhKeyPair();
  return { publicKeyJwk, encryptedPrivateKey: await encryptString(masterKey, privateKeyJwk) };
}

/** Both keys as JSON text. The caller encrypts the private one before storing it. */
export async function generateEcdhKeyPair(): Promise<{ publicKeyJwk: string; privateKeyJwk: string }> {
  const pair = await subtle().generateKey(CURVE, true, ['deriveBits', 'deriveKey']);
  const [publicJwk, privateJwk] = await Promise.all([
    subtle().exportKey('jwk', pair.publicKey),
    subtle().exportKey('jwk', pair.privateKey),
  ]);
  return { publicKeyJwk: JSON.stringify(publicJwk), privateKeyJwk: JSON.stringify(privateJwk) };
}

/**
 * The key that only these two people can derive, one for each context: the room id for a direct chat,
 * `inviteContext` for handing over a room's secret. Null when a key is missing or damaged.
 */
export async function deriveDmSharedKey(
  masterKey: CryptoKey,
  encryptedPrivateKey: string | null | undefined,
  peerPublicKeyJwk: string | null | undefined,
  context: string,
): Promise<CryptoKey | null> {
  if (!encryptedPrivateKey || !peerPublicKeyJwk) return null;
  try {
    return await deriveSharedKey((await openSealed(masterKey, encryptedPrivateKey)) ?? '', peerPublicKeyJwk, context);
  } catch (error) {
    console.error('Failed to derive DM E2EE key:', error);
    return null;
  }
}

/** The same from a private key that is open already. Throws when a key is damaged. */
export async function deriveSharedKey(
  privateKeyJwk: string,
  peerPublicKeyJwk: string,
  context: string,
): Promise<CryptoKey> {
  const own = JSON.parse(privateKeyJwk) as JsonWebKey;
  const [privateKey, publicKey] = await Promise.all([
    subtle().importKey('jwk', { ...pointOf(own), d: own.d }, CURVE, false, ['deriveBits']),
    importPublicKey(peerPublicKeyJwk),
  ]);
  const shared = await subtle().deriveBits({ name: 'ECDH', public: publicKey }, privateKey, 256);
  return derivePairKey(new Uint8Array(shared), context);
}

async function importPublicKey(jwk: string): Promise<CryptoKey> {
  return subtle().importKey('jwk', pointOf(JSON.parse(jwk)), CURVE, false, []);
}

/** Whether anything can be sealed for its owner. People can give any text as their key. */
export function isUsablePublicKey(jwk: string): Promise<boolean> {
  return importPublicKey(jwk).then(
    () => true,
    () => false,
  );
}

/** Without the remarks on its use, which could forbid this one. */
function pointOf({ kty, crv, x, y }: JsonWebKey): JsonWebKey {
  return { kty, crv, x, y };
}

/** The public half as it lies in the private key. Whoever stores both halves could exchange the other copy. */
export async function openPublicKey(
  masterKey: CryptoKey | null,
  encryptedPrivateKey: string | undefined,
): Promise<string | null> {
  return normalizeEcPublicKeyJwk(masterKey && (await openSealed(masterKey, encryptedPrivateKey)));
}

export function inviteContext(roomId: string): string {
  return `invite:${roomId}`;
}

/** The members that make up a public key, in a fixed order, or null when one is missing. */
export function normalizeEcPublicKeyJwk(jwk: string | null | undefined): string | null {
  if (!jwk) return null;
  try {
    const key: unknown = JSON.parse(jwk);
    if (typeof key !== 'object' || key === null) return null;
    const { crv, kty, x, y } = key as Record<string, unknown>;
    const complete = [crv, kty, x, y].every((member) => typeof member === 'string' && member !== '');
    return complete ? JSON.stringify({ crv, kty, x, y }) : null;
  } catch {
    return null;
  }
}

export async function computePublicKeyFingerprint(jwk: string | null | undefined): Promise<string> {
  const key = normalizeEcPublicKeyJwk(jwk);
  return key ? (await sha256Hex(key)).slice(0, 32) : '';
}
