/*
 * Shows what a user sees outside a room: invitations, the form for a new room and the list of
 * active rooms. Invitations and rooms come from the party status, while the layout and the ids of
 * rooms being left come from the party store. Accepting an invitation and opening a listed room
 * both end in the same joinParty call. While invitations are waiting, their accept buttons are the
 * prominent ones and the form's button steps back.
 */
import { ArrowLeft, Film, Lock, Ticket } from 'lucide-react';
import { useEffect } from 'react';
import type { WatchPartyLobby } from '../../../../../protocol/media/party';
import { excerpt } from '../../../../core/tools/excerpt';
import { OneLine } from '../../../../widgets/format/OneLine';
import { Button } from '../../../../widgets/kit/Button';
import { classes } from '../../../../widgets/kit/classes';
import { EmojiIcon } from '../../../../widgets/kit/EmojiIcon';
import { Icon } from '../../../../widgets/kit/Icon';
import { GhostButton } from '../../../ui/GhostButton';
import { useParty } from '../../useParty';
import { usePartyStatus } from '../../usePartyStatus';
import { watchParty } from '../../watchParty';
import { StatusLine } from '../StatusLine';
import { NewPartyForm } from './NewPartyForm';
import css from './PartyLobby.module.css';

/**
 * The back button exists only when the caller passes onBackToChat, so leaving the prop out is how
 * a caller hides it.
 */
export function PartyLobby({ onBackToChat }: { onBackToChat?: () => void }) {
  // Read from the store and not passed as a prop, so the store must hold a measured layout before
  // this is mounted, or the first picture may be of the wrong arrangement.
  const compact = useParty((state) => state.isCompactLayout);
  const invites = usePartyStatus((status) => status.invites);
  const leavingIds = useParty((state) => state.leavingIds);
  // A room being left disappears at once, even while the status still lists it. With rooms a and b
  // and leavingIds holding b, only a is shown and the heading says 1. The filter stays outside the
  // selector because it makes a new array on every call.
  const rooms = usePartyStatus((status) => status.rooms).filter(({ id }) => !leavingIds.includes(id));
  // Matters only while no room is shown: it picks between the loading text and the hint to create
  // a room. A reload with rooms on screen leaves them in place.
  const isLoading = usePartyStatus((status) => status.lobbyLoading);

  // Passed directly as the effect, so it starts on mount, and a function it returns is run by
  // React on unmount. The empty list keeps it from starting again on each render.
  useEffect(watchParty.followLobby, []);

  return (
    <div className={classes(css.lobby, compact && css.compact)} data-qel-watch-party-lobby="true">
      {onBackToChat && (
        <GhostButton className={css.back} onClick={onBackToChat}>
          <Icon of={ArrowLeft} size={16} />
          Назад к чатам
        </GhostButton>
      )}
      <StatusLine className={css.status} />
      {invites.length > 0 && (
        <section data-qel-wp-invites="true">
          <header className={css.head}>
            <h2>Приглашения в комнаты ({invites.length})</h2>
          </header>
          {invites.map((invite) => (
            <Invitation key={invite.id} invite={invite} />
          ))}
        </section>
      )}
      <NewPartyForm compact={compact} isMainAction={invites.length === 0} />
      <section data-qel-wp-rooms-list="true">
        <header className={css.head}>
          <h2>Мои активные комнаты ({rooms.length})</h2>
          <Button size="small" look="plain" onClick={watchParty.loadPartyRooms}>
            Обновить
          </Button>
        </header>
        {rooms.length === 0 && (
          <p className={css.empty}>
            {isLoading ? 'Загрузка комнат...' : 'Пока нет активных комнат — создайте свою выше и пригласите друзей.'}
          </p>
        )}
        <ul>
          {rooms.map((room) => (
            <RoomRow key={room.id} room={room} />
          ))}
        </ul>
      </section>
    </div>
  );
}

/**
 * The host's name is shortened and set inside bdi, so a name written right to left does not
 * reorder the text around it. The lock appears only for host_only rooms.
 */
function Invitation({ invite }: { invite: WatchPartyLobby['invites'][number] }) {
  // The notice is cleared first and without waiting for the outcome of declining.
  const decline = () => {
    watchParty.clearSuccessNotice(); // it announces the invitation
    void watchParty.declineInvite(invite.id);
  };

  return (
    <article className={css.ticket}>
      <span className={css.stub}>
        <Icon of={Ticket} />
      </span>
      <div className={css.about}>
        <h3>
          <OneLine text={invite.name} />
        </h3>
        <p>
          Хост: <bdi>{excerpt(invite.hostName)}</bdi> • Участников: {invite.memberCount}
          {invite.controlMode === 'host_only' && (
            <>
              {' • '}
              <span className={css.locked}>
                <EmojiIcon text="🔒 " icon={Lock} />
                Только хост
              </span>
            </>
          )}
        </p>
      </div>
      <footer>
        <Button look="primary" data-qel-wp-accept-invite={invite.id} onClick={() => watchParty.joinParty(invite.id)}>
          Войти
        </Button>
        <GhostButton onClick={decline}>Отклонить</GhostButton>
      </footer>
    </article>
  );
}

/**
 * The row's title is the room's name; the track now playing, if there is one, is added after the
 * counts, shortened and isolated in the same way as a host's name.
 */
function RoomRow({ room }: { room: WatchPartyLobby['rooms'][number] }) {
  return (
    <li className={css.room}>
      <span className={classes(css.kind, room.currentTitle !== '' && css.playing)}>
        <Icon of={Film} size={20} />
      </span>
      <div className={css.about}>
        <h3>
          <OneLine text={room.name} />
        </h3>
        <p>
          Участников: {room.memberCount} • Треков: {room.queueCount}
          {room.currentTitle && (
            <>
              {' • '}
              <span className={css.playing}>
                Сейчас: <bdi>{excerpt(room.currentTitle)}</bdi>
              </span>
            </>
          )}
        </p>
      </div>
      <Button size="small" onClick={() => watchParty.joinParty(room.id)}>
        Открыть
      </Button>
    </li>
  );
}
