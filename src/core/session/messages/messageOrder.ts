import type { Message } from '../../../../protocol/records';

/** Where a message stands in its room: by time, then by id, as the server orders them too. */
export type MessagePlace = Pick<Message, 'id' | 'createdAt'>;

export function comparePlaces(a: MessagePlace, b: MessagePlace): number {
  if (a.createdAt !== b.createdAt) return a.createdAt - b.createdAt;
  if (a.id === b.id) return 0;
  return a.id < b.id ? -1 : 1;
}

/** Puts a message in its place. One that is already there stays as it is. */
export function insertMessage(messages: Message[], message: Message): Message[] {
  let index = messages.length;
  while (index > 0) {
    const before = messages[index - 1];
    if (!before || comparePlaces(before, message) < 0) break;
    if (before.id === message.id) return messages;
    index -= 1;
  }
  return messages.toSpliced(index, 0, message);
}
