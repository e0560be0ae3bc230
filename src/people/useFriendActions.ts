import type { Friendship, Room, User } from '../../protocol/records';
import type { FailureTexts } from '../core/failure';
import { type NoticeTone, showNotice } from '../widgets/notices/notices';
import { useAction } from '../widgets/notices/useAction';
import { useSession } from '../widgets/session/SessionProvider';
import { findFriendship } from './friendStatus';

/** How a layout reports the friend operations. A missing text shows nothing. */
export interface FriendWording {
  requestFailed: FailureTexts;
  accepted?: string;
  rejected?: string;
  responseFailed: FailureTexts;
  removed(user: User): string;
  removalFailed: FailureTexts;
  invited(user: User, room: Room): string;
  invitationFailed: FailureTexts;
  /** Shows the result of a request and a successful invitation somewhere else than in a notice. */
  showStatus?(text: string, tone: NoticeTone): void;
}

/** Each operation reports its result itself, and resolves to whether it succeeded. */
export interface FriendActions {
  busy: boolean;
  sendFriendRequest(target: { targetUsername: string } | { targetUserId: string }): Promise<boolean>;
  /** "reject" declines an incoming request or cancels an outgoing one. */
  respondFriendRequest(friendshipId: string, action: 'accept' | 'reject'): Promise<boolean>;
  /** Accepts this user's request if there is one, and sends a request otherwise. */
  addFriend(userId: string): Promise<boolean>;
  removeFriend(friendship: Friendship): Promise<boolean>;
  inviteFriend(user: User, room: Room): Promise<boolean>;
}

export function useFriendActions(wording: FriendWording): FriendActions {
  const session = useSession();
  const { showStatus = showNotice } = wording;
  const request = useAction((text) => showStatus(text, 'error'));
  const { busy, attempt } = useAction();

  const sendFriendRequest: FriendActions['sendFriendRequest'] = (target) =>
    request.attempt(async () => showStatus(await session.friendRequest(target), 'success'), wording.requestFailed);

  const respondFriendRequest: FriendActions['respondFriendRequest'] = (friendshipId, action) =>
    attempt(async () => {
      await session.friendRespond(friendshipId, action);
      if (action === 'accept') showNotice(wording.accepted ?? '', 'success');
      else showNotice(wording.rejected ?? '');
    }, wording.responseFailed);

  return {
    busy: busy || request.busy,
    sendFriendRequest,
    respondFriendRequest,
    addFriend: (userId) => {
      const incoming = findFriendship(session.store.getState().incoming, userId);
      if (incoming) return respondFriendRequest(incoming.friendshipId, 'accept');
      return sendFriendRequest({ targetUserId: userId });
    },
    removeFriend: ({ friendshipId, user }) =>
      attempt(async () => {
        await session.friendRespond(friendshipId, 'reject');
        showNotice(wording.removed(user));
      }, wording.removalFailed),
    inviteFriend: (user, room) =>
      attempt(async () => {
        await session.inviteToRoom(room.id, user);
        showStatus(wording.invited(user, room), 'success');
      }, wording.invitationFailed),
  };
}
