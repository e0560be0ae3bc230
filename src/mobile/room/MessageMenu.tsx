import { useState } from 'react';
import { useStore } from 'zustand';
import type { Message } from '../../../protocol/records';
import type { Conversation } from '../../chat/conversation';
import { forward } from '../../chat/ui/composer/dialogs';
import { useFetched } from '../../chat/ui/composer/fetchedOnUse';
import { haptic } from '../../core/native/haptic';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { MessageActionSheet } from './MessageActionSheet';

interface MessageMenuProps {
  messageId: string | null;
  conversation: Conversation;
  onClose: () => void;
}

/** What can be done with the held message. It closes when somebody deletes the message meanwhile. */
export function MessageMenu({ messageId, conversation, onClose }: MessageMenuProps) {
  const rooms = useSessionState((state) => state.rooms);
  const message = useStore(
    conversation.list.store,
    ({ messages }) => messageId !== null && messages.find(({ id }) => id === messageId),
  );
  const [forwarded, setForwarded] = useState<Message | null>(null);
  const closeForward = () => setForwarded(null);
  const ForwardModal = useFetched(forward, forwarded !== null, closeForward);

  return (
    <>
      {message && (
        <MessageActionSheet
          message={message}
          conversation={conversation}
          onForward={() => setForwarded(message)}
          onClose={onClose}
        />
      )}
      {forwarded && ForwardModal && (
        <ForwardModal
          message={forwarded}
          rooms={rooms}
          currentRoomId={conversation.roomId}
          onClose={closeForward}
          onForwardMany={(targets) => {
            haptic();
            return conversation.forward(forwarded, targets);
          }}
        />
      )}
    </>
  );
}
