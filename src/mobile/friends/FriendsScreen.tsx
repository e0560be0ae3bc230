/*
 * Shows friend requests, the friends themselves and a form for asking someone new. The lists and
 * their loading phase come from the session's state, whereas the search text and the friend chosen
 * for removal or invitation are local. A row sets one of those choices, which mounts the matching
 * sheet or dialog; closing it resets the choice to null. The request form keeps its own input, so
 * typing there does not render the lists again.
 */
import { ArrowRight, AtSign, Users } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { Friendship } from '../../../protocol/records';
import { haptic } from '../../core/native/haptic';
import { findPeople } from '../../people/findPeople';
import { useFriendActions } from '../../people/useFriendActions';
import { useFriendRequestForm } from '../../people/useFriendRequestForm';
import { InviteToRoomDialog } from '../../rooms/InviteToRoomDialog';
import { FilterField } from '../../widgets/fields/FilterField';
import { TextField } from '../../widgets/fields/TextField';
import { Count } from '../../widgets/kit/Count';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { ListHead } from '../../widgets/kit/ListHead';
import { Notice } from '../../widgets/kit/Notice';
import { Skeleton } from '../../widgets/kit/Skeleton';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { Screen } from '../Screen';
import { FriendRow } from './FriendRow';
import css from './FriendsScreen.module.css';
import { friendWording } from './friendWording';
import { RemoveFriendSheet } from './RemoveFriendSheet';
import { IncomingRequestRow, OutgoingRequestRow } from './RequestRows';

export function FriendsScreen() {
  // Used as the retry of the error line; its result returns through the session's state, not
  // through this call.
  const { refresh } = useSession();
  const incoming = useSessionState((state) => state.incoming);
  const outgoing = useSessionState((state) => state.outgoing);
  const friends = useSessionState((state) => state.friends);
  // Separate from the length of the list: friends already in the state stay visible while loading
  // or after a failure. Only "ready" together with an empty list justifies saying that there are
  // no friends yet.
  const phase = useSessionState(({ friendsPhase }) => friendsPhase);
  const [filter, setFilter] = useState('');
  // The whole friendship is kept, not just an id, because the removal sheet needs the user's names
  // as well as the friendship itself.
  const [removed, setRemoved] = useState<Friendship | null>(null);
  const [invited, setInvited] = useState<Friendship | null>(null);
  // Derived anew on each render, so it follows both the filter and changes of the friends. It
  // filters only friends; requests stay in view during a search.
  const found = findPeople(friends, filter);

  // The sections are independent conditions, not alternatives. With friends in the list and a
  // filter that fits none, for example, the search field remains and the "nothing found" line
  // appears, whereas the notice for an empty list does not.
  return (
    <Screen
      title="Друзья"
      keepsPlaceOf="friends"
      busy={phase === 'loading'}
      top={
        <>
          <p className={css.lead}>Добавляйте друзей по @username для личной переписки и звонков</p>
          <RequestForm />
        </>
      }
    >
      {incoming.length > 0 && (
        <ListHead>
          Входящие заявки <Count value={incoming.length} />
        </ListHead>
      )}
      {incoming.map((request) => (
        <IncomingRequestRow key={request.friendshipId} request={request} />
      ))}
      {outgoing.length > 0 && <ListHead>Отправленные ({outgoing.length})</ListHead>}
      {outgoing.map((request) => (
        <OutgoingRequestRow key={request.friendshipId} request={request} />
      ))}

      {phase === 'failed' && (
        <ErrorLine className={css.error} onRetry={refresh}>
          Не удалось загрузить друзей
        </ErrorLine>
      )}
      {phase === 'loading' && <Skeletons />}
      {phase === 'ready' && <ListHead>Список друзей ({friends.length})</ListHead>}
      {friends.length > 0 && (
        <FilterField
          className={css.filter}
          placeholder="Поиск по друзьям..."
          label="Поиск по друзьям"
          clearLabel="Очистить поиск друзей"
          clearTitle="Очистить"
          enterKeyHint="search"
          value={filter}
          onChange={setFilter}
        />
      )}
      {found.map((friendship) => (
        <FriendRow key={friendship.friendshipId} friendship={friendship} onRemove={setRemoved} onInvite={setInvited} />
      ))}
      {friends.length > 0 && found.length === 0 && (
        <p className={css.nothing}>По запросу «{filter.trim()}» друзья не найдены</p>
      )}
      {phase === 'ready' && friends.length === 0 && (
        <Notice icon={Users} title="У вас пока нет друзей">
          Введите @username друга в поле сверху и нажмите кнопку со стрелкой!
        </Notice>
      )}

      {removed && <RemoveFriendSheet friendship={removed} onClose={() => setRemoved(null)} />}
      {invited && <InviteToRoomDialog user={invited.user} wording={friendWording} onClose={() => setInvited(null)} />}
    </Screen>
  );
}

/**
 * The input is controlled here, and the hook receives both the value and its setter, so it can
 * change the text itself. The form's handler serves the button as well as the keyboard's send key.
 */
function RequestForm() {
  const [username, setUsername] = useState('');
  const { canSubmit, submit } = useFriendRequestForm(useFriendActions(friendWording), username, setUsername);

  const send = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // The signal is given only for a request that can be sent, while submit is called in either
    // case and its promise is not awaited.
    if (canSubmit) haptic();
    void submit();
  };

  return (
    <form className={css.ask} onSubmit={send}>
      <TextField
        placeholder="username друга"
        aria-label="username друга"
        enterKeyHint="send"
        spellCheck={false}
        autoComplete="off"
        prefix={<Icon of={AtSign} size={20} />}
        suffix={
          <IconButton
            type="submit"
            look="main"
            icon={ArrowRight}
            label="Отправить заявку в друзья"
            disabled={!canSubmit}
          />
        }
        value={username}
        onChange={setUsername}
      />
    </form>
  );
}

/**
 * Imitates four friend rows while loading: a round 52-pixel placeholder, the size of the avatar in
 * FriendRow, and a name of varying width.
 */
function Skeletons() {
  // The widths are also the React keys, so they must differ from one another.
  return [38, 52, 30, 44].map((width) => (
    <div key={width} className={css.skeletons}>
      <Skeleton width={52} height={52} round />
      <Skeleton width={`${width}%`} />
    </div>
  ));
}
