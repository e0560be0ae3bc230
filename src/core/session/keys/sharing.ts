import { isUsablePublicKey, normalizeEcPublicKeyJwk } from '../../../../protocol/crypto/keyPair';
import { MAX_KEY_REQUESTS } from '../../../../protocol/limits';
import type { KeyRequest, RoomMember, User } from '../../../../protocol/records';
import { Failure, MissingKey } from '../../failure';
import { coalesced } from '../../tools/coalesced';
import { tryEach } from '../retries';
import type { SessionContext } from '../sessionContext';
import { findRoom } from '../sessionState';
import { forCurrentEpoch } from './currentEpoch';
import { epochOf } from './recordSecrets';
import { findMembers } from './roomMembers';
import { type WrapOwner, wrapSecret } from './wraps';

/** Hands the secrets of groups to their other members. */
export interface KeySharing {
  /** Invites with the room's secret wrapped for the user; a member without one gets it too. */
  inviteToRoom(roomId: string, user: Pick<User, 'id' | 'publicKeyJwk'>): Promise<void>;
  canShareRoomKey(roomId: string): Promise<boolean>;
  shareKeyWithBot(roomId: string, bot: Pick<User, 'id' | 'publicKeyJwk'>): Promise<unknown>;
  /**
   * Answers the open key requests: after each load of the rooms, and some time after "room:key-request". Repeated until
   * it succeeds. One run at a time; a call during a run brings one more after it, since its list may be older.
   */
  shareRoomKeys(): Promise<void>;
}

export function createKeySharing(context: SessionContext): KeySharing {
  const { keyring, store, environment } = context;
  const { server } = environment;

  async function getWrapOwner(): Promise<WrapOwner | null> {
    const masterKey = await keyring.getMasterKey();
    const encryptedPrivateKey = store.getState().user?.encryptedPrivateKey;
    return masterKey && encryptedPrivateKey ? { masterKey, encryptedPrivateKey } : null;
  }

  async function inviteToRoom(roomId: string, user: Pick<User, 'id' | 'publicKeyJwk'>) {
    const owner = await getWrapOwner();
    await forCurrentEpoch(context, roomId, async (room) => {
      const secret = await keyring.resolveRoomSecret(room);
      // Without a wrap the invitation goes all the same: the server then asks the members for the key.
      const wrap = owner && secret ? await wrapSecret(owner, roomId, secret, user.publicKeyJwk) : '';
      await server.apiFetch(`/api/rooms/${encodeURIComponent(roomId)}/invite`, {
        inviterId: store.getState().user?.id,
        targetUserId: user.id,
        encryptedCodeForTarget: wrap,
        keyEpoch: wrap ? epochOf(room) : undefined,
      });
    });
  }

  async function canShareRoomKey(roomId: string) {
    const room = findRoom(store.getState(), roomId);
    return Boolean(room && (await getWrapOwner()) && (await keyring.resolveRoomSecret(room)));
  }

  function shareKeyWithBot(roomId: string, bot: Pick<User, 'id' | 'publicKeyJwk'>) {
    return forCurrentEpoch(context, roomId, async (room) => {
      const owner = await getWrapOwner();
      const secret = await keyring.resolveRoomSecret(room);
      if (!owner || !secret) throw new MissingKey('Не найден локальный E2EE-ключ группы для передачи боту');
      if (!bot.publicKeyJwk) throw new Failure('Отсутствует публичный ключ бота');
      const wrap = await wrapSecret(owner, roomId, secret, bot.publicKeyJwk);
      if (!wrap) throw new Failure('Не удалось вычислить общий ключ E2EE для бота');
      const path = `/api/rooms/${encodeURIComponent(roomId)}/bots/${encodeURIComponent(bot.id)}/key`;
      const answer = await server.apiFetch(path, { encryptedCodeForTarget: wrap, keyEpoch: epochOf(room) });
      return answer.bot;
    });
  }

  async function fulfillRoomKeyRequests(owner: WrapOwner) {
    const { requests } = await server.apiFetch<{ requests?: KeyRequest[] }>('/api/rooms/key-requests');
    if (!Array.isArray(requests)) return;
    const open = requests.filter(Boolean);
    const lists = new Map<string, Promise<RoomMember[]>>();
    const askersIn = (roomId: string) => {
      const userIds = open.filter((request) => request.roomId === roomId).map(({ userId }) => userId);
      const list = lists.get(roomId) ?? findMembers(server, roomId, userIds.slice(0, MAX_KEY_REQUESTS));
      lists.set(roomId, list);
      return list;
    };
    let answered = 0;
    // A refusal: somebody else was faster, or the key has changed. The next run sees what is still open.
    await tryEach(open, async (request) => {
      if (await answer(request, owner, askersIn)) answered += 1;
    });
    if (answered > 0 && open.length >= MAX_KEY_REQUESTS) void shareRoomKeys();
  }

  /** False where nothing was sent. */
  async function answer(request: KeyRequest, owner: WrapOwner, askersIn: (roomId: string) => Promise<RoomMember[]>) {
    const { roomId, userId, publicKeyJwk } = request;
    const room = findRoom(store.getState(), roomId);
    if (!room || room.type === 'dm') return false;
    const secret = await keyring.resolveRoomSecret(room);
    const key = normalizeEcPublicKeyJwk(publicKeyJwk);
    // Such a request stays open for ever, and the list may be long.
    if (!secret || !key || !(await isUsablePublicKey(key))) return false;

    // The request alone proves nothing: only a listed member gets the secret, and only under the listed key.
    const member = (await askersIn(roomId)).find(({ id, isBot }) => id === userId && !isBot);
    if (!member || normalizeEcPublicKeyJwk(member.publicKeyJwk) !== key) return false;

    const wrap = await wrapSecret(owner, roomId, secret, publicKeyJwk);
    if (!wrap) return false;
    await server.apiFetch(`/api/rooms/${encodeURIComponent(roomId)}/rekey`, {
      targetUserId: userId,
      encryptedCodeForTarget: wrap,
      keyEpoch: epochOf(room),
    });
    return true;
  }

  const answerRequests = coalesced(async () => {
    const owner = await getWrapOwner();
    if (owner) await fulfillRoomKeyRequests(owner);
  });
  const shareRoomKeys = () => context.retries.run('key requests', answerRequests);

  return { inviteToRoom, canShareRoomKey, shareKeyWithBot, shareRoomKeys };
}
