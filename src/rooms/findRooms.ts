import type { Room } from '../../protocol/records';

export type RoomFilter = 'all' | 'dm' | 'text' | 'voice';

export function filterRooms(rooms: readonly Room[], filter: RoomFilter): Room[] {
  return rooms.filter(({ type }) => filter === 'all' || type === filter);
}

/** Groups and voice channels: the rooms that have members, invitations and a way to leave. */
export function isGroupRoom({ type }: Pick<Room, 'type'>): boolean {
  return type === 'text' || type === 'voice';
}

/** Matches the room's name, the peer's username, or the last message. */
export function findListedRooms(rooms: readonly Room[], query: string): Room[] {
  const text = query.trim().toLowerCase();
  const username = text.replace(/^@/, '');
  return rooms.filter(
    ({ displayName, name, dmPeer, lastMessage }) =>
      (displayName || name).toLowerCase().includes(text) ||
      (username !== '' && dmPeer?.username.toLowerCase().includes(username)) ||
      lastMessage?.text.toLowerCase().includes(text),
  );
}
