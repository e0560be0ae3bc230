import { UserCheck, UserPlus } from 'lucide-react';
import { memo, useId } from 'react';
import { useStore } from 'zustand';
import type { Room, User } from '../../../protocol/records';
import { useFriendStatus } from '../../people/friendStatus';
import { PersonRow } from '../../people/PersonRow';
import { WindowedRooms } from '../../rooms/WindowedRooms';
import { avatarOfRoom } from '../../widgets/avatar/RoomAvatar';
import { Button } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { Spinner } from '../../widgets/kit/Spinner';
import { useFrame } from '../frame';
import { UserRow } from '../friends/UserRow';
import { useWideFriendActions } from '../friends/useWideFriendActions';
import css from './SearchResults.module.css';

/** The height of a `PersonRow`. */
const ROW_HEIGHT = 60;

/** The previous results stay until the next ones are there. */
export function SearchResults() {
  const { search } = useFrame();
  const { query, phase, rooms, users } = useStore(search.store);
  const headingId = useId();
  if (!query.trim()) return null;

  return (
    <section className={css.results} aria-labelledby={headingId} aria-busy={phase === 'searching'}>
      <h2 id={headingId}>Поиск пользователей и ваших чатов</h2>
      {phase === 'failed' && <ErrorLine onRetry={search.retry}>Не удалось выполнить поиск</ErrorLine>}
      {rooms.length > 0 && <FoundRooms rooms={rooms} />}
      <ul>
        {users.map((user) => (
          <FoundUser key={user.id} user={user} />
        ))}
      </ul>
      {rooms.length + users.length === 0 && phase !== 'failed' && (
        <p className={css.nothing} role="status">
          {phase === 'searching' ? <Spinner size={16} /> : `По запросу «${query}» ничего не найдено`}
        </p>
      )}
    </section>
  );
}

const FoundRooms = memo(function FoundRooms({ rooms }: { rooms: Room[] }) {
  const { go, openRoomById, search } = useFrame();
  const open = (roomId: string) => {
    search.setQuery('');
    go({ kind: 'setFilter', filter: 'all' });
    openRoomById(roomId);
  };
  const renderRow = (room: Room) => (
    <PersonRow
      key={room.id}
      className={css.room}
      avatar={{ ...avatarOfRoom(room), size: 40 }}
      name={room.displayName}
      about={room.type === 'voice' ? 'Голосовой канал' : 'Текстовая группа'}
      mark={<span className={css.open}>Открыть</span>}
      onClick={() => open(room.id)}
    />
  );

  return (
    <>
      <h3>Ваши группы и каналы</h3>
      <WindowedRooms rooms={rooms} rowHeight={ROW_HEIGHT} renderRow={renderRow} />
    </>
  );
});

const FoundUser = memo(function FoundUser({ user }: { user: User }) {
  const { openDirectChat } = useFrame();
  const { sendFriendRequest } = useWideFriendActions();
  const status = useFriendStatus(user.id);

  const actions = (
    <span className={css.actions}>
      {status === 'none' && (
        <IconButton
          size="small"
          icon={UserPlus}
          label="Отправить запрос в друзья"
          onClick={() => sendFriendRequest({ targetUserId: user.id })}
        />
      )}
      {status === 'friends' && (
        <span className={css.friend} role="img" title="У вас в друзьях">
          <Icon of={UserCheck} size={16} />
        </span>
      )}
      <Button size="small" onClick={() => openDirectChat(user.id)}>
        Написать
      </Button>
    </span>
  );
  return (
    <li>
      <UserRow user={user} size={44} isDev={user.isDev} actions={actions} />
    </li>
  );
});
