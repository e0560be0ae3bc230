import type { Room } from '../../protocol/records';
import type { Typist } from '../core/session/sessionState';
import { useSessionState } from '../widgets/session/SessionProvider';

/** Several typists are counted, or listed by name. */
export type TypingStyle = 'count' | 'list';

/** "Анна печатает", without the animated dots; empty while nobody types. */
export function typingLabel(room: Pick<Room, 'type'>, typists: readonly Typist[], style: TypingStyle): string {
  const names = typists.map(({ name }) => name);
  if (names.length === 0) return '';
  if (room.type === 'dm') return 'печатает';
  if (names.length === 1) return `${names[0]} печатает`;
  return style === 'count' ? `${names.length} чел. печатают` : `${names.join(', ')} печатают`;
}

export function useTypingLabel(room: Pick<Room, 'id' | 'type'>, style: TypingStyle): string {
  return useSessionState(({ typing }) => typingLabel(room, typing[room.id] ?? [], style));
}
