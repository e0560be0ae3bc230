import { callersIn } from '../../../protocol/calls';
import type { Friendship, Message, OwnUser, Room } from '../../../protocol/records';
import type { MessagePlace } from './messageOrder';

/** Whether something that is fetched is on its way, there, or could not be had. */
export type Phase = 'loading' | 'ready' | 'failed';

/** The conversation that is open: its loaded stretch of messages, oldest first. */
export interface OpenRoom {
  roomId: string;
  messages: Message[];
  phase: Phase;
  /** There are older messages than the first one here. */
  hasMore: boolean;
  loadingOlder: boolean;
  /** The connection was gone since this message: newer ones may lack until the newest page is here. */
  missingAfter?: MessagePlace;
  /** Something else stands in its place on the screen: it stays loaded, but nobody reads it. */
  isHidden?: boolean;
}

export interface Typist {
  userId: string;
  name: string;
}

export interface SessionState {
  user: OwnUser | null;
  connected: boolean;
  /** In display order, every last message readable or a placeholder. */
  rooms: Room[];
  roomsPhase: Phase;
  friends: Friendship[];
  incoming: Friendship[];
  outgoing: Friendship[];
  friendsPhase: Phase;
  /** Messages that take longer than usual, or wait for the connection. They go out by themselves. */
  unsentCount: number;
  open: OpenRoom | null;
  /** By room id; rooms in which nobody types are absent. */
  typing: Record<string, Typist[]>;
  /** By room id: presses of the call key that have rung, or were there first. */
  seenPresses: Record<string, readonly string[]>;
  /** Why the session ended, for the sign-in screen. */
  authNotice: string | null;
}

export const signedOut: SessionState = {
  user: null,
  connected: false,
  rooms: [],
  roomsPhase: 'loading',
  friends: [],
  incoming: [],
  outgoing: [],
  friendsPhase: 'loading',
  unsentCount: 0,
  open: null,
  typing: {},
  seenPresses: {},
  authNotice: null,
};

export function findRoom({ rooms }: Pick<SessionState, 'rooms'>, roomId: string | null | undefined): Room | undefined {
  return rooms.find(({ id }) => id === roomId);
}

/** People are in the room's call, and this person has not answered on any device. */
export function isCallWaiting(state: SessionState, roomId: string): boolean {
  const callers = callersIn(findRoom(state, roomId)?.voiceParticipants ?? []);
  return callers.length > 0 && callers.every(({ userId }) => userId !== state.user?.id);
}
