/*
 * Draws the top of the sidebar: a title row with two buttons, the search field, the section tabs
 * and, in one section, the chat filters. The parts pass nothing to one another. They read the
 * shared navigation, session, party and search state, and write back through the frame: `go` takes
 * navigation steps, `search.setQuery` takes the query. A click on a tab therefore changes the
 * shared section, and that in turn decides whether the filters appear. Creating a room is left to
 * the caller through `onCreate`.
 */
import { Bookmark, Plus } from 'lucide-react';
import { useStore } from 'zustand';
import { usePartyStatus } from '../../media/party/usePartyStatus';
import type { RoomFilter } from '../../rooms/findRooms';
import { FilterField } from '../../widgets/fields/FilterField';
import { type Segment, Segments } from '../../widgets/fields/Segments';
import { Button } from '../../widgets/kit/Button';
import { Count } from '../../widgets/kit/Count';
import { IconButton } from '../../widgets/kit/IconButton';
import { Tag } from '../../widgets/kit/Tag';
import { useAction } from '../../widgets/notices/useAction';
import { useEscapeHandler } from '../../widgets/overlays/useEscapeHandler';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame, useNavigation } from '../frame';
import type { Section } from '../navigation';
import css from './SidebarHeader.module.css';

/**
 * Serves as tooltip and as accessible name. Being an `aria-label`, it replaces the shorter visible
 * word for screen readers.
 */
const CREATE_LABEL = 'Создать новую группу или голосовой канал';

/**
 * Kept outside the component because nothing in it depends on state, so every render passes the
 * same array.
 */
const FILTERS: Segment<RoomFilter>[] = [
  { value: 'all', label: 'Все' },
  { value: 'dm', label: 'ЛС' },
  { value: 'text', label: 'Группы' },
  { value: 'voice', label: 'Голос' },
];

export function SidebarHeader({ onCreate }: { onCreate: () => void }) {
  return (
    <header className={css.header}>
      <div className={css.title}>
        <h1>Чаты</h1>
        <Tag>QEL</Tag>
        <SavedRoomButton />
        <Button size="small" icon={Plus} aria-label={CREATE_LABEL} title={CREATE_LABEL} onClick={onCreate}>
          <span className={css.createWord}>Создать</span>
        </Button>
      </div>
      <SearchField />
      <SectionTabs />
      <ChatFilters />
    </header>
  );
}

function SavedRoomButton() {
  const { openSavedRoom } = useFrame();
  const { busy, attempt } = useAction();
  const openRoomId = useNavigation((state) => state.openRoomId);
  // True when the open room is in the list with the type "saved". With no room open, or one of
  // another type, the button stays unpressed.
  const isOpen = useSessionState(({ rooms }) => rooms.some(({ id, type }) => type === 'saved' && id === openRoomId));

  return (
    <IconButton
      className={css.saved}
      icon={Bookmark}
      label="Избранное"
      title="Избранное — чат с самим собой"
      data-qel-open-saved="true"
      pressed={isOpen}
      disabled={busy}
      onClick={() => attempt(openSavedRoom, 'Не удалось открыть «Избранное»')}
    />
  );
}

function SearchField() {
  const { search } = useFrame();
  const query = useStore(search.store, (state) => state.query);
  // The condition is false while the query is empty, as Escape would have nothing to clear then.
  useEscapeHandler(query !== '', () => search.setQuery(''));

  return (
    <FilterField
      size="small"
      placeholder="Поиск чатов и @ников..."
      clearLabel="Очистить поиск"
      value={query}
      onChange={search.setQuery}
    />
  );
}

function SectionTabs() {
  const { go } = useFrame();
  const current = useNavigation((state) => state.section);
  // Sums over all rooms, whatever filter is chosen: rooms with 2, 0 and 5 unread messages give 7.
  // The initial 0 covers an empty list.
  const unread = useSessionState(({ rooms }) => rooms.reduce((sum, room) => sum + room.unreadCount, 0));
  const requests = useSessionState(({ incoming }) => incoming.length);
  const invitations = usePartyStatus(({ invites }) => invites.length);
  // Built anew with every render, unlike the constant filters, because the segments carry the
  // current counts.
  const sections: Segment<Section>[] = [
    { value: 'chats', label: 'Чаты', extra: <Count size="small" value={unread} max={99} /> },
    { value: 'friends', label: 'Друзья', extra: <Count size="small" value={requests} /> },
    { value: 'apps', label: 'Приложения', extra: <Count size="small" value={invitations} /> },
  ];

  return (
    <Segments
      kind="tabs"
      label="Разделы мессенджера"
      mark="data-qel-nav-tab"
      className={css.sections}
      segments={sections}
      value={current}
      onChange={(section) => go({ kind: 'showSection', section })}
    />
  );
}

function ChatFilters() {
  const { go } = useFrame();
  const section = useNavigation((state) => state.section);
  const current = useNavigation((state) => state.filter);
  // Must stay below the hooks: React needs the same hooks in the same order in every render, also
  // when nothing is drawn.
  if (section !== 'chats') return null;

  return (
    <div data-qel-chat-filters="true">
      <Segments
        kind="tabs"
        look="words"
        label="Фильтр чатов"
        mark="data-qel-chat-filter"
        segments={FILTERS}
        value={current}
        onChange={(filter) => go({ kind: 'setFilter', filter })}
      />
    </div>
  );
}
