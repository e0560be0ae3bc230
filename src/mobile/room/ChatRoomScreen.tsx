/*
 * Puts together the open room: background, header with banners, message list, composer and the
 * overlays that lie over them. One conversation object, looked up by room id, is what nearly all
 * the children share. A row asks for its menu through the context, which stores the message id in
 * this screen's state; the menu beside the list reads that id and clears it when it closes. The
 * hooks stand above the early return, since React needs them to run in the same order on every
 * render, with or without a room.
 */
import { useCallback, useMemo, useState } from 'react';
import { ArrivalStatus } from '../../chat/ui/ArrivalStatus';
import { usePreloadDialogs } from '../../chat/ui/composer/dialogs';
import { usePreloadStickerPacks } from '../../chat/ui/composer/EmojiAndStickers';
import { PhotoViewer } from '../../chat/ui/PhotoViewer';
import { SaveStickerDialog } from '../../chat/ui/SaveStickerDialog';
import { useConversation } from '../../chat/ui/useChat';
import { filmStartsBelow } from '../../media/party/stage/partyScreen';
import { useRoom } from '../../rooms/useRoom';
import { ChatBackgroundLayer } from '../../settings/chatBackground/ChatBackgroundLayer';
import { useChatBackground } from '../../settings/chatBackground/useChatBackground';
import { Banners } from './Banners';
import { ChatHeader } from './ChatHeader';
import css from './ChatRoomScreen.module.css';
import { Composer } from './Composer';
import { MessageList } from './MessageList';
import { MessageMenu } from './MessageMenu';
import { RoomScreenContext } from './roomScreen';
import { useRoomFocus } from './useRoomFocus';

export interface ChatRoomScreenProps {
  roomId: string;
  onBack: () => void;
  onOpenDetails: () => void;
}

/** The open chat. The frame mounts a new one for every room. */
export function ChatRoomScreen({ roomId, onBack, onOpenDetails }: ChatRoomScreenProps) {
  const conversation = useConversation(roomId);
  const room = useRoom(roomId);
  const place = useRoomFocus(roomId);
  const { chatBgUrl, settings } = useChatBackground();
  // An id and not the message, so that the menu looks the message up in the list's store and
  // follows its changes.
  const [menuFor, setMenuFor] = useState<string | null>(null);
  const closeMenu = useCallback(() => setMenuFor(null), []);
  const isDirect = room?.type === 'dm';
  // The context value needs a stable identity: with a new object on each render, opening the menu
  // would render every row that reads the context. `setMenuFor` keeps its identity, so `isDirect`
  // is the only dependency.
  const screen = useMemo(() => ({ isDirect, openMenu: setMenuFor }), [isDirect]);
  usePreloadDialogs();
  usePreloadStickerPacks();
  // The room was deleted or left, or the user was removed: the frame is about to close this screen.
  if (!room) return null;

  return (
    <main
      ref={place}
      tabIndex={-1}
      aria-label={room.displayName}
      className={css.screen}
      data-qel-has-chat-bg={chatBgUrl ? 'true' : undefined}
    >
      <ChatBackgroundLayer chatBgUrl={chatBgUrl} settings={settings} />
      <div ref={filmStartsBelow} className={css.top}>
        <ChatHeader room={room} conversation={conversation} onBack={onBack} onOpenDetails={onOpenDetails} />
        <Banners conversation={conversation} />
      </div>
      <ArrivalStatus list={conversation.list} />
      <RoomScreenContext value={screen}>
        <MessageList conversation={conversation} />
      </RoomScreenContext>
      <Composer conversation={conversation} isDirect={isDirect} />
      <MessageMenu messageId={menuFor} conversation={conversation} onClose={closeMenu} />
      <PhotoViewer photos={conversation.photos} />
      <SaveStickerDialog offer={conversation.stickerOffer} />
    </main>
  );
}
