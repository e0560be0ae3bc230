import { useState } from 'react';
import type { Room, User } from '../../protocol/records';
import type { FailureTexts } from '../core/failure';
import { holdUnsent } from '../core/session/holdUnsent';
import { useAction } from '../widgets/notices/useAction';
import { useSession } from '../widgets/session/SessionProvider';
import type { RoomOpener } from './roomOpener';

export type GroupType = 'text' | 'voice';

export interface InvitationResult {
  room: Room;
  invitedCount: number;
  notInvited: User[];
}

export interface CreateRoomOptions {
  trimsName: boolean;
  /** `onCreated` runs as soon as the room exists, and not only once its invitations are answered. */
  opensBeforeInvitations: boolean;
  failure: FailureTexts;
  markVisit: RoomOpener['markVisit'];
  /** Whoever is still there wants the form closed and the room opened. */
  onCreated(room: Room, isSameVisit: boolean): void;
  /** All invitations are answered. Also runs when nobody was chosen. */
  onInvited(result: InvitationResult): void;
}

/** The fields of a new group or voice channel. Call it above the dialog, so that a typed name survives closing. */
export function useCreateRoomForm(options: CreateRoomOptions) {
  const session = useSession();
  const { isBusyWith, attempt } = useAction();
  const [name, setName] = useState('');
  const [type, setType] = useState<GroupType>('text');
  const [friendIds, setFriendIds] = useState<string[]>([]);
  const hasName = name.trim() !== '';

  const toggleFriend = (userId: string) =>
    setFriendIds((ids) => (ids.includes(userId) ? ids.filter((id) => id !== userId) : [...ids, userId]));
  const clearFriends = () => setFriendIds([]);

  const createAndInvite = async (onListed?: (room: Room) => void) => {
    const roomName = options.trimsName ? name.trim() : name;
    const { user: creator, friends } = session.store.getState();
    const chosen = friends.filter(({ user }) => friendIds.includes(user.id));
    const { room, notInvited } = await holdUnsent(session, session.createRoom(roomName, type, friendIds, onListed));
    // The result names the room and friends, which nobody may read after a sign-out.
    if (session.store.getState().user?.id === creator?.id) {
      options.onInvited({ room, invitedCount: chosen.length - notInvited.length, notInvited });
    }
    return room;
  };

  /** Ends when the room opens, so that slow invitations don't hold up the next room. */
  const create = async () => {
    const isSameVisit = options.markVisit();
    const room = await (options.opensBeforeInvitations
      ? new Promise<Room>((resolve, reject) => void createAndInvite(resolve).catch(reject))
      : createAndInvite());
    // What was entered since then is for the next room.
    setName((latest) => (latest === name ? '' : latest));
    setFriendIds((latest) => (latest === friendIds ? [] : latest));
    options.onCreated(room, isSameVisit());
  };

  /** A failure shows a notice and leaves the fields as they are. The next room need not wait for this one. */
  const createGroupRoom = async () => {
    if (hasName) await attempt(create, options.failure, name);
  };

  return {
    name,
    setName,
    hasName,
    type,
    setType,
    friendIds,
    toggleFriend,
    clearFriends,
    busy: isBusyWith(name),
    createGroupRoom,
  };
}
