/*
 * Offers the friends who are not yet in the room and invites them one at a time. The friends come
 * from the session and the members from the store of `roomActions`; `findInvitable` combines them
 * and the search then narrows the result. Each candidate runs its own invitation, but all of them
 * share the drawer's error. Success is told in the sidebar's notice, in the same words as in the
 * friends section.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import type { Room, User } from '../../../protocol/records';
import type { RoomActions } from '../../chat/actions/roomActions';
import { excerpt } from '../../core/tools/excerpt';
import { findInvitable, findPeople } from '../../people/findPeople';
import { avatarOfUser, PersonRow } from '../../people/PersonRow';
import { FilterField } from '../../widgets/fields/FilterField';
import { Button } from '../../widgets/kit/Button';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { friendWording } from '../friends/useWideFriendActions';
import css from './sections.module.css';
import { type DrawerError, useDrawerAction } from './useDrawerError';

interface InviteFriendsProps {
  room: Room;
  roomActions: RoomActions;
  error: DrawerError;
}

export function InviteFriends(props: InviteFriendsProps) {
  const friends = useSessionState((state) => state.friends);
  const { phase, members } = useStore(props.roomActions.store);
  // Stays above the early return below, since hooks must run in the same order on every render.
  const [query, setQuery] = useState('');
  // Without the members, friends who are in the room already would be offered.
  if (phase !== 'ready') return null;

  // Kept apart from `found` to tell two empty cases apart. With no candidates the search field is
  // hidden and a line explains why; with three candidates and no match, the field stays and the
  // query is quoted.
  const candidates = findInvitable(friends, members);
  const found = findPeople(candidates, query);

  return (
    <section className={css.section}>
      <h3>Пригласить друга в беседу</h3>
      {candidates.length === 0 ? (
        <p className={css.nothing}>Все ваши друзья уже состоят в этой беседе (или список друзей пуст)</p>
      ) : (
        <>
          <FilterField
            size="small"
            label="Поиск друзей"
            placeholder="Поиск друзей по имени или @username..."
            clearLabel="Очистить поиск друзей"
            value={query}
            onChange={setQuery}
            data-qel-room-invite-search="true"
          />
          {found.length === 0 && <p className={css.nothing}>По запросу «{excerpt(query.trim())}» друзья не найдены</p>}
          <div className={css.candidates}>
            {found.map(({ user }) => (
              <Candidate key={user.id} user={user} {...props} />
            ))}
          </div>
        </>
      )}
    </section>
  );
}

function Candidate({ user, room, roomActions, error }: InviteFriendsProps & { user: User }) {
  const { openUserProfile, showSidebarNotice } = useFrame();
  // Called per row, so `busy` marks only the friend being invited and the other rows stay usable.
  const { busy, attempt } = useDrawerAction(error);
  const invite = () =>
    attempt(async () => {
      // The notice has to wait for this: if it rejects, the next line is skipped and `attempt` has
      // the failure texts instead.
      await roomActions.inviteFriendToRoom(user);
      showSidebarNotice(friendWording.invited(user, room));
    }, friendWording.invitationFailed);

  return (
    <PersonRow
      avatar={{ ...avatarOfUser(user), size: 36 }}
      name={user.displayName}
      about={`@${user.username}`}
      onClick={() => openUserProfile(user)}
      actions={
        <Button size="small" busy={busy} onClick={invite}>
          {busy ? 'Добавление...' : 'Пригласить'}
        </Button>
      }
    />
  );
}
