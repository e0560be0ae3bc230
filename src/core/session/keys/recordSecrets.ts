import { isUsableSecret } from '../../../../protocol/crypto/secrets';
import { openSealed } from '../../../../protocol/crypto/texts';
import type { KeyedRoom, RoomKeyHistory } from '../keyring';
import { decryptKeyHistory, isEpoch } from './history';
import { createWrapOpener, type WrapOpener, type WrapOwner } from './wraps';

export function epochOf(room: Pick<KeyedRoom, 'keyEpoch'>): number {
  return isEpoch(room.keyEpoch) ? room.keyEpoch : 1;
}

/** What a room's record tells its member about the room's secrets. */
export interface RecordSecrets {
  current: string | null;
  earlier: RoomKeyHistory;
  /** The current secret lies there as this member's own copy, and the earlier ones in their history. */
  hasOwnCopy: boolean;
  inHistory: RoomKeyHistory;
  /** A copy or history lies there that the master key doesn't open. */
  hasUnreadable: boolean;
}

export async function readRecordSecrets(record: KeyedRoom, owner: WrapOwner): Promise<RecordSecrets> {
  // Nobody invites to somebody's notes: a wrap there holds a secret that the server chose.
  const room =
    record.type === 'saved' ? { ...record, invitedEncryptedCode: undefined, earlierCodes: undefined } : record;
  const epoch = epochOf(room);
  const openWrap = createWrapOpener(owner, room.id);
  const [copy, history, earlierCodes] = await Promise.all([
    openCopy(owner, room.encryptedCode),
    decryptKeyHistory(owner.masterKey, room.encryptedKeyHistory),
    Promise.all(
      (room.earlierCodes ?? []).map(async (code) => [code.keyEpoch, await openCode(owner, openWrap, code)] as const),
    ),
  ]);
  const earlier = new Map<number, string>();
  for (const [keyEpoch, secret] of [...earlierCodes, ...(history ?? [])]) {
    if (secret && isEpoch(keyEpoch) && keyEpoch < epoch) earlier.set(keyEpoch, secret);
  }
  return {
    current: copy ?? (await openWrap(room.invitedEncryptedCode, room.inviterPublicKeyJwk)),
    earlier,
    hasOwnCopy: copy !== null,
    inHistory: history ?? new Map(),
    hasUnreadable: (!copy && Boolean(room.encryptedCode)) || history === null,
  };
}

type Code = Pick<KeyedRoom, 'encryptedCode' | 'invitedEncryptedCode' | 'inviterPublicKeyJwk'>;

async function openCode(owner: WrapOwner, openWrap: WrapOpener, code: Code): Promise<string | null> {
  const copy = await openCopy(owner, code.encryptedCode);
  return copy ?? openWrap(code.invitedEncryptedCode, code.inviterPublicKeyJwk);
}

async function openCopy(owner: WrapOwner, copy: string | undefined): Promise<string | null> {
  const secret = await openSealed(owner.masterKey, copy);
  return isUsableSecret(secret) ? secret : null;
}
