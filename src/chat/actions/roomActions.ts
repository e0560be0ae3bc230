import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Room, RoomMember, User } from '../../../protocol/records';
import { holdUnsent } from '../../core/session/holdUnsent';
import { ROTATION_OWED_TEXT } from '../../core/session/keys/rotation';
import { onReconnect } from '../../core/session/onReconnect';
import { findRoom, type Phase } from '../../core/session/sessionState';
import { createLatest } from '../../core/tools/latest';
import { isGroupRoom } from '../../rooms/findRooms';
import type { Notice } from '../../widgets/notices/notices';
import type { ChatContext } from '../chatContext';

/** What a user may do with a room. */
export interface RoomRights {
  /** It has members and invitations, and can be left. */
  isGroup: boolean;
  canManageGroup: boolean;
  canDeleteRoom: boolean;
}

export interface RoomMembersState {
  phase: Phase;
  members: readonly RoomMember[];
}

export interface KickOutcome {
  /** False while the change of the room's key is still pending. */
  keyRotated: boolean;
}

/** The operations show nothing and throw on failure: the screen runs them with `useAction` and its own texts. */
export interface RoomActions {
  readonly store: StoreApi<RoomMembersState>;
  /** Loads the members and keeps them current. Returns the unsubscribe. */
  open(): () => void;
  retry(): void;
  /** For changes that the server announces with no event, such as a bot's new name. */
  reloadMembers(): void;
  /** Like a kick, it resolves after the members were reloaded. */
  inviteFriendToRoom(user: User): Promise<void>;
  submitRoomRename(name: string): Promise<void>;
  uploadRoomAvatar(picture: File): Promise<void>;
  kickRoomMember(memberId: string): Promise<KickOutcome>;
  leaveGroupRoom(): Promise<void>;
  deleteRoomPermanently(): Promise<void>;
}

/** Saved messages can be neither left nor deleted: one wrong tap would lose all notes. */
export function roomRights(room: Room, user: Pick<User, 'id' | 'isDev'>): RoomRights {
  const isGroup = isGroupRoom(room);
  const canManageGroup = isGroup && (user.isDev || room.createdBy === user.id);
  return { isGroup, canManageGroup, canDeleteRoom: room.type === 'dm' || canManageGroup };
}

/** A group is deleted when its last person leaves: a bot doesn't inherit it. */
export function isLastPerson(room: Room, { phase, members }: RoomMembersState): boolean {
  return (phase === 'ready' ? members.filter(({ isBot }) => !isBot).length : room.memberCount) <= 1;
}

export const LAST_PERSON_TEXT = 'Вы единственный участник — при выходе группа и вся переписка будут удалены.';

/** Until the key has changed, the removed member still has the current one: that is a warning, not a success. */
export function describeKick({ keyRotated }: KickOutcome, successText: string): Notice {
  return keyRotated ? { text: successText, tone: 'success' } : { text: ROTATION_OWED_TEXT, tone: 'error' };
}

export function createRoomActions({ session }: ChatContext, roomId: string): RoomActions {
  const store = createStore<RoomMembersState>(() => ({ phase: 'loading', members: [] }));
  const requests = createLatest();
  /** The server would refuse the member list to somebody who has just left. */
  let isLeaving = false;

  const loadRoomMembers = async () => {
    const room = findRoom(session.store.getState(), roomId);
    if (!room || !isGroupRoom(room) || isLeaving) return;
    const { isLatest } = requests.begin();
    try {
      const members = await session.roomMembers(roomId);
      if (isLatest()) store.setState({ phase: 'ready', members });
    } catch {
      if (isLatest() && store.getState().phase !== 'ready') store.setState({ phase: 'failed' });
    }
  };

  const changeMembers = async <Outcome>(change: Promise<Outcome>): Promise<Outcome> => {
    try {
      const outcome = await change;
      await loadRoomMembers();
      return outcome;
    } catch (error) {
      // A refusal may mean that the list is out of date.
      void loadRoomMembers();
      throw error;
    }
  };

  const exitRoom = async (exit: () => Promise<void>) => {
    isLeaving = true;
    try {
      await exit();
    } catch (error) {
      isLeaving = false;
      throw error;
    }
  };

  return {
    store,
    open: () => {
      void loadRoomMembers();
      const stopOnReconnect = onReconnect(session, () => void loadRoomMembers());
      const stopOnChange = session.onMembersChange((changedRoomId) => {
        if (changedRoomId === roomId) void loadRoomMembers();
      });
      // One's own profile can be edited above the list.
      const stopOnOwnChange = session.store.subscribe(({ user }, before) => {
        if (user && user !== before.user) void loadRoomMembers();
      });
      return () => {
        stopOnReconnect();
        stopOnOwnChange();
        stopOnChange();
      };
    },
    retry: () => {
      store.setState({ phase: 'loading' });
      void loadRoomMembers();
    },
    reloadMembers: () => void loadRoomMembers(),

    inviteFriendToRoom: (user) => changeMembers(session.inviteToRoom(roomId, user)),
    submitRoomRename: (name) => session.renameRoom(roomId, name.trim()),
    uploadRoomAvatar: async (picture) => {
      const { fitForUpload } = await import('../../widgets/photo/fitForUpload');
      await holdUnsent(session, session.uploadRoomAvatar(roomId, await fitForUpload(picture)));
    },
    kickRoomMember: (memberId) => changeMembers(session.kickMember(roomId, memberId)),
    leaveGroupRoom: () => exitRoom(() => session.leaveRoom(roomId)),
    deleteRoomPermanently: () => exitRoom(() => session.deleteRoom(roomId)),
  };
}
