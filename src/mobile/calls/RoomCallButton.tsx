/*
 * Puts a call button with a counter into a chat. The button looks live when one is in this room's
 * call or when others are calling there, and its label tells the first case from the rest. Where
 * the press leads is up to onOpen.
 */
import { Phone } from 'lucide-react';
import { callersIn } from '../../../protocol/calls';
import type { Room } from '../../../protocol/records';
import { useVoice } from '../../calls/session/useVoice';
import { haptic } from '../../core/native/haptic';
import { Count } from '../../widgets/kit/Count';
import { classes } from '../../widgets/kit/classes';
import { IconButton } from '../../widgets/kit/IconButton';
import css from './RoomCallButton.module.css';

/** Leads from a chat into its call, and counts the people in a call that one has not joined. */
export function RoomCallButton({ room, onOpen }: { room: Room; onOpen: () => void }) {
  const isHere = useVoice(({ roomId }) => roomId === room.id);
  // With three callers this is 3 from outside and 0 once one is in the call, where isHere alone
  // keeps the button live.
  const people = isHere ? 0 : callersIn(room.voiceParticipants).length;
  const open = () => {
    haptic();
    onOpen();
  };
  return (
    <span className={css.place}>
      <IconButton
        icon={Phone}
        label={isHere ? 'Открыть звонок' : 'Голосовой звонок'}
        className={classes((isHere || people > 0) && css.live)}
        onClick={open}
      />
      <span className={css.count}>
        <Count value={people} size="small" tone="call" label="в звонке" />
      </span>
    </span>
  );
}
