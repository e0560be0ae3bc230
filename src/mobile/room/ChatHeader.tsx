import { ArrowLeft, Search } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { Room } from '../../../protocol/records';
import type { Conversation } from '../../chat/conversation';
import { excerpt } from '../../core/excerpt';
import { haptic } from '../../core/native/haptic';
import { RoomAvatar } from '../../rooms/RoomAvatar';
import { useTypingText } from '../../rooms/typing';
import { formatLastSeen } from '../../widgets/format/times';
import { IconButton } from '../../widgets/kit/IconButton';
import { Tag } from '../../widgets/kit/Tag';
import { TypingDots } from '../../widgets/kit/TypingDots';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { RoomCallButton } from '../calls/RoomCallButton';
import { useFrame } from '../frame';
import css from './ChatHeader.module.css';

interface ChatHeaderProps {
  room: Room;
  conversation: Conversation;
  onBack: () => void;
  onOpenDetails: () => void;
}

export function ChatHeader({ room, conversation, onBack, onOpenDetails }: ChatHeaderProps) {
  const { openCall, openUser } = useFrame();
  const isDev = useSessionState(({ user }) => user?.isDev);
  const isSearching = useStore(conversation.search.store, ({ isOpen }) => isOpen);
  const { dmPeer, displayName } = room;

  const toggleSearch = () => {
    haptic();
    if (isSearching) conversation.search.close();
    else conversation.search.open();
  };

  const openPeer = () => {
    haptic();
    if (dmPeer) openUser(dmPeer);
  };

  return (
    <header className={css.header}>
      <IconButton icon={ArrowLeft} label="Назад" onClick={onBack} />
      {dmPeer && (
        <button type="button" className={css.face} aria-label={`Профиль ${displayName}`} onClick={openPeer}>
          <RoomAvatar room={room} size={40} />
        </button>
      )}
      <button type="button" className={css.title} onClick={onOpenDetails}>
        {!dmPeer && <RoomAvatar room={room} size={40} />}
        <span className={css.words}>
          <span className={css.name}>
            <b dir="auto">{excerpt(displayName)}</b>
            {isDev && <Tag>E2EE</Tag>}
          </span>
          <Status room={room} isDev={isDev} />
        </span>
      </button>
      {room.type !== 'saved' && <RoomCallButton room={room} onOpen={() => openCall(room.id)} />}
      <IconButton
        icon={Search}
        label={isSearching ? 'Закрыть поиск' : 'Поиск по сообщениям'}
        title="Поиск по сообщениям"
        pressed={isSearching}
        onClick={toggleSearch}
      />
    </header>
  );
}

function Status({ room, isDev }: { room: Room; isDev: boolean | undefined }) {
  const typing = useTypingText(room.id);
  if (typing) {
    return (
      <span className={css.live}>
        {typing}
        <TypingDots />
      </span>
    );
  }
  if (room.type === 'dm') return <LastSeen room={room} />;
  return <span className={css.status}>{describeGroup(room, isDev)}</span>;
}

const MINUTE_MS = 60_000;

/** "5 минут назад" is true for a minute only. */
function LastSeen({ room: { lastSeen, online = false } }: { room: Room }): ReactNode {
  const [, tick] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => tick((count) => count + 1), MINUTE_MS);
    return () => clearInterval(timer);
  }, []);
  return <span className={online ? css.live : css.status}>{formatLastSeen(lastSeen, online)}</span>;
}

function describeGroup({ type, memberCount }: Room, isDev: boolean | undefined): string {
  if (type === 'saved') return 'Личные заметки и файлы';
  if (isDev) return memberCount ? `${memberCount} участников • E2EE` : 'E2EE';
  return memberCount ? `Участников: ${memberCount}` : 'Текстовый канал';
}
