import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Friendship, Room, RoomMember, User } from '../../../protocol/records';
import { ROTATION_OWED_TEXT } from '../../core/session/keys/rotation';
import type { Phase } from '../../core/session/state';
import { type ChatContext, onReconnect } from '../context';

/** What a person may do with a room. */
export interface RoomRights {
  /** Members, invitations and leaving. */
  isGroup: boolean;
  canManage: boolean;
  canDelete: boolean;
}

export interface RoomMembersState {
  phase: Phase;
  members: readonly RoomMember[];
}

/** What happened is told in a notice; all answer whether it worked. */
export interface RoomActions {
  readonly store: StoreApi<RoomMembersState>;
  /** While the room's details are open; the returned function when they close. */
  open(): () => void;
  retry(): void;
  invite(user: User): Promise<boolean>;
  rename(name: string): Promise<boolean>;
  uploadAvatar(picture: File): Promise<boolean>;
  kick(member: RoomMember): Promise<boolean>;
  /** `failure` replaces the usual text for an error without words of its own. */
  leave(failure?: string): Promise<boolean>;
  deleteRoom(failure?: string): Promise<boolean>;
}

/** Saved messages are one's own notebook: deleted or left, all notes would be gone. */
export function roomRights({ type, createdBy }: Room, user: Pick<User, 'id' | 'isDev'>): RoomRights {
  const isGroup = type === 'text' || type === 'voice';
  const canManage = isGroup && (user.isDev || createdBy === user.id);
  return { isGroup, canManage, canDelete: type === 'dm' || canManage };
}

export function findInvitable(friends: readonly Friendship[], members: readonly RoomMember[]): Friendship[] {
  return friends.filter(({ user }) => !members.some(({ id }) => id === user.id));
}

export function createRoomActions(context: ChatContext, roomId: string): RoomActions {
  const { session } = context;
  const store = createStore<RoomMembersState>(() => ({ phase: 'loading', members: [] }));
  let request = 0;
  let isGoing = false;

  const findRoom = () => session.store.getState().rooms.find(({ id }) => id === roomId);
  const isDirect = () => findRoom()?.type === 'dm';

  const load = async () => {
    const room = findRoom();
    const user = session.store.getState().user;
    if (!room || !user || isGoing || !roomRights(room, user).isGroup) return;
    request += 1;
    const current = request;
    try {
      const members = await session.roomMembers(roomId);
      if (current === request) store.setState({ phase: 'ready', members });
    } catch {
      if (current === request && store.getState().phase !== 'ready') store.setState({ phase: 'failed' });
    }
  };

  const attempt = async <Result>(
    work: () => Promise<Result>,
    success: string | ((result: Result) => string),
    failure: string,
  ) => {
    try {
      const result = await work();
      context.tell(typeof success === 'string' ? success : success(result), 'success');
      return true;
    } catch (error) {
      context.tellFailure(error, failure);
      return false;
    }
  };
  const go = async (...[work, success, failure]: Parameters<typeof attempt>) => {
    isGoing = true;
    isGoing = await attempt(work, success, failure);
    return isGoing;
  };

  return {
    store,
    open: () => {
      void load();
      const stopWaiting = onReconnect(session, () => void load());
      const stopListening = session.onMembersChange((changed) => {
        if (changed === roomId) void load();
      });
      return () => {
        stopWaiting();
        stopListening();
      };
    },
    retry: () => {
      store.setState({ phase: 'loading' });
      void load();
    },

    invite: async (user) => {
      const invite = () => session.inviteToRoom(roomId, user);
      const isInvited = await attempt(invite, `Друг @${user.username} добавлен в беседу`, 'Ошибка приглашения');
      await load();
      return isInvited;
    },
    rename: async (name) => {
      const rename = () => session.renameRoom(roomId, name.trim());
      return name.trim() !== '' && attempt(rename, 'Название группы обновлено', 'Ошибка переименования');
    },
    uploadAvatar: (picture) => {
      const upload = () => session.uploadRoomAvatar(roomId, picture);
      return attempt(upload, 'Аватарка беседы обновлена', 'Ошибка загрузки аватарки');
    },
    kick: async ({ id }) => {
      const isGone = await attempt(
        () => session.kickMember(roomId, id),
        ({ keyRotated }) => (keyRotated ? 'Участник исключён' : ROTATION_OWED_TEXT),
        'Ошибка исключения',
      );
      await load();
      return isGone;
    },
    leave: (failure = 'Ошибка выхода из группы') => go(() => session.leaveRoom(roomId), 'Вы покинули группу', failure),
    deleteRoom: (failure) => {
      // Afterwards the room is no longer there to ask.
      const [success, usualFailure] = isDirect()
        ? ['Диалог удалён', 'Ошибка удаления диалога']
        : ['Группа удалена', 'Ошибка удаления группы'];
      return go(() => session.deleteRoom(roomId), success, failure ?? usualFailure);
    },
  };
}
