/*
 * Carries out what a person does with rooms and fits the server's answers in among the events that
 * arrive meanwhile. New rooms go through `takeRoom`, which repeats those events on the answered
 * record before listing it; renaming, pictures and pins go through `changeRoom`, which drops an
 * answer that an event has overtaken. Both depend on the journal being open before the request is
 * sent. Secrets for new rooms are sealed with the master key first, and a removal is joined to a
 * change of the room's key. Leaving and deleting touch the list only after the server has agreed.
 */
import { generateGroupRoomSecret, markPersonal } from '../../../../protocol/crypto/secrets';
import { encryptString } from '../../../../protocol/crypto/texts';
import type { Room, User, WireRoom } from '../../../../protocol/records';
import { readRoomDetails } from '../../../../protocol/room';
import { normalizeUsers } from '../../../../protocol/user';
import { createAbortError, Failure, isAbortError, isDefiniteRefusal } from '../../failure';
import { nameOfPicture, uploadPicture } from '../../server/pictures';
import { createIdempotent } from '../../tools/idempotent';
import { replayOnRooms } from '../events/replay';
import { fetchMembersForKeys } from '../keys/roomMembers';
import type { KeyRotation } from '../keys/rotation';
import type { KeySharing } from '../keys/sharing';
import type { Session } from '../session';
import type { SessionCore } from '../sessionContext';
import type { RoomList } from './roomList';

export type RoomOperations = Pick<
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

/**
 * Used both for an answer without a usable room and as the general failure of `createRoom`, so the
 * person reads the same words either way.
 */
const NOT_CREATED = 'Не удалось создать беседу';

