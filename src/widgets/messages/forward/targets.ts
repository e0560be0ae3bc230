import { isUnreadable } from '../../../../protocol/crypto/texts';
import type { Message, Room } from '../../../../protocol/records';
import { nameRoom } from './describe';

/** Whether its content could be decrypted here. What couldn't is neither forwarded nor copied nor edited. */
export function isReadable({ text, fileName, pollData }: Message): boolean {
  const texts = [text, fileName, pollData?.question ?? '', ...(pollData?.options.map((option) => option.text) ?? [])];
  return !texts.some(isUnreadable);
}

/** Where a message may go, in the order of the list. Polls are for groups, and voice rooms take no messages. */
export function findTargets(message: Message, rooms: readonly Room[]): Room[] {
  return rooms.filter(({ type }) => type !== 'voice' && !(type === 'dm' && message.type === 'poll'));
}

export function searchRooms(rooms: readonly Room[], query: string): Room[] {
  const wanted = query.trim().toLowerCase();
  return rooms.filter((room) => nameRoom(room).toLowerCase().includes(wanted));
}

/** How a forward ended. */
export interface ForwardResult {
  /** How many chats have their copy. */
  reached: number;
  /** Chats that got no copy. */
  missed: Room[];
  /** Names them and says why; empty when nothing went wrong, also after cancelling. */
  failure: string;
}
