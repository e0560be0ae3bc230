/*
 * Defines filters for a list of chats without voice channels: the type, the chip labels, the
 * function that applies a filter and the notice for an empty outcome. Its RoomFilter is narrower
 * than the type of the same name in rooms/findRooms, which also has 'voice', so the two can't be
 * freely exchanged.
 */
import { MessageCircle, Search, Users } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Room } from '../../../protocol/records';
import { Notice } from '../../widgets/kit/Notice';
import { Sign } from '../../widgets/kit/Sign';

export type RoomFilter = 'all' | 'dm' | 'text';

export const FILTERS: { value: RoomFilter; label: string }[] = [
  { value: 'all', label: 'Все' },
  { value: 'dm', label: 'Личные' },
  { value: 'text', label: 'Группы' },
];

/** A voice channel opens a call and no chat, so it stands in no list of chats. */
export function filterRooms(rooms: readonly Room[], filter: RoomFilter): Room[] {
  // From the types dm, voice, text and saved, 'all' keeps dm, text and saved, while 'text' keeps
  // text alone. Order is preserved and the result is a new array, so it can't be compared by
  // identity between calls.
  return rooms.filter(({ type }) => (filter === 'all' ? type !== 'voice' : type === filter));
}

const magnifier = <Sign text="🔍" icon={Search} />;

/**
 * The Record type demands an entry for each filter, so the lookup in EmptyList always finds one.
 */
const EMPTY: Record<RoomFilter, { title: string; text: ReactNode }> = {
  all: {
    title: 'Здесь пока пусто',
    text: (
      <>
        Нажмите {magnifier} и найдите друга по <b>@username</b> или создайте канал кнопкой <b>+</b>
      </>
    ),
  },
  dm: {
    title: 'Личных переписок пока нет',
    text: (
      <>
        Нажмите {magnifier}, найдите друга по <b>@username</b> и начните личный чат
      </>
    ),
  },
  text: {
    title: 'Групповых чатов пока нет',
    text: (
      <>
        Нажмите кнопку <b>+</b>, чтобы создать текстовую беседу и пригласить друзей
      </>
    ),
  },
};

export function EmptyList({ filter }: { filter: RoomFilter }) {
  const { title, text } = EMPTY[filter];
  // Groups get the icon of several people; the other two filters share the speech bubble.
  return (
    <Notice icon={filter === 'text' ? Users : MessageCircle} title={title} data-qel-chats-empty={filter}>
      {text}
    </Notice>
  );
}
