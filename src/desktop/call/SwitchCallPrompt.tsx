/*
 * Tells the person which call they are in now and offers to switch to this room's call or go back.
 * The current call is looked up first among rooms, then in the party status, and the frame carries
 * out the chosen step.
 */
import { Volume2 } from 'lucide-react';
import { callersIn } from '../../../protocol/calls';
import type { Room } from '../../../protocol/records';
import { useCallRoom } from '../../calls/session/useVoice';
import { usePartyStatus } from '../../media/party/usePartyStatus';
import { Button } from '../../widgets/kit/Button';
import { Notice } from '../../widgets/kit/Notice';
import { useFrame } from '../frame';
import css from './SwitchCallPrompt.module.css';

/** Stands for a voice channel's call view while this device is in another room's call, or in a party's. */
export function SwitchCallPrompt({ room }: { room: Room }) {
  const { go, joinCall } = useFrame();
  const callRoom = useCallRoom();
  const partyName = usePartyStatus(({ summary }) => summary?.name);
  // A room's call comes before a party. `??` passes over null and undefined only, so an empty
  // display name would be kept.
  const callName = callRoom?.displayName ?? partyName;
  // In neither a call nor a party there is nothing to leave. The return comes after the hooks,
  // which must run in the same order at each render.
  if (callName === undefined) return null;

  // The button for going back needs a room to open, so in a party only the switch is offered.
  return (
    <div className={css.prompt}>
      <Notice icon={Volume2} title={room.displayName}>
        Вы сейчас подключены к каналу «<bdi>{callName}</bdi>». Участников в «<bdi>{room.displayName}</bdi>
        »: {callersIn(room.voiceParticipants).length}.
      </Notice>
      <div className={css.choices}>
        {callRoom && (
          <Button onClick={() => go({ kind: 'openRoom', roomId: callRoom.id })}>Вернуться в текущий звонок</Button>
        )}
        <Button look="call" onClick={() => joinCall(room.id)}>
          Переключиться сюда
        </Button>
      </div>
    </div>
  );
}
