import type { EventsToClient } from '../../../protocol/events';
import type { Message, PollData, Room } from '../../../protocol/records';

type Payload<Name extends keyof EventsToClient> = Parameters<EventsToClient[Name]>[0];
/** One type for each name, so that the name tells which payload it is. */
type AsSent<Name extends keyof EventsToClient> = Name extends Name ? { kind: Name } & Payload<Name> : never;

/** An event from the server, normalised, and decrypted as far as this person has the keys. */
type ServerEvent =
  | { kind: 'auth:deleted' | 'auth:password-changed' | 'auth:password-reset' | 'friends:updated' | 'room:key-request' }
  /** `counted`: the room's record came later than the message, so its number of unread messages holds it. */
  | { kind: 'message:new'; message: Message; counted: boolean }
  | { kind: 'message:updated'; message: Message }
  | { kind: 'message:deleted'; messageId: string; roomId: string; newLastMessage?: Message | null }
  | { kind: 'poll:updated'; messageId: string; roomId: string; pollId: string; pollData: PollData }
  | { kind: 'room:added'; room: Room }
  | AsSent<
      | 'message:reactions-updated'
      | 'message:listened'
      | 'messages:read'
      | 'typing:update'
      | 'room:updated'
      | 'room:pinned'
      | 'room:deleted'
      | 'room:kicked'
      | 'room:key-rotated'
      | 'room:member-left'
      | 'room:members-changed'
      | 'user:presence'
      | 'user:updated'
      | 'voice:room-state'
    >;

/** What this client did or noticed by itself. */
type LocalEvent =
  | { kind: 'typing:expired'; roomId: string; userId: string }
  | { kind: 'room:patched'; roomId: string; patch: Partial<Room> }
  | { kind: 'rooms:loaded'; rooms: Room[] }
  /** The last messages of loaded rooms have become readable. */
  | { kind: 'rooms:previews'; messages: Message[] };

export type SessionEvent = ServerEvent | LocalEvent;
export type EventOf<Kind extends SessionEvent['kind']> = Extract<SessionEvent, { kind: Kind }>;

/** What matters of the world outside at the moment of an event. */
export interface Moment {
  isForeground: boolean;
  isFocused: boolean;
  /** The Android app rests in the background, where its own push service announces everything. */
  isShellAsleep: boolean;
  /** Whether this device takes part in the room's call. */
  isInCall(roomId: string): boolean;
  isDeclined(room: Room): boolean;
}
