import { Hash, type LucideIcon, MessageCircle, Users, Volume2 } from 'lucide-react';
import { useRef } from 'react';
import { useStore } from 'zustand';
import type { Room } from '../../../protocol/records';
import { filterRooms, type RoomFilter } from '../../rooms/findRooms';
import type { GroupType } from '../../rooms/useCreateRoomForm';
import { WindowedRooms } from '../../rooms/WindowedRooms';
import { Button } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Notice } from '../../widgets/kit/Notice';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame, useNavigation } from '../frame';
import { LoadingRows } from './LoadingRows';
import { RoomKeys } from './RoomKeys';
import css from './RoomList.module.css';
import { ROOM_ROW_HEIGHT, RoomRow } from './RoomRow';

const EMPTY = {
  all: {
    icon: MessageCircle,
    title: 'У вас пока нет активных чатов',
    hint: 'Найдите друга по @username в поиске сверху или создайте группу',
    action: 'Создать первый канал',
  },
  dm: {
    icon: Users,
    title: 'У вас пока нет личных диалогов',
    hint: 'Найдите собеседника по @username в поиске сверху или перейдите во вкладку «Друзья»',
    action: 'Открыть друзей',
  },
  text: {
    icon: Hash,
    title: 'Нет текстовых групп',
    hint: 'Создайте текстовый канал и пригласите друзей для общения',
    action: 'Создать группу',
  },
  voice: {
    icon: Volume2,
    title: 'Нет голосовых каналов',
    hint: 'Создайте голосовой канал для звонков без ограничений',
    action: 'Создать голосовой канал',
  },
} satisfies Record<RoomFilter, { icon: LucideIcon; title: string; hint: string; action: string }>;

interface RoomListProps {
  filter: RoomFilter;
  onCreate: (type: GroupType) => void;
}

/** The chats in the session's order, or the loading, empty or failed state. */
export function RoomList({ filter, onCreate }: RoomListProps) {
  const { refresh } = useSession();
  const { search } = useFrame();
  const rooms = useSessionState((state) => state.rooms);
  const phase = useSessionState(({ roomsPhase }) => roomsPhase);
  const meId = useSessionState(({ user }) => user?.id ?? '');
  const openRoomId = useNavigation((state) => state.openRoomId);
  const isSearching = useStore(search.store, ({ query }) => query.trim() !== '');
  const shown = filterRooms(rooms, filter);
  const list = useRef<HTMLDivElement>(null);
  const renderRow = (room: Room) => <RoomRow key={room.id} room={room} meId={meId} isOpen={room.id === openRoomId} />;

  if (shown.length > 0) {
    return (
      <RoomKeys list={list}>
        <WindowedRooms rooms={shown} rowHeight={ROOM_ROW_HEIGHT} openRoomId={openRoomId} renderRow={renderRow} />
      </RoomKeys>
    );
  }
  if (phase === 'loading') return <LoadingRows />;
  if (phase === 'failed') return <ErrorLine onRetry={refresh}>Не удалось загрузить чаты</ErrorLine>;
  // Its advice to look for somebody would stand below whoever was found.
  return isSearching ? null : <EmptyList filter={filter} onCreate={onCreate} />;
}

function EmptyList({ filter, onCreate }: RoomListProps) {
  const { go } = useFrame();
  const { icon, title, hint, action } = EMPTY[filter];
  const proceed = () => {
    if (filter === 'dm') go({ kind: 'showSection', section: 'friends' });
    else onCreate(filter === 'voice' ? 'voice' : 'text');
  };

  return (
    <div className={css.empty}>
      <Notice icon={icon} title={title} action={<Button onClick={proceed}>{action}</Button>}>
        {hint}
      </Notice>
    </div>
  );
}
