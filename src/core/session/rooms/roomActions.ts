/*
 * Sends what a person does with rooms to the server and brings the list in the store up to date
 * with the answer. New rooms pass through `takeRoom`, which lets the room list read the record and
 * then applies it as an added room; changes to a listed room go through `core.patchRoom`. The
 * request comes first each time, so a failed one throws to the caller and leaves the list as it
 * was. Inviting and removing members is left to `keys`, because both concern the room's secret.
 */
import type { Room, RoomMember, User, WireRoom } from '../../../../protocol/records';
import { generateGroupRoomSecret } from '../../crypto/secrets';
import { encryptString } from '../../crypto/texts';
import { Failure } from '../../failure';
import type { SessionCore } from '../context';
import type { KeyRotation } from '../keys/rotation';
import type { KeySharing } from '../keys/sharing';
import { nameOfPicture, uploadPicture } from '../people/pictures';
import type { Session } from '../session';
import type { RoomList } from './roomList';

export type RoomActions = Pick<
  Session,
  | 'openDM'
  | 'createRoom'
  | 'openSavedMessages'
  | 'inviteToRoom'
  | 'roomMembers'
  | 'renameRoom'
  | 'uploadRoomAvatar'
  | 'kickMember'
  | 'leaveRoom'
  | 'deleteRoom'
  | 'pinMessage'
  | 'unpinMessage'
>;

interface RoomAnswer {
  room?: WireRoom;
}

interface PinAnswer {
  pinnedMessageId?: string;
  pinnedBy?: string;
  pinnedAt?: number;
}

export function createRoomActions(
  core: SessionCore,
  list: RoomList,
  keys: Pick<KeySharing & KeyRotation, 'inviteToRoom' | 'rotateAfterRemoval'>,
): RoomActions {
  const { surroundings, store, keyring } = core;
  const { server } = surroundings;
  // Calls that overlap share this promise, so that they don't ask for two saved rooms.
  let openingSaved: Promise<Room> | null = null;

  // Read anew at each use, because the signed-in user may change during the life of these actions.
  // Without one it is empty.
  const ownId = () => store.getState().user?.id ?? '';
  // The id is encoded, so that a character such as "/" in it can't change the path: "a/b" with
  // "/pin" gives "/api/rooms/a%2Fb/pin".
  const pathOf = (roomId: string, action = '') => `/api/rooms/${encodeURIComponent(roomId)}${action}`;

  /** A room that the server gave in answer stands in the list before the caller goes on. */
  const takeRoom = async ({ room: wire }: RoomAnswer, failure: string): Promise<Room> => {
    if (!wire) throw new Failure(failure);
    // Reading also hands the record to the keyring and decrypts its last message, so the room is
    // applied only when that is done.
    const room = await list.readRoom(wire);
    await core.apply({ kind: 'room:added', room });
    return room;
  };

  /** Without the master key nobody could keep the new room's secret, and its messages would be lost at the next start. */
  const createWithSecret = (path: string, fields: object) =>
    keyring.withMasterKey(async (masterKey) => {
      // The secret is sealed with the master key before it leaves the device; the request carries
      // the sealed copy alone.
      const encryptedCode = await encryptString(masterKey, generateGroupRoomSecret());
      return server.apiFetch<RoomAnswer>(path, { ...fields, encryptedCode });
    });

  return {
    openDM: async (userId) =>
      takeRoom(
        await server.apiFetch<RoomAnswer>('/api/rooms/dm', { userId: ownId(), targetUserId: userId }),
        'Не удалось открыть чат',
      ),

    createRoom: async (name, type, friendIds) => {
      const answer = await createWithSecret('/api/rooms/create', { userId: ownId(), name, type });
      const room = await takeRoom(answer, 'Не удалось создать беседу');
      // Only people in the friends list are invited. Other ids are passed over and don't turn up
      // in `notInvited` either.
      const invited = store.getState().friends.flatMap(({ user }) => (friendIds.includes(user.id) ? [user] : []));
      // The room exists by now, so one failed invitation must neither stop the others nor make the
      // whole call fail. Results keep the order of `invited`: if the second of three is rejected,
      // `notInvited` holds just the second person.
      const results = await Promise.allSettled(invited.map((user) => keys.inviteToRoom(room.id, user)));
      return { room, notInvited: invited.filter((_, index) => results[index]?.status === 'rejected') };
    },

    openSavedMessages: async () => {
      const saved = store.getState().rooms.find(({ type }) => type === 'saved');
      if (saved) return saved;
      openingSaved ??= createWithSecret('/api/rooms/saved', {})
        .then((answer) => takeRoom(answer, 'Не удалось открыть «Избранное»'))
        .finally(() => {
          // Cleared after a failure too, or every later call would get the same rejected promise.
          openingSaved = null;
        });
      return openingSaved;
    },

    inviteToRoom: (roomId: string, user: User) => keys.inviteToRoom(roomId, user),

    roomMembers: async (roomId) => {
      const { members } = await server.apiFetch<{ members?: RoomMember[] }>(pathOf(roomId, '/members'));
      return members ?? [];
    },

    renameRoom: async (roomId, name) => {
      const { room } = await server.apiFetch<RoomAnswer>(pathOf(roomId, '/rename'), { userId: ownId(), name });
      // Whatever name the server answers with wins; the requested one fills in for a missing
      // field.
      core.patchRoom(roomId, { name: room?.name ?? name, displayName: room?.displayName ?? name });
    },

    uploadRoomAvatar: async (roomId, picture) => {
      const form = new FormData();
      form.append('userId', ownId());
      form.append('avatar', picture, nameOfPicture('avatar', picture));
      const { room } = await uploadPicture<RoomAnswer>(server, pathOf(roomId, '/avatar'), form, 'Ошибка загрузки');
      if (room) core.patchRoom(roomId, { displayAvatar: room.displayAvatar });
    },

    kickMember: async (roomId, userId) => {
      // Passed on as a function, not started here, so that `rotateAfterRemoval` can put the
      // removal in its place among its own steps.
      const removal = () => server.apiFetch(pathOf(roomId, '/kick'), { userId: ownId(), targetUserId: userId });
      return { keyRotated: await keys.rotateAfterRemoval(roomId, removal) };
    },

    leaveRoom: async (roomId) => {
      // The room goes from the list only after the server has agreed. If the request fails, it
      // stays.
      await server.apiFetch(pathOf(roomId, '/leave'), {});
      await core.apply({ kind: 'room:deleted', roomId });
    },
    deleteRoom: async (roomId) => {
      await server.apiFetch(`${pathOf(roomId)}?userId=${encodeURIComponent(ownId())}`, undefined, 'DELETE');
      await core.apply({ kind: 'room:deleted', roomId });
    },

    pinMessage: async (roomId, messageId) => {
      const answer = await server.apiFetch<PinAnswer>(pathOf(roomId, '/pin'), { messageId });
      core.patchRoom(roomId, {
        pinnedMessageId: answer.pinnedMessageId ?? messageId,
        pinnedBy: answer.pinnedBy ?? ownId(),
        pinnedAt: answer.pinnedAt ?? surroundings.clock.now(),
      });
    },
    unpinMessage: async (roomId) => {
      await server.apiFetch(pathOf(roomId, '/pin'), undefined, 'DELETE');
      core.patchRoom(roomId, { pinnedMessageId: null, pinnedBy: null, pinnedAt: 0 });
    },
  };
}
