import type { VoiceBotEventsFromClient, VoiceBotEventsToClient } from './bots/voiceBot';
import type { CallEventsFromClient, CallEventsToClient, CallState } from './calls';
import type { PartyEventsFromClient, PartyEventsToClient } from './media/partyEvents';
import type { OutgoingMessage, PollData, Reaction, User, WireMessage, WireRoom } from './records';

/** Answer to an event that asks for one. Silence counts as success, so refusals must be sent. */
export type Acknowledge<Fields = object> = (answer: { ok: boolean; error?: string } & Partial<Fields>) => void;

/**
 * How a pressed switch is meant to stand, so that it does so however often the press arrives. Other servers may not know
 * this field, and change over with each one.
 */
export interface Pressed {
  isOn: boolean;
}

export interface EventsFromClient extends CallEventsFromClient, PartyEventsFromClient, VoiceBotEventsFromClient {
  'auth:init': (payload: { userId: string }) => void;
  'room:join_socket': (payload: { roomId: string }) => void;
  /** `isKeyOutdated`: refused only because of `needsNewestKey`. */
  'message:send': (message: OutgoingMessage, acknowledge?: Acknowledge<{ isKeyOutdated: boolean }>) => void;
  'message:reaction': (
    payload: { messageId: string; emoji: string } & Pressed,
    acknowledge?: Acknowledge<{ reactions: Reaction[] }>,
  ) => void;
  'messages:read': (payload: { roomId: string; userId: string }) => void;
  'message:listened': (payload: { messageId: string; roomId: string; userId: string }) => void;
  'typing:start': (payload: { roomId: string; user: Pick<User, 'id' | 'username' | 'displayName'> }) => void;
  'typing:stop': (payload: { roomId: string; userId: string }) => void;
}

export interface MessageDeleted {
  messageId: string;
  roomId: string;
  /** Present only when the newest message went. */
  newLastMessage?: WireMessage | null;
}

export interface TypingUpdate {
  roomId: string;
  user?: Pick<User, 'id' | 'username' | 'displayName'>;
  userId: string;
  isTyping: boolean;
}

export interface PollUpdated {
  pollId: string;
  messageId: string;
  roomId: string;
  pollData: PollData | string;
}

export interface RoomUpdated {
  id: string;
  name?: string;
  displayName?: string;
  displayAvatar?: string;
  createdBy?: string | null;
  memberCount?: number | null;
  pinnedMessageId?: string | null;
  pinnedBy?: string | null;
  pinnedAt?: number;
}

export interface RoomPinned {
  roomId: string;
  pinnedMessageId: string | null;
  pinnedBy: string | null;
  pinnedAt: number;
}

export interface EventsToClient extends CallEventsToClient, PartyEventsToClient, VoiceBotEventsToClient {
  'auth:deleted': () => void;
  'auth:password-changed': () => void;
  'auth:password-reset': () => void;
  'friends:updated': () => void;
  'message:new': (message: WireMessage) => void;
  'message:updated': (message: WireMessage) => void;
  'message:deleted': (payload: MessageDeleted) => void;
  'message:reactions-updated': (payload: { messageId: string; roomId: string; reactions: Reaction[] }) => void;
  'message:listened': (payload: { messageId: string; roomId: string; listenedAt: number }) => void;
  'messages:read': (payload: { roomId: string; readerId: string; readAt: number }) => void;
  'poll:updated': (payload: PollUpdated) => void;
  'typing:update': (payload: TypingUpdate) => void;
  'room:added': (room: WireRoom) => void;
  'room:updated': (payload: RoomUpdated) => void;
  'room:pinned': (payload: RoomPinned) => void;
  'room:deleted': (payload: { roomId: string }) => void;
  'room:kicked': (payload: { roomId: string }) => void;
  'room:member-left': (payload: { roomId: string; userId?: string; newOwnerId?: string; memberCount?: number }) => void;
  'room:members-changed': (payload: {
    roomId?: string;
    memberCount?: number;
    createdBy?: string;
    newOwnerId?: string;
  }) => void;
  'room:key-rotated': (payload: { roomId?: string }) => void;
  'room:key-request': () => void;
  /**
   * After a connect, at once if something that this device sends by another connection was still arriving a moment ago, and
   * a second time when more of it has come.
   */
  'upload:arriving': () => void;
  'user:presence': (payload: { userId: string; online: boolean; lastSeen?: number }) => void;
  'user:updated': (user: Partial<User>) => void;
  /** After every change of a call, to everybody in its room. */
  'voice:room-state': (payload: CallState) => void;
}
