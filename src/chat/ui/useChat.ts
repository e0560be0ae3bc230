import { useLayoutEffect } from 'react';
import { useSession } from '../../widgets/session/SessionProvider';
import { type Chat, chatOf } from '../chat';
import type { Conversation } from '../conversation';
import type { MessagePolicy } from '../messagePolicy';

export function useChat(): Chat {
  return chatOf(useSession());
}

/** Opens the room for as long as the screen shows it. Other parts of the screen get the conversation as a prop. */
export function useConversation(roomId: string): Conversation {
  const chat = useChat();
  useLayoutEffect(() => chat.enter(roomId), [chat, roomId]);
  return chat.conversation(roomId);
}

/** How the current layout draws and words messages. */
export function useMessagePolicy(): MessagePolicy {
  return useChat().getPolicy().messages;
}
