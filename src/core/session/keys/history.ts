/*
 * Turns a room's earlier secrets into one sealed JSON object, keyed by epoch, and back into a map.
 * An empty map means nothing was kept, null that something is there but unreadable.
 */
import { isUsableSecret } from '../../../../protocol/crypto/secrets';
import { encryptString, openSealed } from '../../../../protocol/crypto/texts';
import type { RoomKeyHistory } from '../keyring';

export function isEpoch(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) > 0;
}

/** Null when the text can't be read: then nobody may replace it. */
export async function decryptKeyHistory(
  masterKey: CryptoKey,
  sealed: string | undefined,
): Promise<RoomKeyHistory | null> {
  if (!sealed) return new Map();
  try {
    // A null from `openSealed` becomes "", which `JSON.parse` rejects, so it ends as null too.
    const history: unknown = JSON.parse((await openSealed(masterKey, sealed)) ?? '');
    if (typeof history !== 'object' || history === null || Array.isArray(history)) return null;
    const secrets = Object.entries(history).map(([epoch, secret]) => [Number(epoch), secret] as const);
    // Bad entries drop out singly: "2" becomes epoch 2, "0" goes.
    return new Map(secrets.filter(([epoch, secret]) => isEpoch(epoch) && isUsableSecret(secret)));
  } catch {
    return null;
  }
}

/** Undefined when there is nothing to keep. */
export async function encryptKeyHistory(masterKey: CryptoKey, earlier: RoomKeyHistory): Promise<string | undefined> {
  return earlier.size > 0 ? encryptString(masterKey, JSON.stringify(Object.fromEntries(earlier))) : undefined;
}
