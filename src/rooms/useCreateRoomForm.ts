import { useState } from 'react';
import type { Room, User } from '../../protocol/records';
import type { FailureTexts } from '../core/failure';
import { useAction } from '../widgets/notices/useAction';
import { useSession } from '../widgets/session/SessionProvider';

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
  /** Closes the form and opens the room. */
  onCreated(room: Room): void;
  /** All invitations are answered. Also runs when nobody was chosen. */
  onInvited(result: InvitationResult): void;
}

/** The fields of a new group or voice channel. Call it above the dialog, so that a typed name survives closing. */
export function useCreateRoomForm(options: CreateRoomOptions) {
  const session = useSession();
  const { busy, attempt } = useAction();
  const [name, setName] = useState('');
  const [type, setType] = useState<GroupType>('text');
  const [friendIds, setFriendIds] = useState<string[]>([]);
  const hasName = name.trim() !== '';

  const toggleFriend = (userId: string) =>
    setFriendIds((ids) => (ids.includes(userId) ? ids.filter((id) => id !== userId) : [...ids, userId]));
  const clearFriends = () => setFriendIds([]);

  const finish = (room: Room) => {
    setName('');
    clearFriends();
    options.onCreated(room);
  };

  const createAndInvite = async (onListed?: (room: Room) => void) => {
    const roomName = options.trimsName ? name.trim() : name;
    const { user: creator, friends } = session.store.getState();
    const chosen = friends.filter(({ user }) => friendIds.includes(user.id));
    const { room, notInvited } = await session.createRoom(roomName, type, friendIds, onListed);
    // The result names the room and friends, which nobody may read after a sign-out.
    if (session.store.getState().user?.id === creator?.id) {
      options.onInvited({ room, invitedCount: chosen.length - notInvited.length, notInvited });
    }
    return room;
  };

  /** Ends when the room opens, so that slow invitations don't hold up the next room. */
  const create = async () => {
    const created = options.opensBeforeInvitations
      ? new Promise<Room>((resolve, reject) => void createAndInvite(resolve).catch(reject))
      : createAndInvite();
    finish(await created);
  };

  /** A failure shows a notice and leaves the fields as they are. */
  const createGroupRoom = async () => {
    if (hasName) await attempt(create, options.failure);
  };

  return { name, setName, hasName, type, setType, friendIds, toggleFriend, clearFriends, busy, createGroupRoom };
}
