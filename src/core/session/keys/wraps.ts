import { deriveDmSharedKey, inviteContext } from '../../../../protocol/crypto/keyPair';
import { isUsableSecret } from '../../../../protocol/crypto/secrets';
import { encryptString, openSealed } from '../../../../protocol/crypto/texts';

/** Whose private key wraps and opens: that of the signed-in person. */
export interface WrapOwner {
  masterKey: CryptoKey;
  encryptedPrivateKey: string | undefined;
}

/** A room's secret that only one other person can open, or "" when there is no key to wrap it with. */
export async function wrapSecret(
  owner: WrapOwner,
  roomId: string,
  secret: string,
  publicKeyJwk: string | undefined,
): Promise<string> {
  const key = await pairKey(owner, roomId, publicKeyJwk);
  return key ? encryptString(key, secret) : '';
}

export type WrapOpener = (wrap: string | undefined, inviterPublicKeyJwk: string | undefined) => Promise<string | null>;

/** For the wraps of one room: one member may have made hundreds, and to derive their key takes long. */
export function createWrapOpener(owner: WrapOwner, roomId: string): WrapOpener {
  const keys = new Map<string | undefined, ReturnType<typeof pairKey>>();

  return async (wrap, inviterPublicKeyJwk) => {
    if (!wrap) return null;
    const derived = keys.get(inviterPublicKeyJwk) ?? pairKey(owner, roomId, inviterPublicKeyJwk);
    keys.set(inviterPublicKeyJwk, derived);
    const key = await derived;
    const secret = key && (await openSealed(key, wrap));
    // Whoever wrapped it can't make it this person's alone.
    return isUsableSecret(secret) ? secret.trimEnd() : null;
  };
}

function pairKey(owner: WrapOwner, roomId: string, publicKeyJwk: string | undefined): Promise<CryptoKey | null> {
  return deriveDmSharedKey(owner.masterKey, owner.encryptedPrivateKey, publicKeyJwk, inviteContext(roomId));
}
