import { encryptString } from '../../../../protocol/crypto/texts';
import type { OwnUser } from '../../../../protocol/records';
import { ServerRefusal } from '../../failure';
import type { ServerAccess } from '../../server/serverAccess';
import { createMutex } from '../../tools/mutex';
import type { KeyedRoom, RoomKeyHistory } from '../keyring';
import { canOpenPrivateKey, fetchOwnUser } from '../ownRecord';
import { encryptKeyHistory } from './history';
import type { MasterKey } from './masterKey';

export interface OwnCopy {
  roomId: string;
  keyEpoch: number;
  secret: string;
  earlier: RoomKeyHistory;
  /** The server holds texts of this person that the master key doesn't open. */
  replacesUnreadable: boolean;
}

export type OwnCopies = ReturnType<typeof createOwnCopies>;

/**
 * Keeps this person's own copies of room secrets on the server, where a new device finds them.
 * One after the other: a first sign-in with many invitations must not hold up everything else.
 */
export function createOwnCopies(server: ServerAccess, masterKey: MasterKey, getUser: () => OwnUser | null) {
  const inOrder = createMutex();

  async function store({ roomId, keyEpoch, secret, earlier, replacesUnreadable }: OwnCopy) {
    const userId = getUser()?.id;
    await masterKey.use(async (key) => {
      if (replacesUnreadable && !(await isKeyOfAccount(key, userId))) return;
      const encryptedCode = await encryptString(key, secret);
      const encryptedKeyHistory = await encryptKeyHistory(key, earlier);
      if (getUser()?.id !== userId) return;
      const path = `/api/rooms/${encodeURIComponent(roomId)}/save-encrypted-code`;
      await server.apiFetch(path, { userId, encryptedCode, encryptedKeyHistory, keyEpoch });
    });
  }

  /**
   * Another page may have changed the password: then the texts that this key doesn't open are good, and the key is dead.
   * Only the server's own record can tell: the session's is as old as the key.
   */
  async function isKeyOfAccount(key: CryptoKey, userId: string | undefined) {
    return canOpenPrivateKey(key, await fetchOwnUser(server, userId));
  }

  /** Never fails. "outdated" when the room has a newer key by now. */
  function save(copy: OwnCopy): Promise<'saved' | 'outdated' | 'failed'> {
    return inOrder(async () => {
      try {
        await store(copy);
        return 'saved';
      } catch (error) {
        return error instanceof ServerRefusal && error.status === 409 ? 'outdated' : 'failed';
      }
    });
  }

  /**
   * Asks for the secret from somebody else than who made this wrap. Until then, the server keeps a doubtful one. Never
   * fails. "kept" while there is nobody else.
   */
  function refuseWrap(
    { id, invitedEncryptedCode }: KeyedRoom,
    isDoubtful = false,
  ): Promise<'refused' | 'kept' | 'failed'> {
    return inOrder(async () => {
      try {
        return await masterKey.use(async (key) => {
          if (!(await isKeyOfAccount(key, getUser()?.id))) return 'failed';
          await server.apiFetch(`/api/rooms/${encodeURIComponent(id)}/refuse-key`, {
            invitedEncryptedCode,
            isDoubtful,
          });
          return 'refused';
        });
      } catch (error) {
        return error instanceof ServerRefusal && error.status === 409 ? 'kept' : 'failed';
      }
    });
  }

  return { save, refuseWrap };
}
