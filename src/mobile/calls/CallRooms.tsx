/*
 * Lists the rooms with people in a call and, below them, the voice channels, both filtered from
 * the session's rooms on each render. A press on a row or its button goes through one open
 * function to the caller, which decides what opens. Who is talking comes from each room's
 * voiceParticipants, while useVoice tells whether this device is in that call.
 */
import { Bot, Phone } from 'lucide-react';
import { callersIn } from '../../../protocol/calls';
import type { Room } from '../../../protocol/records';
import { OnAirSign } from '../../calls/screens/OnAirSign';
import { nameOf } from '../../calls/screens/participants';
import { useVoice } from '../../calls/session/useVoice';
import { haptic } from '../../core/native/haptic';
import { PersonRow } from '../../people/PersonRow';
import { Button } from '../../widgets/kit/Button';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { ListHead } from '../../widgets/kit/ListHead';
import { useSessionState } from '../../widgets/session/SessionProvider';
import css from './CallRooms.module.css';
import { faceOf } from './RoomFace';

interface CallRoomsProps {
  /** Opens the joined call, or another room's lobby. */
  onOpen: (room: Room) => void;
}

/** The running calls, then all voice channels. */
export function CallRooms({ onOpen }: CallRoomsProps) {
  const rooms = useSessionState((state) => state.rooms);
  // The two lists overlap on purpose of their filters: a text room with callers, an empty voice
  // channel and a busy one give two live calls and two channels, with the busy channel in both.
  const live = rooms.filter(({ voiceParticipants }) => callersIn(voiceParticipants).length > 0);
  const channels = rooms.filter(({ type }) => type === 'voice');
  // The haptic is given here, so LiveCall, which receives this function as onOpen, does not add
  // its own.
  const open = (room: Room) => {
    haptic();
    onOpen(room);
  };

  // The lists are separate arrays, so a room that stands in both can use its id as the key twice.
  // Each heading stays when its list is empty, with a note below it.
  return (
    <>
      <ListHead>
        <OnAirSign /> Идут прямо сейчас ({live.length})
      </ListHead>
      {live.length === 0 && <p className={css.note}>Сейчас никто не говорит в голосовых комнатах</p>}
      {live.map((room) => (
        <LiveCall key={room.id} room={room} onOpen={open} />
      ))}
      <ListHead>Все голосовые каналы ({channels.length})</ListHead>
      {channels.length === 0 && (
        <p className={css.note}>Нет постоянных голосовых каналов. Создайте канал во вкладке Чаты.</p>
      )}
      {channels.map((room) => (
        <PersonRow
          key={room.id}
          avatar={{ ...faceOf(room), size: 46 }}
          name={room.displayName}
          about={callersIn(room.voiceParticipants).length > 0 ? <OnAir room={room} /> : 'Голосовой канал'}
          onClick={() => open(room)}
          actions={
            <IconButton
              icon={Phone}
              look="raised"
              className={css.key}
              label={`Открыть канал ${room.displayName}`}
              title="Открыть голосовой канал"
              onClick={() => open(room)}
            />
          }
        />
      ))}
    </>
  );
}

function LiveCall({ room, onOpen }: { room: Room; onOpen: (room: Room) => void }) {
  // Both parts are needed: while still connecting, or when joined to another room, the button
  // offers to enter.
  const isHere = useVoice(({ joined, roomId }) => joined && roomId === room.id);
  // The row and the button do the same thing, and isHere changes the button's look and wording
  // alone. The names come from the full voiceParticipants, bots included, while OnAir counts what
  // callersIn returns, so the two need not match. A person without a socketId is keyed by userId,
  // and a muted one is not highlighted even if speaking is set.
  return (
    <article className={css.live}>
      <PersonRow
        avatar={{ ...faceOf(room), size: 48 }}
        name={room.displayName}
        about={<OnAir room={room} />}
        onClick={() => onOpen(room)}
        actions={
          <Button size="small" look={isHere ? 'call' : 'invite'} icon={Phone} onClick={() => onOpen(room)}>
            {isHere ? 'Развернуть' : 'Войти'}
          </Button>
        }
      />
      <ul className={css.talkers}>
        {room.voiceParticipants.map((person) => (
          <li
            key={person.socketId || person.userId}
            className={classes(css.talker, person.speaking && !person.muted && css.speaking)}
          >
            <span className="qel-one-line">{nameOf(person)}</span>
            {person.isBot && <Icon of={Bot} size={14} />}
          </li>
        ))}
      </ul>
    </article>
  );
}

/**
 * Both lists use this line, so a channel shows the same number in each.
 */
function OnAir({ room }: { room: Room }) {
  return <span className={css.onAir}>В эфире: {callersIn(room.voiceParticipants).length} чел.</span>;
}
