import type { Message } from '../../../../protocol/records';
import { haptic } from '../../../core/native/haptic';
import { MessageReactionsBar } from '../../../widgets/messages/reactions/MessageReactionsBar';
import { useSession } from '../../../widgets/session/SessionProvider';
import type { Conversation } from '../../conversation';

interface MessageReactionsProps {
  message: Message;
  isOwn: boolean;
  conversation: Conversation;
  /** The layout opens its own emoji picker, beside `anchor` if it floats. */
  onOpenPicker: (anchor: HTMLElement) => void;
}

/** The reactions under a message; nothing while it has none. A tap adds or removes the user's own. */
export function MessageReactions({ message, isOwn, conversation, onOpenPicker }: MessageReactionsProps) {
  // Read without subscribing: there may be thousands of rows, and none outlives its user.
  const userId = useSession().store.getState().user?.id ?? '';
  if (message.reactions.length === 0) return null;

  const toggle = (emoji: string) => {
    haptic();
    void conversation.actions.toggleReactionOptimistic(message.id, emoji);
  };
  return (
    <MessageReactionsBar
      messageId={message.id}
      reactions={message.reactions}
      currentUserId={userId}
      isOwnMessage={isOwn}
      onToggleReaction={toggle}
      onOpenMorePicker={onOpenPicker}
    />
  );
}
