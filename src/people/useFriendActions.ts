import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import type { Friendship, Room, User } from '../../protocol/records';
import { createAbortError, describeError, type FailureTexts, isAbortError } from '../core/failure';
import { perSession } from '../core/session/perSession';
import type { Session } from '../core/session/session';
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

type RequestTarget = Parameters<Session['friendRequest']>[0];

/** Each operation reports its result itself, and resolves to whether it succeeded. */
export interface FriendActions {
  /** Whether anything but a request runs. */
  busy: boolean;
  /** Requests to several people run side by side. A second one to the same person does nothing. */
  sendFriendRequest(target: RequestTarget): Promise<boolean>;
  isRequesting(target: RequestTarget): boolean;
  /** "reject" declines an incoming request or cancels an outgoing one. */
  respondFriendRequest(friendshipId: string, action: 'accept' | 'reject'): Promise<boolean>;
  /** Accepts this user's request if there is one, and sends a request otherwise. */
  addFriend(userId: string): Promise<boolean>;
  removeFriend(friendship: Friendship): Promise<boolean>;
  inviteFriend(user: User, room: Room): Promise<boolean>;
}

/** Whom requests are on their way to, from whichever screen: the same person can be asked from several. */
const requestsOf = perSession(() => createStore<readonly string[]>(() => []));

const keyOf = (target: RequestTarget) => Object.values(target).join().toLowerCase();

export function useFriendActions(wording: FriendWording): FriendActions {
  const session = useSession();
  const { showStatus = showNotice } = wording;
  const requests = requestsOf(session);
  const requested = useStore(requests);
  const { busy, attempt } = useAction();

  const sendFriendRequest: FriendActions['sendFriendRequest'] = async (target) => {
    const key = keyOf(target);
    if (requests.getState().includes(key)) return false;
    requests.setState((keys) => [...keys, key], true);
    try {
      showStatus(await withinSignIn(session, session.friendRequest(target)), 'success');
      return true;
    } catch (error) {
      if (!isAbortError(error)) showStatus(describeError(error, wording.requestFailed), 'error');
      return false;
    } finally {
      requests.setState((keys) => keys.filter((other) => other !== key), true);
    }
  };

  const respondFriendRequest: FriendActions['respondFriendRequest'] = (friendshipId, action) =>
    attempt(async () => {
      await withinSignIn(session, session.friendRespond(friendshipId, action));
      if (action === 'accept') showNotice(wording.accepted ?? '', 'success');
      else showNotice(wording.rejected ?? '');
    }, wording.responseFailed);

  return {
    busy,
    sendFriendRequest,
    isRequesting: (target) => requested.includes(keyOf(target)),
    respondFriendRequest,
    addFriend: (userId) => {
      const incoming = findFriendship(session.store.getState().incoming, userId);
      if (incoming) return respondFriendRequest(incoming.friendshipId, 'accept');
      return sendFriendRequest({ targetUserId: userId });
    },
    removeFriend: ({ friendshipId, user }) =>
      attempt(async () => {
        await withinSignIn(session, session.friendRespond(friendshipId, 'reject'));
        showNotice(wording.removed(user));
      }, wording.removalFailed),
    inviteFriend: (user, room) =>
      attempt(async () => {
        await withinSignIn(session, session.inviteToRoom(room.id, user));
        showStatus(wording.invited(user, room), 'success');
      }, wording.invitationFailed),
  };
}

/** Cancels what follows once the person has signed out: whoever signs in next must not read about their friends. */
async function withinSignIn<Answer>({ store }: Session, request: Promise<Answer>): Promise<Answer> {
  const ownId = store.getState().user?.id;
  const answer = await request;
  if (store.getState().user?.id !== ownId) throw createAbortError();
  return answer;
}
