/*
 * Joins two sources in one button: the call session tells whether the user is in this room's call,
 * the navigation whether its view is expanded.
 */
import { Phone } from 'lucide-react';
import { callersIn } from '../../../protocol/calls';
import type { Room } from '../../../protocol/records';
import { useVoice } from '../../calls/session/useVoice';
import { Count } from '../../widgets/kit/Count';
import { classes } from '../../widgets/kit/classes';
import { IconButton } from '../../widgets/kit/IconButton';
import { useFrame, useNavigation } from '../frame';
import css from './CallButton.module.css';

/** In a chat's header: joins its call, and from then on shows or hides the call view. */
export function CallButton({ room }: { room: Room }) {
  const { go, joinCall } = useFrame();
  const isInCall = useVoice(({ roomId }) => roomId === room.id);
  const isExpanded = useNavigation(({ expandedCallRoomId }) => expandedCallRoomId === room.id);
  const count = callersIn(room.voiceParticipants).length;

  // The first press only joins and sends no `expandCall` of its own. Later ones switch between
  // expanding and collapsing.
  const press = () => {
    if (!isInCall) joinCall(room.id);
    else go(isExpanded ? { kind: 'collapseCall' } : { kind: 'expandCall', roomId: room.id });
  };

  // Being joined outranks an ongoing call in the styling, and an empty call gets neither class.
  // `aria-expanded` is absent before joining, as the button doesn't unfold anything yet.
  return (
    <span className={classes(css.call, isInCall ? css.joined : count > 0 && css.ongoing)}>
      <IconButton
        icon={Phone}
        label="Голосовой звонок"
        title="Начать или присоединиться к звонку"
        aria-expanded={isInCall ? isExpanded : undefined}
        data-qel-desktop-call-btn="true"
        onClick={press}
      />
      <Count value={count} label="в звонке" size="small" tone="call" />
    </span>
  );
}
