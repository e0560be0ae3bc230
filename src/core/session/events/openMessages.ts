import type { Message } from '../../../../protocol/records';
import { insertMessage } from '../messages/messageOrder';
import type { OpenRoom } from '../sessionState';
import type { EventOf, SessionEvent } from './sessionEvent';

/**
 * What an event does to the messages of the open room. Doing it twice changes nothing, so that events
 * which came while a page was loading can be repeated on that page.
 */
export function changeOpenRoom(open: OpenRoom | null, event: SessionEvent, userId: string): OpenRoom | null {
  const messages = open && changeMessages(open, event, userId);
  return open && messages && messages !== open.messages ? { ...open, messages } : open;
}

function changeMessages(open: OpenRoom, event: SessionEvent, userId: string): Message[] {
  const { messages, roomId } = open;
  switch (event.kind) {
    case 'message:new':
      return event.message.roomId === roomId ? insertMessage(messages, event.message) : messages;

    case 'message:updated': {
      const { message } = event;
      return patchMessages(messages, message.id, (old) => ({
        ...message,
        reactions: message.reactions.length > 0 ? message.reactions : old.reactions,
      }));
    }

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
