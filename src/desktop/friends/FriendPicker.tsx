import { type CSSProperties, useState } from 'react';
import { findPeople } from '../../people/findPeople';
import { Avatar } from '../../widgets/avatar/Avatar';
import { Tick } from '../../widgets/fields/Tick';
import { OneLine } from '../../widgets/format/OneLine';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { FilterField } from '../sidebar/FilterField';
import css from './FriendPicker.module.css';

interface FriendPickerProps {
  chosenIds: readonly string[];
  onToggle: (userId: string) => void;
}

/** The friends to invite into a new room. Those hidden by the filter stay chosen. */
export function FriendPicker({ chosenIds, onToggle }: FriendPickerProps) {
  const friends = useSessionState((state) => state.friends);
  const [filter, setFilter] = useState('');
  if (friends.length === 0) return null;
  const found = findPeople(friends, filter);

  return (
    <fieldset className={css.picker}>
      <legend>Пригласить друзей сразу (необязательно)</legend>
      <FilterField
        placeholder="Поиск друга..."
        clearLabel="Очистить поиск друзей"
        data-qel-create-room-friend-search="true"
        value={filter}
        onChange={setFilter}
        // Enter after a name would create the room before the friend is ticked.
        onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
      />
      {/* Its height follows all friends, not the matches: the dialog stays still while one types. */}
      <div className={css.list} style={{ '--rows': friends.length } as CSSProperties}>
        {found.length === 0 && <p className={css.nothing}>Друзья не найдены</p>}
        {found.map(({ user }) => (
          <label key={user.id} className={css.friend}>
            <input type="checkbox" checked={chosenIds.includes(user.id)} onChange={() => onToggle(user.id)} />
            <Tick checked={chosenIds.includes(user.id)} />
            <span className={css.face} aria-hidden="true">
              <Avatar url={user.avatarUrl} name={user.displayName} frameId={user.profileStyle.frameId} size={28} />
            </span>
            <OneLine text={user.displayName} />
            <small>@{user.username}</small>
          </label>
        ))}
      </div>
    </fieldset>
  );
}
