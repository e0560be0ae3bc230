/*
 * Shows a chip while one has joined a call that isInRoomCall accepts, and renders nothing
 * otherwise. A press gives haptic feedback and then calls onClick; the chip itself leaves the call
 * state alone.
 */
import { OnAirSign } from '../../calls/screens/OnAirSign';
import { isInRoomCall } from '../../calls/session/callState';
import { useVoice } from '../../calls/session/useVoice';
import { haptic } from '../../core/native/haptic';
import css from './OnAirChip.module.css';

/** Leads to the running call. */
export function OnAirChip({ onClick }: { onClick: () => void }) {
  const joined = useVoice((state) => state.joined && isInRoomCall(state));
  if (!joined) return null;
  const open = () => {
    haptic();
    onClick();
  };
  return (
    <button type="button" className={css.chip} onClick={open}>
      <OnAirSign />В звонке
    </button>
  );
}
