import { generateRoomSecret } from '../../../../protocol/crypto/secrets';
import { encryptString } from '../../../../protocol/crypto/texts';
import type { RoomMember } from '../../../../protocol/records';
import { isDefiniteRefusal, ServerRefusal } from '../../failure';
import { createMutex } from '../../tools/mutex';
import { tryEach } from '../retries';
import type { SessionContext } from '../sessionContext';
import { findRoom } from '../sessionState';
import { forCurrentEpoch } from './currentEpoch';
import { encryptKeyHistory } from './history';
import { createOwedRotations } from './owedRotations';
import { epochOf } from './recordSecrets';
import { fetchMembersForKeys } from './roomMembers';
import { type WrapOwner, wrapSecret } from './wraps';

/** What a screen says when `rotateAfterRemoval` gives false. */
export const ROTATION_OWED_TEXT = 'Участник удалён, но ключ беседы ещё не сменён. Повторим при подключении.';

/** Changes the keys of groups, so that people who were removed read nothing newer. */
export interface KeyRotation {
  /**
   * Lets `removal` ask the server, and then changes the key. Only a failed removal throws: false means that the change
   * is still owed, and is being tried again.
   */
  rotateAfterRemoval(roomId: string, removal: () => Promise<unknown>): Promise<boolean>;
  /** After each connect: changes the keys that are still owed, until it succeeds. */
  settleOwedRotations(): Promise<void>;
}

export function createKeyRotation(context: SessionContext): KeyRotation {
  const { keyring, store, environment } = context;
  const { server, storage } = environment;
  const owed = createOwedRotations(storage, () => store.getState().user?.id);
  /** One after the other: each takes the epoch after the last one's. */
  const inOrder = createMutex();

  async function rotate(roomId: string) {
    await forCurrentEpoch(context, roomId, async (room) => {
      const members = await fetchMembersForKeys(server, roomId);
      const { current, earlier } = await keyring.roomSecrets(room);
      // Nobody else ever had its key, and the members whom the server lists must not get one now.
      if (!keyring.isGroup(room)) return;
      const history = current ? new Map(earlier).set(epochOf(room), current) : earlier;
      const keyEpoch = epochOf(room) + 1;
      const secret = generateRoomSecret();

      await keyring.withMasterKey(async (masterKey) => {
        const owner = { masterKey, encryptedPrivateKey: store.getState().user?.encryptedPrivateKey };
        const [encryptedCode, encryptedKeyHistory, memberInvites] = await Promise.all([
          encryptString(masterKey, secret),
          encryptKeyHistory(masterKey, history),
          wrapForMembers(members, owner, roomId, secret),
        ]);
        await server.apiFetch(`/api/rooms/${encodeURIComponent(roomId)}/rotate-key`, {
          newKeyEpoch: keyEpoch,
          callerEncryptedCode: encryptedCode,
          callerKeyHistory: encryptedKeyHistory,
          memberInvites,
        });
        keyring.rememberRoomSecret(roomId, keyEpoch, secret);
        // The event may have arrived before the answer, and perhaps there is a still newer key.
        const listed = findRoom(store.getState(), roomId);
        if (!listed || epochOf(listed) >= keyEpoch) return;
        context.patchRoom(roomId, {
          keyEpoch,
          encryptedCode,
          encryptedKeyHistory,
          invitedEncryptedCode: undefined,
          inviterPublicKeyJwk: undefined,
          earlierCodes: undefined,
          neededEpochs: undefined,
        });
      });
    });
  }

  /** Those whom no wrap can be made for are left out: the server asks for their keys later. */
  async function wrapForMembers(members: RoomMember[], owner: WrapOwner, roomId: string, secret: string) {
    const userId = store.getState().user?.id;
    const invites = await Promise.all(
      members
        .filter(({ id, isBot }) => id !== userId && !isBot)
        .map(async ({ id, publicKeyJwk }) => ({
          targetUserId: id,
          encryptedCodeForTarget: await wrapSecret(owner, roomId, secret, publicKeyJwk),
        })),
    );
    return invites.filter(({ encryptedCodeForTarget }) => encryptedCodeForTarget);
  }

  async function settle(roomId: string): Promise<void> {
    // Again: an earlier rotation of this room may have ended meanwhile, and removed it from the list.
    owed.add(roomId);
    try {
      await rotate(roomId);
      owed.remove(roomId);
    } catch (error) {
      // The room is gone, or somebody else manages it now.
      const isNoLongerOurs = error instanceof ServerRefusal && (error.status === 403 || error.status === 404);
      if (isNoLongerOurs) owed.remove(roomId);
      throw error;
    }
  }

  async function rotateRoomKey(roomId: string): Promise<boolean> {
    // At once: the page may close at any moment.
    owed.add(roomId);
    try {
      await inOrder(() => settle(roomId));
      return true;
    } catch {
      void settleOwedRotations();
      return false;
    }
  }

  async function rotateAfterRemoval(roomId: string, removal: () => Promise<unknown>): Promise<boolean> {
    const wasOwed = owed.list().includes(roomId);
    // Noted before: a removal whose answer is lost has happened all the same.
    owed.add(roomId);
    try {
      await removal();
    } catch (error) {
      // A rotation that began before the removal may have taken the room off the list.
      if (!isDefiniteRefusal(error)) owed.add(roomId);
      else if (!wasOwed) owed.remove(roomId);
      throw error;
    }
    return rotateRoomKey(roomId);
  }

  function settleOwedRotations(): Promise<void> {
    const settleOwed = async (roomId: string) => {
      if (!owed.list().includes(roomId)) return;
      if (findRoom(store.getState(), roomId)) await settle(roomId);
      else owed.remove(roomId);
    };
    return context.retries.run('key rotations', async () => {
      if (owed.list().length === 0) return;
      // Somebody else may have changed the key since, and rooms may be gone.
      await context.loadRooms();
      await tryEach(owed.list(), (roomId) => inOrder(() => settleOwed(roomId)));
    });
  }

  return { rotateAfterRemoval, settleOwedRotations };
}
