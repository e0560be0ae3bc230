import type { Message } from '../../../protocol/records';

/** Where a message stands in its room. */
export type MessagePlace = Pick<Message, 'id' | 'createdAt'>;

/** Whether one message may have come after another. Only the server knows the order of those that have the same time. */
export function mayFollow(message: MessagePlace, other: MessagePlace): boolean {
  return message.id !== other.id && message.createdAt >= other.createdAt;
}

/** Puts a message in its place: behind those of the same time, since they came before. One that is there already stays as it is. */
export function insertMessage(messages: Message[], message: Message): Message[] {
  if (messages.some(({ id }) => id === message.id)) return messages;
  const before = messages.findLastIndex(({ createdAt }) => createdAt <= message.createdAt);
  return messages.toSpliced(before + 1, 0, message);
}
