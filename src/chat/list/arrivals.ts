import type { Message } from '../../../protocol/records';
import { excerpt } from '../../core/tools/excerpt';
import { buildReplyRef } from '../quote';
import type { MessageListState } from './messageList';

/** What a screen reader says of something that has just come. */
export interface Arrival {
  id: string;
  text: string;
}

type Loaded = Pick<MessageListState, 'phase' | 'messages'>;

/** More than people listen to. */
const MAX_TEXT_LENGTH = 500;
/** More at once, as after a lost connection, are only counted. */
const MAX_READ_OUT = 3;

/** The news in a changed list. Loaded history, edits and own messages are none. */
export function findArrivals({ messages }: Loaded, before: Loaded, userId: string): Arrival[] {
  if (before.phase !== 'ready' || messages === before.messages) return [];
  const known = new Set(before.messages.map(({ id }) => id));
  const arrived = messages
    .slice(messages.findLastIndex(({ id }) => known.has(id)) + 1)
    .filter(({ senderId }) => senderId !== userId);
  const newest = arrived.at(-1);
  if (!newest || arrived.length <= MAX_READ_OUT) return arrived.map(announce);
  return [{ id: newest.id, text: `Новых сообщений: ${arrived.length}` }];
}

function announce(message: Message): Arrival {
  const { senderName, text } = buildReplyRef(message, 'text first');
  return { id: message.id, text: excerpt(`${senderName}: ${text}`, MAX_TEXT_LENGTH) };
}