export function createRoomOperations(
  core: SessionCore,
  list: RoomList,
  keys: Pick<KeySharing & KeyRotation, 'inviteToRoom' | 'rotateAfterRemoval'>,
): RoomOperations {
  const { environment, store, keyring } = core;
  const { server } = environment;
  // One for all calls: a repeated creation can be matched with an earlier try only if both go
  // through the same object.
  const onlyOnce = createIdempotent<string>();
  // Shared by overlapping calls, so that they make one secret and send one request.
  let openingSaved: Promise<Room> | null = null;

  const ownId = () => store.getState().user?.id ?? '';
  const pathOf = (roomId: string, action = '') => `/api/rooms/${encodeURIComponent(roomId)}${action}`;

  /** An answer that comes after a sign-out must not change the rooms of the next person on the device. */
  const forSameUser = async <Answer>(work: Promise<Answer>): Promise<Answer> => {
    // Remembered before the wait and compared after it. Signing out alone is enough to differ,
    // since the id is then empty. The caller gets an abort error, as if the work had been
    // cancelled.
    const userId = ownId();
    const answer = await work;
    if (ownId() !== userId) throw createAbortError();
    return answer;
  };

  /** A room that the server gives in answer stands in the list before the caller goes on. */
  const takeRoom = (ask: () => Promise<RoomAnswer>, failure: string): Promise<Room> =>
    core.journal.during(async (since) => {
      // The user is checked twice, here and after the record is read, because both the request and
      // the decryption leave time for a sign-out.
      const { room: wire } = await forSameUser(ask());
      if (!wire?.id) throw new Failure(failure);
      const answered = await forSameUser(list.readRoom(wire));
      // Events since the request are newer than the answer. The replay may also bring in other
      // rooms that were added meanwhile, so the answered one is looked up by its id.
      const current = replayOnRooms(store.getState(), [answered], since, core.getPolicy());
      const room = current.find(({ id }) => id === answered.id);
      // If the room was deleted in the meantime, the replay leaves it out and nothing is listed.
      // The caller still gets the record as it was answered.
      if (room) await core.apply({ kind: 'room:added', room });
      return room ?? answered;
    });

  /** Events arrive in order, answers don't: an answer that comes after an event of the room is out of date. */
  const changeRoom = (roomId: string, ask: () => Promise<Partial<Room>>): Promise<void> =>
    core.journal.during(async (since) => {
      const patch = await ask();
      // One update or pin of this room is enough to drop the whole patch, even if it concerned
      // another field. Say a rename is sent and an update of the room arrives before the answer:
      // what the event said stays. The two kinds of event carry the room's id under different
      // names.
      const isOutdated = since.some(
        ({ event }) =>
          (event.kind === 'room:updated' && event.id === roomId) ||
          (event.kind === 'room:pinned' && event.roomId === roomId),
      );
      if (!isOutdated) core.patchRoom(roomId, readRoomDetails(patch));
    });

  /** Without the master key nobody could keep the new room's secret, and its messages would be lost at the next start. */
  const withSecret = (secret: string, ask: (encryptedCode: string) => Promise<RoomAnswer>) =>
    keyring.withMasterKey(async (masterKey) => ask(await encryptString(masterKey, secret)));

  // Each call makes a fresh secret, so a second try has another sealed copy than the first. That
  // is why tries are matched by user, type and name, and a room by the copy it was created with.
  const createGroup = (name: string, type: string) =>
    withSecret(generateGroupRoomSecret(), (encryptedCode) =>
      onlyOnce<RoomAnswer>({
        wanted: JSON.stringify([ownId(), type, name]),
        // No two rooms have the same sealed secret.
        trace: encryptedCode,
        find: async (codes) => {
          // Asks the server for its list instead of looking in the store: a room whose creation
          // was never answered may be missing there.
          const room = (await list.fetchRooms()).find((listed) => codes.includes(listed.encryptedCode ?? ''));
          // Whoever has found it in the list and uses it by now wants another one, with other people.
          return room && !room.lastMessage && room.memberCount <= 1 ? { room } : undefined;
        },
        make: async () => {
          const fields = { userId: ownId(), name, type, encryptedCode };
          const { room } = await server.apiFetch<RoomAnswer>('/api/rooms/create', fields);
          // Thrown here already, so that an answer without a room isn't taken for a finished
          // creation.
          if (!room?.id) throw new Failure(NOT_CREATED);
          // The keyring learns the secret from the record, and not every server repeats the copy in its answer.
          return { room: { ...room, encryptedCode } };
        },
      }),
    );

  return {
    openDM: (userId) =>
      takeRoom(
        () => server.apiFetch<RoomAnswer>('/api/rooms/dm', { userId: ownId(), targetUserId: userId }),
        'Не удалось открыть чат',
      ),

    createRoom: async (name, type, friendIds, onListed) => {
      const room = await takeRoom(() => createGroup(name, type), NOT_CREATED);
      // Called before the invitations, so the caller can show the room without waiting for them.
      onListed?.(room);
      const invited = store.getState().friends.flatMap(({ user }) => (friendIds.includes(user.id) ? [user] : []));
      // A failed invitation doesn't undo the room or stop the others. The results keep the order
      // of `invited`, so the index finds the person: with three friends and the second rejected,
      // only the second is returned in `notInvited`.
      const results = await Promise.allSettled(invited.map((user) => keys.inviteToRoom(room.id, user)));
      return { room, notInvited: invited.filter((_, index) => results[index]?.status === 'rejected') };
    },

    openSavedMessages: async () => {
      const saved = store.getState().rooms.find(({ type }) => type === 'saved');
      if (saved) return saved;
      // The function runs only when no request is under way; otherwise the caller joins the one
      // that is.
      openingSaved ??= takeRoom(
        () =>
          withSecret(markPersonal(generateGroupRoomSecret()), (encryptedCode) =>
            server.apiFetch<RoomAnswer>('/api/rooms/saved', { encryptedCode }),
          ),
        'Не удалось открыть «Избранное»',
      ).finally(() => {
        // Cleared after success and failure alike. After a failure the next call can try again,
        // and after a success it finds the room in the list.
        openingSaved = null;
      });
      return openingSaved;
    },

    inviteToRoom: (roomId: string, user: User) => keys.inviteToRoom(roomId, user),

    roomMembers: async (roomId) => {
      const { members } = await server.apiFetch(pathOf(roomId, '/members'));
      return normalizeUsers(members);
    },

    renameRoom: (roomId, name) =>
      changeRoom(roomId, async () => {
        const { room } = await server.apiFetch<RoomAnswer>(pathOf(roomId, '/rename'), { userId: ownId(), name });
        // The requested name stands in for each field that the answer lacks.
        return { name: room?.name ?? name, displayName: room?.displayName ?? name };
      }),

    uploadRoomAvatar: (roomId, picture) =>
      changeRoom(roomId, async () => {
        const form = new FormData();
        form.append('userId', ownId());
        form.append('avatar', picture, nameOfPicture('avatar', picture));
        const { room } = await uploadPicture<RoomAnswer>(server, pathOf(roomId, '/avatar'), form, 'Ошибка загрузки');
        // Without a room in the answer the patch is empty, and the listed picture stays.
        return room ? { displayAvatar: room.displayAvatar } : {};
      }),

    kickMember: async (roomId, userId) => {
      // Asks the server who is in the room now, to learn what became of a removal whose answer
      // didn't arrive.
      const isMember = async () => (await fetchMembersForKeys(server, roomId)).some(({ id }) => id === userId);
      // An error counts as success only if the server then shows that the person is gone: the
      // connection breaks after the kick, the members no longer include `userId`, and the key is
      // changed. If they are still listed, or the members can't be fetched either, the first error
      // is thrown and no removal is assumed.
      const removal = () =>
        server.apiFetch(pathOf(roomId, '/kick'), { userId: ownId(), targetUserId: userId }).catch(async (error) => {
          // If only the answer was lost, the room's key must change now: the next connect may be hours away.
          if (isAbortError(error) || isDefiniteRefusal(error) || (await isMember().catch(() => true))) throw error;
        });
      return { keyRotated: await keys.rotateAfterRemoval(roomId, removal) };
    },

    leaveRoom: async (roomId) => {
      // If somebody else has signed in by the time of the answer, this throws, and the room isn't
      // taken out of the new person's list.
      await forSameUser(server.apiFetch(pathOf(roomId, '/leave'), {}));
      await core.apply({ kind: 'room:deleted', roomId });
    },
    deleteRoom: async (roomId) => {
      // Here the user's id travels in the query, because the request has no body. It is encoded
      // like the room's id.
      await server.apiFetch(`${pathOf(roomId)}?userId=${encodeURIComponent(ownId())}`, undefined, 'DELETE');
      await core.apply({ kind: 'room:deleted', roomId });
    },

    pinMessage: (roomId, messageId) =>
      changeRoom(roomId, async () => {
        // Fields that the answer omits are filled in from this device: the requested message, the
        // own id and the local time.
        const answer = await server.apiFetch<PinAnswer>(pathOf(roomId, '/pin'), { messageId });
        return {
          pinnedMessageId: answer.pinnedMessageId ?? messageId,
          pinnedBy: answer.pinnedBy ?? ownId(),
          pinnedAt: answer.pinnedAt ?? environment.clock.now(),
        };
      }),
    unpinMessage: (roomId) =>
      changeRoom(roomId, async () => {
        await server.apiFetch(pathOf(roomId, '/pin'), undefined, 'DELETE');
        // The whole pin is cleared together, so no name or time of the old one is left behind.
        return { pinnedMessageId: null, pinnedBy: null, pinnedAt: 0 };
      }),
  };
}
