/*
 * Puts a sheet over the party room from which friends are called in. Friendships come from the
 * session store and are cut down to the accepted ones, then to those that fit the search text,
 * which is kept in the party's view state and not in the component. Each row gets just its user;
 * its button looks up in the party whether that user is inside or invited already. So a press only
 * calls watchParty, and the row changes once the party state does.
 */
import { Check, X } from 'lucide-react';
import { useId } from 'react';
import type { User } from '../../../../../protocol/records';
import { findPeople } from '../../../../people/findPeople';
import { FramedAvatar } from '../../../../widgets/avatar/FramedAvatar';
import { FilterField } from '../../../../widgets/fields/FilterField';
import { OneLine } from '../../../../widgets/format/OneLine';
import { Button } from '../../../../widgets/kit/Button';
import { Icon } from '../../../../widgets/kit/Icon';
import { IconButton } from '../../../../widgets/kit/IconButton';
import { Overlay } from '../../../../widgets/panels/Overlay';
import { Panel } from '../../../../widgets/panels/Panel';
import { useSessionState } from '../../../../widgets/session/SessionProvider';
import { useParty } from '../../useParty';
import { watchParty } from '../../watchParty';
import css from './InvitePanel.module.css';

/**
 * Stands outside the component, so the field gets the same function on every render. The text goes
 * round through the party's view state and comes back as the field's value.
 */
const setSearch = (inviteSearch: string) => watchParty.setView({ inviteSearch });

export function InvitePanel({ onClose }: { onClose: () => void }) {
  const friendships = useSessionState((state) => state.friends);
  const search = useParty((state) => state.inviteSearch);
  const titleId = useId();

  // The text about having no friends depends on this list, not on the found ones. With three
  // records, one of them not accepted, two remain; a search that fits neither still leaves the
  // field on screen, so that it can be cleared.
  const friends = friendships.filter(({ status }) => status === 'accepted');
  const found = findPeople(friends, search);

  return (
    <Overlay layer="sheet" className={css.backdrop} onClose={onClose}>
      <Panel className={css.panel} aria-labelledby={titleId} data-qel-wp-invite-panel="true">
        <header>
          <h2 id={titleId}>Пригласить друга в комнату</h2>
          <IconButton icon={X} label="Закрыть" onClick={onClose} />
        </header>
        {friends.length === 0 ? (
          <p>У вас пока нет друзей. Добавьте друзей во вкладке «Друзья».</p>
        ) : (
          <>
            <FilterField
              value={search}
              onChange={setSearch}
              placeholder="Поиск друга..."
              label="Поиск друга"
              clearLabel="Очистить поиск"
              data-qel-wp-invite-search="true"
            />
            {found.length === 0 && <p>Друзей по запросу «{search.trim()}» не найдено.</p>}
            <ul>
              {found.map(({ user }) => (
                <FriendRow key={user.id} friend={user} />
              ))}
            </ul>
          </>
        )}
      </Panel>
    </Overlay>
  );
}

function FriendRow({ friend }: { friend: User }) {
  return (
    <li>
      <FramedAvatar name={friend.displayName} url={friend.avatarUrl} size={30} />
      <span className={css.names}>
        <b>
          <OneLine text={friend.displayName} />
        </b>
        <small>
          <OneLine text={`@${friend.username}`} />
        </small>
      </span>
      <InviteButton userId={friend.id} />
    </li>
  );
}

function InviteButton({ userId }: { userId: string }) {
  // Without a party this and the next value are undefined, which counts as no.
  const isMember = useParty(({ party }) => party?.members.some((member) => member.userId === userId));
  const isInvited = useParty(({ party }) => party?.invitedUserIds.includes(userId));

  // Membership is asked first: a user who is in the members and still in invitedUserIds is shown
  // as inside, not as invited.
  if (isMember) {
    return (
      <span className={css.inside}>
        <Icon of={Check} size={16} />
        Внутри
      </span>
    );
  }
  if (isInvited) return <span className={css.invited}>Приглашён</span>;
  return (
    <Button size="small" data-qel-wp-invite-user={userId} onClick={() => watchParty.inviteFriendToParty(userId)}>
      Звать
    </Button>
  );
}
