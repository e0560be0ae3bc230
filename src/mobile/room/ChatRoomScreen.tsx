import { useCallback, useEffect, useMemo, useState } from 'react';
import { Banners } from '../../chat/ui/bars/Banners';
import { fetchInAdvance } from '../../chat/ui/composer/fetchedOnUse';
import { PhotoViewer } from '../../chat/ui/PhotoViewer';
import { useConversation } from '../../chat/ui/useChat';
import { useRoom } from '../../rooms/useRoom';
import { ChatBackgroundLayer } from '../../settings/chatBackground/ChatBackgroundLayer';
import { useChatBackground } from '../../settings/chatBackground/useChatBackground';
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
  const [menuFor, setMenuFor] = useState<string | null>(null);
  const closeMenu = useCallback(() => setMenuFor(null), []);
  const isDirect = room?.type === 'dm';
  const screen = useMemo(() => ({ isDirect, openMenu: setMenuFor }), [isDirect]);
  useEffect(() => {
    // The chat itself comes first.
    const timer = setTimeout(fetchInAdvance, 2000);
    return () => clearTimeout(timer);
  }, []);
  // Deleted, left, or taken away: the frame closes it in a moment.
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
      <div className={css.top}>
        <ChatHeader room={room} conversation={conversation} onBack={onBack} onOpenDetails={onOpenDetails} />
        <Banners room={room} conversation={conversation} />
      </div>
      <RoomScreenContext value={screen}>
        <MessageList conversation={conversation} />
      </RoomScreenContext>
      <Composer conversation={conversation} isDirect={isDirect} />
      <MessageMenu messageId={menuFor} conversation={conversation} onClose={closeMenu} />
      <PhotoViewer photos={conversation.photos} />
    </main>
  );
}
