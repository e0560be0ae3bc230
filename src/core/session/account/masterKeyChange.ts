import { deriveAuthPassword, deriveMasterKeyForVersion, deriveMasterKeyV4 } from '../../../../protocol/crypto/derive';
import { generateUserEcdhKeyPair, type UserKeyPair } from '../../../../protocol/crypto/keyPair';
import { generateKdfSalt } from '../../../../protocol/crypto/secrets';
import { encryptString } from '../../../../protocol/crypto/texts';
import type { OwnUser, WireRoom } from '../../../../protocol/records';
import { normalizeOwnUser } from '../../../../protocol/user';
import { createAbortError, Failure, isDefiniteRefusal, ServerRefusal } from '../../failure';
import { encryptKeyHistory } from '../keys/history';
import { epochOf } from '../keys/recordSecrets';
import { fetchOwnUser, hasOwnKeys, openPrivateKey } from '../ownRecord';
import type { SessionContext } from '../sessionContext';
import type { KeyCheck } from './keyCheck';
import { deriveVerifiers } from './signIn';

const MAX_REPEATS = 3;
const NO_PRIVATE_KEY_TEXT = 'На этом устройстве нет ключа шифрования. Войдите заново и повторите смену пароля.';

interface Change {
  user: OwnUser;
  /** Only a server that tells the own keys can be asked how a change without a clear answer has ended. */
  tellsKeys: boolean;
  newKey: CryptoKey;
  kdfSalt: string;
  /** The same key pair under the new master key, or a new one with its public half. */
  keyPair: Partial<UserKeyPair>;
  path: string;
  /** What else this request carries. */
  proof?: object;
}

/**
 * Moves the account to a new master key: everything that lies under the old one is sealed again and sent in one
 * request, while nothing else is sealed with either. If anything can't be loaded, nothing is sent.
 */
export function createMasterKeyChange(context: SessionContext, keyCheck: KeyCheck) {
  const { keyring, store, environment } = context;
  const { server, vault } = environment;

  async function changePassword(oldPassword: string, newPassword: string) {
    const userId = store.getState().user?.id;
    if (!userId) throw new Failure('Сессия не найдена');
    if (!oldPassword) throw new Failure('Введите текущий пароль');
    if (oldPassword === newPassword) throw new Failure('Новый пароль совпадает с текущим');

    await keyring.replacingMasterKey(async () => {
      const { user, tellsKeys } = await loadAccount(userId);
      // A new pair would lock every direct chat for both of its people.
      if (user.publicKeyJwk && !user.encryptedPrivateKey) throw new Failure(NO_PRIVATE_KEY_TEXT);
      const kdfSalt = generateKdfSalt();
      const [{ authHash, ...legacy }, newAuthHash, oldKey, newKey] = await Promise.all([
        deriveVerifiers(user.username, oldPassword),
        deriveAuthPassword(newPassword),
        deriveMasterKeyForVersion(oldPassword, user),
        deriveMasterKeyV4(newPassword, kdfSalt),
      ]);
      const privateKey = await openPrivateKey(oldKey, user);
      if (user.encryptedPrivateKey && !privateKey) throw new Failure('Текущий пароль указан неверно');
      if (privateKey) keyring.setMasterKey(oldKey);
      const keyPair = privateKey
        ? { encryptedPrivateKey: await encryptString(newKey, privateKey) }
        : await generateUserEcdhKeyPair(newKey);

      const proof = { oldAuthHash: authHash, ...legacy, newAuthHash };
      await change({ user, tellsKeys, newKey, kdfSalt, keyPair, path: '/api/auth/change-password', proof });
    });
    await context.reloadRooms();
  }

  /** In the background after a sign-in. Never fails: the next sign-in tries again. */
  async function upgradeKdf(userId: string, password: string) {
    try {
      await keyring.replacingMasterKey(async () => {
        const { user, tellsKeys } = await loadAccount(userId);
        const oldKey = await keyring.getMasterKey();
        if (!oldKey || user.kdfVersion === 4) return;
        const privateKey = await openPrivateKey(oldKey, user);
        if (user.encryptedPrivateKey && !privateKey) return;

        const kdfSalt = generateKdfSalt();
        const newKey = await deriveMasterKeyV4(password, kdfSalt);
        const keyPair = privateKey ? { encryptedPrivateKey: await encryptString(newKey, privateKey) } : {};
        await change({ user, tellsKeys, newKey, kdfSalt, keyPair, path: '/api/auth/upgrade-kdf' });
      });
      await context.reloadRooms();
    } catch (error) {
      console.warn('Background KDF v4 upgrade warning:', error);
    }
  }

  /** The newest record: an upgrade that ran until now has changed the salt. */
  async function loadAccount(userId: string) {
    requireSameUser({ id: userId });
    const answer = await fetchOwnUser(server, userId);
    return { user: normalizeOwnUser(answer, requireSameUser(answer)), tellsKeys: hasOwnKeys(answer) };
  }

  /** After each wait: whoever signed out, or in as somebody else, must not be touched. */
  function requireSameUser({ id }: Pick<OwnUser, 'id'>): OwnUser {
    const { user } = store.getState();
    if (user?.id !== id) throw createAbortError();
    return user;
  }

  async function change(request: Change) {
    const { user, newKey, kdfSalt, keyPair } = request;
    const answer = await send(request);
    requireSameUser(user);
    await vault.saveMasterKeyToVault(newKey);
    requireSameUser(user);
    keyring.setMasterKey(newKey);
    context.mergeSessionUser({ ...answer.user, ...keyPair, kdfSalt, kdfVersion: 4 });
  }

  async function send(request: Change): Promise<{ user?: Partial<OwnUser> }> {
    const { user, tellsKeys, newKey, kdfSalt, keyPair, path, proof } = request;
    for (let repeats = 0; ; repeats += 1) {
      const roomCodes = await sealRooms(await context.fetchRooms(), newKey);
      // Beside the old one: if the answer is lost, the account's salt tells which of them is good.
      requireSameUser(user);
      await vault.savePendingKey(newKey, kdfSalt);
      requireSameUser(user);
      try {
        return await server.apiFetch(path, { ...proof, ...keyPair, kdfSalt, kdfVersion: 4, roomCodes });
      } catch (error) {
        const isRefused = isDefiniteRefusal(error) || (error instanceof ServerRefusal && !tellsKeys);
        if (!isRefused) return { user: await keyCheck.findOut(user, { key: newKey, kdfSalt }, error) };
        if (store.getState().user?.id === user.id) await vault.dropPendingKey();
        // A room's key changed since its record was loaded.
        const isOutdated = error instanceof ServerRefusal && error.status === 409;
        if (!isOutdated || repeats === MAX_REPEATS) throw error;
      }
    }
  }

  async function sealRooms(rooms: WireRoom[], newKey: CryptoKey) {
    const codes = rooms
      .filter(({ type }) => type !== 'dm')
      .map(async (room) => {
        keyring.importRoom(room);
        const { current, earlier } = await keyring.roomSecrets(room);
        return {
          roomId: room.id,
          keyEpoch: epochOf(room),
          encryptedCode: await encryptString(newKey, current),
          encryptedKeyHistory: await encryptKeyHistory(newKey, earlier),
        };
      });
    // What isn't known here lies under a dead key: without it the server asks the other members.
    return (await Promise.all(codes)).filter((code) => code.encryptedCode || code.encryptedKeyHistory);
  }

  return { changePassword, upgradeKdf };
}
