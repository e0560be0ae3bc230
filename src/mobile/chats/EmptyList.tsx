/*
 * Tells a person why the list of chats is empty and what to do next, with one icon, title and text
 * for each filter. The component looks its filter up in a constant table and hands the entry to
 * Notice.
 */
import { type LucideIcon, MessageCircle, Search, Users, Volume2 } from 'lucide-react';
import type { ReactNode } from 'react';
import type { RoomFilter } from '../../rooms/findRooms';
import { EmojiIcon } from '../../widgets/kit/EmojiIcon';
import { Notice } from '../../widgets/kit/Notice';

/**
 * One element serves two of the texts below. That works because React elements are immutable
 * descriptions and may stand in several places.
 */
const magnifier = <EmojiIcon text="🔍" icon={Search} inline />;

/**
 * Typed as a Record over RoomFilter, so a filter added to that type fails to compile until it has
 * an entry here. The lookup below therefore needs no fallback.
 */
const EMPTY: Record<RoomFilter, { icon: LucideIcon; title: string; text: ReactNode }> = {
  all: {
    icon: MessageCircle,
    title: 'Здесь пока пусто',
    text: (
      <>
        Нажмите {magnifier} и найдите друга по <b>@username</b> или создайте канал кнопкой <b>+</b>
      </>
    ),
  },
  dm: {
    icon: MessageCircle,
    title: 'Личных переписок пока нет',
    text: (
      <>
        Нажмите {magnifier}, найдите друга по <b>@username</b> и начните личный чат
      </>
    ),
  },
  text: {
    icon: Users,
    title: 'Групповых чатов пока нет',
    text: (
      <>
        Нажмите кнопку <b>+</b>, чтобы создать текстовую беседу и пригласить друзей
      </>
    ),
  },
  voice: {
    icon: Volume2,
    title: 'Голосовых каналов пока нет',
    text: (
      <>
        Создайте голосовой канал кнопкой <b>+</b>, чтобы общаться с друзьями голосом
      </>
    ),
  },
};

export function EmptyList({ filter }: { filter: RoomFilter }) {
  const { icon, title, text } = EMPTY[filter];
  return (
    <Notice icon={icon} title={title} data-qel-chats-empty={filter}>
      {text}
    </Notice>
  );
}
