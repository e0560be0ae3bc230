/*
 * Lays out the friends section: the form for a new request, the pending requests in both
 * directions, then the list of friends. The typed username and the filter belong to the caller and
 * come in as `fields`, so they outlast this component, while friends, requests and the loading
 * phase are read from the session. Requests show in any phase, but the list waits for 'ready'.
 * Both text fields write back through `setFields` with an updater, so neither overwrites the
 * other.
 */
import { type Dispatch, type FormEvent, type SetStateAction, useId, useState } from 'react';
import type { User } from '../../../protocol/records';
import { filterPeople } from '../../people/findPeople';
import { useFriendRequestForm } from '../../people/useFriendRequestForm';
import { InviteToRoomDialog } from '../../rooms/InviteToRoomDialog';
import { FilterField } from '../../widgets/fields/FilterField';
import { TextField } from '../../widgets/fields/TextField';
import { Button } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { LoadingRows } from '../sidebar/LoadingRows';
import { FriendRow, IncomingRequestRow, OutgoingRequestRow } from './FriendRows';
import css from './FriendsSection.module.css';
import { useWideFriendActions, useWideFriendWording } from './useWideFriendActions';

interface FriendsFields {
  username: string;
  filter: string;
}

interface FriendsSectionProps {
  fields: FriendsFields;
  setFields: Dispatch<SetStateAction<FriendsFields>>;
}

export function FriendsSection({ fields, setFields }: FriendsSectionProps) {
  // Serves as the retry of the error line when the phase is 'failed'.
  const { refresh } = useSession();
  const phase = useSessionState(({ friendsPhase }) => friendsPhase);
  const incoming = useSessionState((state) => state.incoming);
  const outgoing = useSessionState((state) => state.outgoing);
  // Takes a function of the latest text, not a new text, so a change made after a wait still sees
  // what was typed meanwhile. The spread keeps the filter: with username 'an' and filter 'li', the
  // change `() => 'ann'` leaves username 'ann' and filter 'li'.
  const changeUsername = (change: (latest: string) => string) =>
    setFields((now) => ({ ...now, username: change(now.username) }));

  return (
    <div className={css.section}>
      <RequestForm username={fields.username} onChange={changeUsername} />
      {incoming.length > 0 && (
        <section>
          <h2>Входящие заявки в друзья ({incoming.length})</h2>
          <ul>
            {incoming.map((request) => (
              <IncomingRequestRow key={request.friendshipId} friendship={request} />
            ))}
          </ul>
        </section>
      )}
      {outgoing.length > 0 && (
        <section>
          <h2>Отправленные запросы ({outgoing.length})</h2>
          <ul>
            {outgoing.map((request) => (
              <OutgoingRequestRow key={request.friendshipId} friendship={request} />
            ))}
          </ul>
        </section>
      )}
      {phase === 'loading' && <LoadingRows />}
      {phase === 'failed' && <ErrorLine onRetry={refresh}>Не удалось загрузить друзей</ErrorLine>}
      {phase === 'ready' && (
        <FriendList filter={fields.filter} onFilter={(filter) => setFields((now) => ({ ...now, filter }))} />
      )}
    </div>
  );
}

interface RequestFormProps {
  username: string;
  /**
   * Receives a function from the latest username to the next one. Typing ignores the argument and
   * passes a function that returns the new text.
   */
  onChange: (change: (latest: string) => string) => void;
}

function RequestForm({ username, onChange }: RequestFormProps) {
  // The form keeps no copy of the username. The hook gets the current text along with `onChange`,
  // so typing and the hook's own changes take the same path to the caller's state.
  const { canSubmit, submit } = useFriendRequestForm(useWideFriendActions(), username, onChange);
  const fieldId = useId();

  const send = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    void submit();
  };

  return (
    <form className={css.request} onSubmit={send}>
      <label htmlFor={fieldId}>Добавить друга по @username</label>
      <TextField
        id={fieldId}
        className={css.username}
        placeholder="username друга"
        autoComplete="off"
        spellCheck={false}
        prefix={<span aria-hidden="true">@</span>}
        suffix={
          <Button type="submit" size="small" look="primary" disabled={!canSubmit}>
            Запрос
          </Button>
        }
        value={username}
        onChange={(text) => onChange(() => text)}
      />
    </form>
  );
}

/**
 * Mounted only in the 'ready' phase, so leaving that phase closes an open invitation, while the
 * filter survives in the caller's fields. Having no friends and finding no match are separate
 * cases: the first hides the filter field, the second keeps it so that the text can be changed.
 */
function FriendList({ filter, onFilter }: { filter: string; onFilter: (text: string) => void }) {
  const friends = useSessionState((state) => state.friends);
  const wording = useWideFriendWording();
  // The friend being invited, or null while no dialog is open. It is kept here and not in a row,
  // so the dialog stays when the filter hides that friend. The setter goes to `FriendRow` as it
  // is, because its identity never changes and the row's `memo` relies on that.
  const [invitee, setInvitee] = useState<User | null>(null);
  const found = filterPeople(friends, filter);

  return (
    <section>
      <h2>Мои друзья ({friends.length})</h2>
      {friends.length === 0 ? (
        <p className={css.nothing}>
          У вас пока нет добавленных друзей. Отправьте запрос по <b>@username</b> выше!
        </p>
      ) : (
        <>
          <FilterField
            size="small"
            className={css.filter}
            placeholder="Поиск среди друзей..."
            clearLabel="Очистить фильтр друзей"
            data-qel-friends-search="true"
            value={filter}
            onChange={onFilter}
          />
          {found.length === 0 && <p className={css.nothing}>По запросу «{filter}» друзья не найдены</p>}
          <ul>
            {found.map((friendship) => (
              <FriendRow key={friendship.friendshipId} friendship={friendship} onInvite={setInvitee} />
            ))}
          </ul>
        </>
      )}
      {invitee && <InviteToRoomDialog user={invitee} wording={wording} onClose={() => setInvitee(null)} />}
    </section>
  );
}
