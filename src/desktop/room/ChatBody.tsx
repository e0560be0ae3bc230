/*
 * Assembles the chat of one room from the arrival status, the message list, the composer and the
 * dialogs above them. They all work on the conversation that the parent supplies. Forwarding runs
 * through the state here: the list sets the message, the forward dialog receives it, and closing
 * the dialog clears it.
 */
import { useState } from 'react';
import type { Message, Room } from '../../../protocol/records';
import type { Conversation } from '../../chat/conversation';
import { ArrivalStatus } from '../../chat/ui/ArrivalStatus';
import { ForwardDialog, usePreloadDialogs } from '../../chat/ui/composer/dialogs';
import { PhotoViewer } from '../../chat/ui/PhotoViewer';
import { SaveStickerDialog } from '../../chat/ui/SaveStickerDialog';
import css from './ChatBody.module.css';
import { Composer } from './composer/Composer';
import { MessageList } from './MessageList';

/** The messages of a room and its composer. The pane mounts a new one for every room. */
export function ChatBody({ room, conversation }: { room: Room; conversation: Conversation }) {
  // Null means that nothing is being forwarded; the dialog stays rendered and gets the null.
  const [forwarded, setForwarded] = useState<Message | null>(null);
  usePreloadDialogs();

  return (
    <div className={css.body}>
      <ArrivalStatus list={conversation.list} />
      <MessageList room={room} conversation={conversation} onForward={setForwarded} />
      <Composer conversation={conversation} hasPolls={room.type !== 'dm' && room.type !== 'saved'} />
      <PhotoViewer photos={conversation.photos} />
      <SaveStickerDialog offer={conversation.stickerOffer} />
      <ForwardDialog conversation={conversation} message={forwarded} onClose={() => setForwarded(null)} />
    </div>
  );
}
