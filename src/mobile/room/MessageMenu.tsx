/*
 * Joins the action sheet of a message with the forward dialog that can follow it. The sheet
 * depends on the id from the screen, the dialog on a message kept here, so the dialog outlives the
 * sheet.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import type { Message } from '../../../protocol/records';
import type { Conversation } from '../../chat/conversation';
import { ForwardDialog } from '../../chat/ui/composer/dialogs';
import { MessageActionSheet } from './MessageActionSheet';

interface MessageMenuProps {
  messageId: string | null;
  conversation: Conversation;
  onClose: () => void;
}

/** What can be done with the held message. It closes when somebody deletes the message meanwhile. */
export function MessageMenu({ messageId, conversation, onClose }: MessageMenuProps) {
  // No id gives `false` and an unknown id gives `undefined`; either way the sheet isn't drawn.
  const message = useStore(
    conversation.list.store,
    ({ messages }) => messageId !== null && messages.find(({ id }) => id === messageId),
  );
  // The whole message, because the sheet clears `messageId` before it asks to forward.
  const [forwarded, setForwarded] = useState<Message | null>(null);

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
      <ForwardDialog conversation={conversation} message={forwarded} onClose={() => setForwarded(null)} />
    </>
  );
}
