/*
 * Previews a room's call: its name, the number of callers, and a row with the status of each
 * participant. Everything is drawn from the room passed in, without reading the voice session, so
 * it works for a call one has not joined. Joining and closing are left to the callbacks.
 */
import { Bot, Phone, Users } from 'lucide-react';
import { callersIn } from '../../../protocol/calls';
import type { Room, VoiceParticipant } from '../../../protocol/records';
import { describeBot, nameOf } from '../../calls/screens/participants';
import { Avatar } from '../../widgets/avatar/Avatar';
import { Button } from '../../widgets/kit/Button';
import { Icon } from '../../widgets/kit/Icon';
import { ListHead } from '../../widgets/kit/ListHead';
import { Sheet } from '../../widgets/panels/Sheet';
import { describeInCall } from './ParticipantTile';
import { RoomFace } from './RoomFace';
import css from './VoiceLobbySheet.module.css';

interface VoiceLobbySheetProps {
  room: Room;
  /**
   * The sheet does not close itself after this call; whoever shows it has to take it away.
   */
  onJoin: () => void;
  onClose: () => void;
}

/** Shows who is in a call before joining it. It opens no microphone. */
export function VoiceLobbySheet({ room, onJoin, onClose }: VoiceLobbySheetProps) {
  // The rows list every participant, while the figure above them counts what callersIn returns, so
  // the two may differ. The choice between the rows and the microphone note depends on the full
  // list, not on the count.
  const people = room.voiceParticipants;
  const callers = callersIn(people).length;
  return (
    <Sheet
      open
      onClose={onClose}
      title={room.displayName || 'Голосовой канал'}
      data-qel-voice-lobby="true"
      foot={
        <Button look="call" size="large" icon={Phone} data-qel-voice-lobby-join="true" onClick={onJoin}>
          Подключиться к голосу
        </Button>
      }
    >
      <div className={css.row}>
        <RoomFace room={room} size={48} />
        <div className={css.words}>
          <b>{room.displayName}</b>
          <span>
            <Icon of={Users} size={16} />
            {callers > 0 ? `Участников в канале: ${callers}` : 'В канале пока никого нет'}
          </span>
        </div>
      </div>
      {people.length > 0 ? (
        <>
          <ListHead>Сейчас в эфире</ListHead>
          {people.map((person) => (
            <PersonInCall key={person.socketId || person.userId} person={person} />
          ))}
        </>
      ) : (
        <p className={css.note}>Микрофон подключится только после нажатия кнопки ниже.</p>
      )}
    </Sheet>
  );
}

function PersonInCall({ person }: { person: VoiceParticipant }) {
  const { avatarUrl, frameId, speaking, muted, username, isBot } = person;
  const name = nameOf(person);
  // A speaking flag on a muted person is ignored: speaking true with muted true gives a still
  // avatar and the plain status style. The status text gets the unchanged person, because
  // describeInCall checks the mute before speech by itself.
  const isSpeaking = speaking && !muted;
  return (
    <div className={css.row}>
      <Avatar
        url={avatarUrl}
        name={name}
        icon={isBot && <Icon of={Bot} />}
        frameId={frameId}
        size={36}
        speaking={isSpeaking}
      />
      <div className={css.words}>
        <b>{name}</b>
        <span>{isBot ? 'AI-бот' : `@${username}`}</span>
      </div>
      <span className={isSpeaking ? css.speaking : css.state}>
        {isBot ? describeBot(person) : describeInCall(person, 'Говорит')}
      </span>
    </div>
  );
}
