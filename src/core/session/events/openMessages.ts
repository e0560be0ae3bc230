import type { Message } from '../../../../protocol/records';
import { insertMessage } from '../messageOrder';
import type { EventOf, SessionEvent } from '../sessionEvent';
import type { OpenRoom } from '../sessionState';

/** Messages of one room that lie side by side, oldest first: those of the open room, or of a list beside it. */
export type LoadedMessages = Pick<OpenRoom, 'roomId' | 'messages' | 'hasMore'>;

/**
 * What an event does to loaded messages. Doing it twice changes nothing, so that events
 * which came while a page was loading can be repeated on that page.
 */
export function changeMessages<Loaded extends LoadedMessages>(
  loaded: Loaded,
  event: SessionEvent,
  userId: string,
): Loaded {
  const messages = changeList(loaded, event, userId);
  return messages === loaded.messages ? loaded : { ...loaded, messages };
}

function changeList({ messages, roomId, hasMore }: LoadedMessages, event: SessionEvent, userId: string): Message[] {
  switch (event.kind) {
    case 'message:new': {
      const [oldest] = messages;
      // What belongs to an older page comes with that page. Here it would hide the gap behind it.
      const isOlder = hasMore && oldest !== undefined && event.message.createdAt < oldest.createdAt;
      return event.message.roomId === roomId && !isOlder ? insertMessage(messages, event.message) : messages;
    }

    case 'message:updated':
      return patchMessages(messages, event.message.id, (old) => replaceRecord(old, event.message));

    case 'message:deleted':
      return messages.some(({ id }) => id === event.messageId)
        ? messages.filter(({ id }) => id !== event.messageId)
        : messages;

    case 'message:reactions-updated':
      return patchMessages(messages, event.messageId, (old) => ({ ...old, reactions: event.reactions }));

    case 'message:listened':
      return patchMessages(messages, event.messageId, (old) => ({
        ...old,
        isListened: true,
        listenedAt: event.listenedAt,
      }));

    case 'messages:read':
      if (event.roomId !== roomId || !event.readerId || event.readerId === userId) return messages;
      return patchWhere(
        messages,
        (old) => old.senderId === userId && !old.isRead && old.createdAt <= event.readAt,
        (old) => ({ ...old, isRead: true, readAt: event.readAt }),
      );

    case 'poll:updated':
      return patchWhere(
        messages,
        (old) => isPollOf(old, event),
        (old) => ({ ...old, pollData: event.pollData }),
      );

    case 'user:updated':
      return patchWhere(
        messages,
        (old) => old.senderId === event.id,
        (old) => renameSender(old, event),
      );

    default:
      return messages;
  }
}

/** The record of an edited message need not repeat its reactions. */
export function replaceRecord(old: Message, message: Message): Message {
  return message.reactions.length > 0 ? message : { ...message, reactions: old.reactions };
}

export function renameSender(message: Message, sender: EventOf<'user:updated'>): Message {
  return {
    ...message,
    senderDisplayName: sender.displayName ?? message.senderDisplayName,
    senderUsername: sender.username ?? message.senderUsername,
    senderAvatar: sender.avatarUrl ?? message.senderAvatar,
    senderAvatarOriginal: sender.avatarOriginalUrl ?? message.senderAvatarOriginal,
    senderFrameId: sender.profileStyle ? (sender.profileStyle.frameId ?? '') : message.senderFrameId,
  };
}

/** The message decides; the poll's own id only where no message is named. */
export function isPollOf(message: Message, event: EventOf<'poll:updated'>): boolean {
  return event.messageId ? message.id === event.messageId : message.pollData?.id === event.pollId;
}

function patchMessages(messages: Message[], id: string, patch: (old: Message) => Message): Message[] {
  return patchWhere(messages, (message) => message.id === id, patch);
}

/** The same list when nothing matches, so that screens have nothing to draw. */
function patchWhere(
  messages: Message[],
  matches: (message: Message) => boolean,
  patch: (old: Message) => Message,
): Message[] {
  return messages.some(matches) ? messages.map((old) => (matches(old) ? patch(old) : old)) : messages;
}
