/*
 * Draws the phone's list of chats: a title that turns into a search field, filter chips, the rooms
 * themselves, and the sheets for creating a room and for acting on one. Two states decide the
 * body: a non-blank query in the open search field shows the search results, anything else shows
 * the session's rooms under the chosen filter. The query lives in a search store made once per
 * mounted screen, while the form for a new room comes from a provider above and so outlives the
 * screen. A row's menu hands a room up, and the screen keeps its id to show the action sheet.
 */
import { Bookmark, Plus, Search, X } from 'lucide-react';
import { useCallback, useState } from 'react';
import { useStore } from 'zustand';
import { callersIn } from '../../../protocol/calls';
import type { Room } from '../../../protocol/records';
import { UnsentBanner } from '../../chat/ui/bars/ReconnectingBanner';
import { haptic } from '../../core/native/haptic';
import { CreateRoomSheet } from '../../rooms/CreateRoomSheet';
import type { RoomFilter } from '../../rooms/findRooms';
import { createRoomSearch } from '../../rooms/roomSearch';
import { TextField } from '../../widgets/fields/TextField';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { useBackHandler } from '../../widgets/overlays/useBackHandler';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { Screen } from '../Screen';
import css from './ChatsScreen.module.css';
import { ListedRooms } from './ListedRooms';
import { RoomActionSheet } from './RoomActionSheet';
import { useHeldRoomCreation } from './RoomCreationProvider';
import { SearchResults } from './SearchResults';

const SEARCH_DEBOUNCE_MS = 250;

/**
 * Chips stand in this order. The value serves as the React key, the new filter on a click and the
 * test for the pressed chip, so it has to be unique.
 */
const FILTERS: { value: RoomFilter; label: string }[] = [
  { value: 'all', label: 'Все' },
  { value: 'dm', label: 'Личные' },
  { value: 'text', label: 'Группы' },
  { value: 'voice', label: 'Голосовые' },
];

export function ChatsScreen() {
  const session = useSession();
  const { openRoomById, openSavedRoom } = useFrame();
  const isConnected = useSessionState(({ connected }) => connected);
  const isLoading = useSessionState(({ roomsPhase }) => roomsPhase === 'loading');
  const [filter, setFilter] = useState<RoomFilter>('all');
  // The initializer function runs on the first render only. Calling createRoomSearch in the body
  // would make a new store on each render, and the typed query would be lost.
  const [search] = useState(() => createRoomSearch(session, SEARCH_DEBOUNCE_MS));
  const query = useStore(search.store, (state) => state.query);
  const [searchOpen, setSearchOpen] = useState(false);
  // Throws when no RoomCreationProvider stands above. The form is kept there because this screen
  // is unmounted while a chat takes its place.
  const creation = useHeldRoomCreation();
  // The id is kept and not the room, so the sheet looks up the current record itself. Null means
  // that no sheet is shown.
  const [actionRoomId, setActionRoomId] = useState<string | null>(null);
  // Trimming makes a query of spaces count as none: with "  " in the field the ordinary list
  // stays, with " anna" the results replace it.
  const hasQuery = searchOpen && query.trim() !== '';

  // Closing the field does not empty the store by itself, so the query is cleared here as well.
  // Both the back handler and the opening of a found chat end the search this way.
  const leaveSearch = () => {
    setSearchOpen(false);
    search.setQuery('');
  };
  useBackHandler(searchOpen, leaveSearch);

  // Rows are memoized and compare their handlers by identity. Without useCallback each keystroke
  // or state change here would draw all visible rows anew.
  const openListed = useCallback(({ id }: Room) => openRoomById(id), [openRoomById]);
  // Needs no dependencies, as React keeps a state setter the same for the component's whole life.
  const openActions = useCallback(({ id }: Room) => setActionRoomId(id), []);
  const openNotes = () => {
    haptic();
    openSavedRoom();
  };

  // The place is kept under 'chats' for the unfiltered list alone, so that scrolling through a
  // filter or through results does not overwrite it. ListedRooms reads it back under the same key.
  // Filter chips, the banner and the round button give way while the search field is open.
  return (
    <Screen
      keepsPlaceOf={filter === 'all' && !hasQuery ? 'chats' : undefined}
      shows={hasQuery ? query : filter}
      busy={isLoading}
      title={
        searchOpen ? (
          <TextField
            className={css.search}
            autoFocus
            type="search"
            enterKeyHint="search"
            placeholder="Поиск по @username или чату"
            aria-label="Поиск по @username или чату"
            prefix={<Icon of={Search} size={20} />}
            value={query}
            onChange={search.setQuery}
          />
        ) : (
          <h1>Чаты{!isConnected && <small className={css.connecting}>соединение…</small>}</h1>
        )
      }
      actions={
        <>
          {!searchOpen && (
            <IconButton icon={Bookmark} label="Избранное" data-qel-mobile-open-saved="true" onClick={openNotes} />
          )}
          <IconButton
            icon={searchOpen ? X : Search}
            label={searchOpen ? 'Закрыть поиск' : 'Поиск чатов'}
            onClick={() => setSearchOpen(!searchOpen)}
          />
        </>
      }
      top={
        !searchOpen && (
          <>
            <UnsentBanner />
            <FilterChips filter={filter} onChange={setFilter} />
          </>
        )
      }
      floating={
        !searchOpen && (
          <button
            type="button"
            className={css.create}
            aria-label="Создать канал"
            title="Создать канал"
            onClick={() => creation.open()}
          >
            <Icon of={Plus} />
          </button>
        )
      }
    >
      {hasQuery ? (
        <SearchResults search={search} onLeave={leaveSearch} onMenu={openActions} />
      ) : (
        <ListedRooms filter={filter} onOpen={openListed} onMenu={openActions} />
      )}
      <CreateRoomSheet creation={creation} />
      {actionRoomId && <RoomActionSheet roomId={actionRoomId} onClose={() => setActionRoomId(null)} />}
    </Screen>
  );
}

/**
 * Keeps no state of its own: the pressed chip follows from the filter passed in, and a click
 * reports the new value to the screen.
 */
function FilterChips({ filter, onChange }: { filter: RoomFilter; onChange: (filter: RoomFilter) => void }) {
  // The rooms are reduced to one boolean: a single room with a caller is enough for the dot on the
  // voice chip, and with no rooms it is false. The test looks at callers and not at the type of
  // the room.
  const isCallOn = useSessionState(({ rooms }) => rooms.some((room) => callersIn(room.voiceParticipants).length > 0));
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would want a form
    <div className={css.chips} role="group" aria-label="Фильтр чатов">
      {FILTERS.map(({ value, label }) => (
        <button
          key={value}
          type="button"
          className={css.chip}
          aria-pressed={value === filter}
          onClick={() => onChange(value)}
        >
          {label}
          {value === 'voice' && isCallOn && <i className={css.onAir}>●</i>}
        </button>
      ))}
    </div>
  );
}
