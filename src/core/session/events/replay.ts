import type { Message, Room } from '../../../../protocol/records';
import type { JournalEntry } from '../journal';
import type { LayoutPolicy } from '../layoutPolicy';
import { mayFollow } from '../messageOrder';
import type { SessionEvent } from '../sessionEvent';
import { findRoom, type SessionState } from '../sessionState';
import { applyEvent } from './applyEvent';
import { changeMessages, type LoadedMessages } from './openMessages';

/** A loaded room list with everything that happened since it was asked for. */
export function replayOnRooms(
  state: SessionState,
  loaded: Room[],
  since: readonly JournalEntry[],
  policy: LayoutPolicy,
): Room[] {
  let fresh: SessionState = { ...state, rooms: loaded };
  for (const { event, moment } of since) {
    const missing = missingIn(fresh, event);
    if (missing) fresh = { ...fresh, rooms: applyEvent(fresh, missing, policy, moment).state.rooms };
  }
  return fresh.rooms;
}

/** A loaded page with everything that happened to its messages since it was asked for. */
export function replayOnMessages<Loaded extends LoadedMessages>(
  loaded: Loaded,
  since: readonly Pick<JournalEntry, 'event'>[],
  userId: string,
): Loaded {
  return since.reduce((fresh, { event }) => changeMessages(fresh, event, userId), loaded);
}

/** A single loaded message, or undefined when it has been deleted since. */
export function replayOnMessage(message: Message, since: readonly JournalEntry[], userId: string): Message | undefined {
  const loaded = { roomId: message.roomId, messages: [message], hasMore: true };
  return replayOnMessages(loaded, since, userId).messages.find(({ id }) => id === message.id);
}

/** The list may already know of an event: then nothing may be counted a second time. */
function missingIn(state: SessionState, event: SessionEvent): SessionEvent | null {
  switch (event.kind) {
    // An older list that was on its way when this one was asked for.
    case 'rooms:loaded':
      return null;
    case 'message:new': {
      const last = findRoom(state, event.message.roomId)?.lastMessage;
      return { ...event, counted: last != null && !mayFollow(event.message, last) };
    }
    // A list that doesn't end with the deleted message may end with one that came after the event.
    case 'message:deleted': {
      const last = findRoom(state, event.roomId)?.lastMessage;
      return last?.id === event.messageId ? event : { ...event, newLastMessage: undefined };
    }
    case 'messages:read': {
      const last = findRoom(state, event.roomId)?.lastMessage;
      const isOutdated = event.readerId === state.user?.id && last != null && last.createdAt > event.readAt;
      return isOutdated ? null : event;
    }
    default:
      return event;
  }
}
