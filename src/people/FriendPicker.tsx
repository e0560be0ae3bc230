import { type CSSProperties, useState } from 'react';
import { haptic } from '../core/native/haptic';
import { FilterField } from '../widgets/fields/FilterField';
import { Tick } from '../widgets/fields/Tick';
import { useSessionState } from '../widgets/session/SessionProvider';
import css from './FriendPicker.module.css';
import { findPeople, NO_FRIENDS_YET } from './findPeople';
import { avatarOfUser, PersonRow } from './PersonRow';

interface FriendPickerProps {
  legend: string;
  /** Adds a search field, and lets the list scroll by itself under it. */
  hasFilter: boolean;
  chosenIds: readonly string[];
  onToggle: (userId: string) => void;
}

/** The friends to invite into a new room. Those hidden by the filter stay chosen. */
export function FriendPicker({ legend, hasFilter, chosenIds, onToggle }: FriendPickerProps) {
  const friends = useSessionState((state) => state.friends);
  const phase = useSessionState(({ friendsPhase }) => friendsPhase);
  const [filter, setFilter] = useState('');
  if (friends.length === 0) {
    if (phase !== 'ready') return null;
    return (
      <fieldset className={css.picker}>
        <legend>{legend}</legend>
        <p className={css.nobody}>{NO_FRIENDS_YET}</p>
      </fieldset>
    );
  }
  const found = findPeople(friends, filter);

  const toggle = (userId: string) => {
    haptic();
    onToggle(userId);
  };

  return (
    <fieldset className={css.picker}>
      <legend>{legend}</legend>
      {hasFilter && (
        <FilterField
          size="small"
          placeholder="Поиск друга..."
          clearLabel="Очистить поиск друзей"
          data-qel-create-room-friend-search="true"
          value={filter}
          onChange={setFilter}
          // Enter after a name would create the room before the friend is ticked.
          onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
        />
      )}
      {/* Its height follows all friends, not the matches: the sheet stays still while one types. */}
      <div className={hasFilter ? css.window : css.list} style={{ '--rows': friends.length } as CSSProperties}>
        {found.length === 0 && <p className={css.nothing}>Друзья не найдены</p>}
        {found.map(({ user }) => (
          <PersonRow
            key={user.id}
            role="checkbox"
            aria-checked={chosenIds.includes(user.id)}
            avatar={{ ...avatarOfUser(user), online: user.online, size: 40 }}
            name={user.displayName}
            about={`@${user.username}`}
            mark={<Tick checked={chosenIds.includes(user.id)} />}
            onClick={() => toggle(user.id)}
          />
        ))}
      </div>
    </fieldset>
  );
}
