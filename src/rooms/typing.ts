import type { ChatPolicy } from '../chat/policy';
import { useChat } from '../chat/ui/useChat';
import { useSessionState } from '../widgets/session/SessionProvider';
import { useRoom } from './useRoom';

/** "Анна печатает", before the moving dots; "" while nobody does. */
export function describeTyping(names: readonly string[], isDirect: boolean, style: ChatPolicy['typingNames']): string {
  if (names.length === 0) return '';
  if (isDirect) return 'печатает';
  if (names.length === 1) return `${names[0]} печатает`;
  return style === 'count' ? `${names.length} чел. печатают` : `${names.join(', ')} печатают`;
}

export function useTypingText(roomId: string): string {
  const { typingNames } = useChat().getPolicy();
  const typists = useSessionState(({ typing }) => typing[roomId]);
  const isDirect = useRoom(roomId)?.type === 'dm';
  return describeTyping(typists?.map(({ name }) => name) ?? [], isDirect, typingNames);
}
