/*
 * Shows what a search finds: one's own matching chats, further rooms from the answer, and people.
 * Chats from the session are matched locally on each render, so they appear without waiting, while
 * the search store supplies the answer and its phase. Rooms found both ways are listed once.
 * Opening a room ends the search first, and a found person can be viewed, written to or added as a
 * friend.
 */
import { SearchX, UserPlus } from 'lucide-react';
import { useStore } from 'zustand';
import type { Room, User } from '../../../protocol/records';
import { findRoom } from '../../core/session/sessionState';
import { useFriendStatus } from '../../people/friendStatus';
import { avatarOfUser, PersonRow } from '../../people/PersonRow';
import { useFriendActions } from '../../people/useFriendActions';
import { findListedRooms } from '../../rooms/findRooms';
import type { RoomSearch } from '../../rooms/roomSearch';
import { Button } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { IconButton } from '../../widgets/kit/IconButton';
import { ListHead } from '../../widgets/kit/ListHead';
import { Notice } from '../../widgets/kit/Notice';
import { Spinner } from '../../widgets/kit/Spinner';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { friendWording } from '../friends/friendWording';
import { RoomList } from './RoomList';
import css from './SearchResults.module.css';

interface SearchResultsProps {
  search: RoomSearch;
  /** A chat was opened: the search is over. */
  onLeave: () => void;
  onMenu: (room: Room) => void;
}

/** One's own chats at once, the server's answer when it is there. */
export function SearchResults({ search, onLeave, onMenu }: SearchResultsProps) {
  const { openRoomById } = useFrame();
  const rooms = useSessionState((state) => state.rooms);
  // The answered rooms are renamed because rooms already means the session's own list here.
  const { query, phase, rooms: answered, users } = useStore(search.store);
  const listed = findListedRooms(rooms, query);
  // Drops what the local match already shows. With listed a and b and an answer of b and c, only c
  // remains; if the session knows c, its record is taken, otherwise the answer's own.
  const others = answered
    .filter(({ id }) => !listed.some((room) => room.id === id))
    // Only the listed record receives updates.
    .map((found) => findRoom({ rooms }, found.id) ?? found);
  // Not enough for the notice by itself: it appears in the 'idle' phase alone, so a running or
  // failed search is not reported as having found nothing.
  const isEmpty = listed.length + others.length + users.length === 0;

  // Leaving first closes the field and clears the query, so the person comes back to the ordinary
  // list and not to old results.
  const open = ({ id }: Room) => {
    onLeave();
    openRoomById(id);
  };

  return (
    <div className={css.results}>
      {listed.length > 0 && <ListHead>Ваши чаты ({listed.length})</ListHead>}
      <RoomList rooms={listed} onOpen={open} onMenu={onMenu} />
      {phase === 'searching' && (
        <p className={css.searching}>
          <Spinner size={16} /> Поиск…
        </p>
      )}
      {phase === 'failed' && (
        <ErrorLine className={css.error} onRetry={search.retry}>
          Не удалось найти людей на сервере
        </ErrorLine>
      )}
      {others.length > 0 && <ListHead>Ваши группы ({others.length})</ListHead>}
      <RoomList rooms={others} onOpen={open} onMenu={onMenu} />
      {users.length > 0 && <ListHead>Пользователи</ListHead>}
      {users.map((user) => (
        <FoundUser key={user.id} user={user} />
      ))}
      {isEmpty && phase === 'idle' && <Notice icon={SearchX} title="Ничего не найдено" />}
    </div>
  );
}

/**
 * A component of its own because the friend status is read with a hook for one user, and hooks
 * can't be called inside the loop over results.
 */
function FoundUser({ user }: { user: User }) {
  const { openDirectChat, openUserProfile } = useFrame();
  const { sendFriendRequest } = useFriendActions(friendWording);
  const status = useFriendStatus(user.id);
  // A person who has already sent a request still gets the button; for any other status besides
  // 'none' it is hidden.
  const canAdd = status === 'none' || status === 'incoming';
  const befriend = () => sendFriendRequest({ targetUserId: user.id });

  // The row itself opens the profile, while the button beside the name goes straight to the direct
  // chat.
  return (
    <PersonRow
      avatar={{ ...avatarOfUser(user), online: user.online }}
      name={user.displayName}
      about={`@${user.username}`}
      onClick={() => openUserProfile(user)}
      actions={
        <>
          {canAdd && <IconButton icon={UserPlus} label={`Добавить @${user.username} в друзья`} onClick={befriend} />}
          <Button size="small" onClick={() => openDirectChat(user.id)}>
            Чат
          </Button>
        </>
      }
    />
  );
}
