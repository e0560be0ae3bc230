/*
 * Draws the header of an open chat: the way back, the avatar and title, a call button and the
 * search toggle. Going back and opening the details are left to the parent, while calls and
 * profiles go through the frame. Whether search is open lives in the conversation's store, which
 * the search button reads and changes. Whether the chat promises encryption affects both the tag
 * and the description.
 */
import { ArrowLeft, Search } from 'lucide-react';
import { useStore } from 'zustand';
import type { Room } from '../../../protocol/records';
import { useEncryptionPromise } from '../../bots/rooms/useEncryptionPromise';
import type { Conversation } from '../../chat/conversation';
import { RoomStatus } from '../../chat/ui/bars/RoomStatus';
import { haptic } from '../../core/native/haptic';
import { excerpt } from '../../core/tools/excerpt';
import { RoomAvatar } from '../../widgets/avatar/RoomAvatar';
import { type NounForms, pluralForm } from '../../widgets/format/plural';
import { IconButton } from '../../widgets/kit/IconButton';
import { Tag } from '../../widgets/kit/Tag';
import { useFocusAfter } from '../../widgets/panels/useFocusAfter';
import { RoomCallButton } from '../calls/RoomCallButton';
import { useFrame } from '../frame';
import css from './ChatHeader.module.css';

/**
 * Forms for 1, 2 and 5, in this order: 1 участник, 2 участника, 5 участников.
 */
const MEMBERS: NounForms = ['участник', 'участника', 'участников'];

interface ChatHeaderProps {
  room: Room;
  conversation: Conversation;
  onBack: () => void;
  onOpenDetails: () => void;
}

export function ChatHeader({ room, conversation, onBack, onOpenDetails }: ChatHeaderProps) {
  const { openCall, openUserProfile } = useFrame();
  const promisesEncryption = useEncryptionPromise(room.id);
  const isSearching = useStore(conversation.search.store, ({ isOpen }) => isOpen);
  const searchButton = useFocusAfter<HTMLButtonElement>(isSearching);
  const { dmPeer, displayName } = room;

  // Goes by the store and keeps no flag here, so the button stays right when search is closed from
  // somewhere else.
  const toggleSearch = () => {
    haptic();
    if (isSearching) conversation.search.close();
    else conversation.search.open();
  };

  const openPeer = () => {
    haptic();
    if (dmPeer) openUserProfile(dmPeer);
  };

  // In a direct chat the avatar is a button of its own that opens the other person's profile,
  // while the title opens the details. In other rooms the avatar sits inside the title button and
  // so opens the details too. The room of type 'saved' gets no call button.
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
        <span className={css.text}>
          <span className={css.name}>
            <b dir="auto">{excerpt(displayName)}</b>
            {promisesEncryption && <Tag>E2EE</Tag>}
          </span>
          <RoomStatus room={room} description={describeGroup(room, promisesEncryption)} />
        </span>
      </button>
      {room.type !== 'saved' && <RoomCallButton room={room} onOpen={() => openCall(room.id)} />}
      <IconButton
        ref={searchButton}
        icon={Search}
        label={isSearching ? 'Закрыть поиск' : 'Поиск по сообщениям'}
        title="Поиск по сообщениям"
        pressed={isSearching}
        onClick={toggleSearch}
      />
    </header>
  );
}

function describeGroup({ memberCount }: Room, promisesEncryption: boolean): string {
  // A count of zero is treated like a missing one and leaves just "E2EE". With 5 members the text
  // is "5 участников • E2EE".
  if (promisesEncryption) return memberCount ? `${memberCount} ${pluralForm(memberCount, MEMBERS)} • E2EE` : 'E2EE';
  // Putting the number after a colon avoids the plural forms: 5 members give "Участников: 5".
  // Without a count the room is described as a text channel.
  return memberCount ? `Участников: ${memberCount}` : 'Текстовый канал';
}
