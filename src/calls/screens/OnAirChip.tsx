/*
 * Renders a button only while the call's state says `joined`, so a call that is still connecting
 * does not show it. A press gives haptic feedback before the caller's handler runs.
 */
import { haptic } from '../../core/native/haptic';
import { useVoice } from '../session/useVoice';
import css from './OnAirChip.module.css';
import { OnAirSign } from './OnAirSign';

/** Leads to the running call. */
export function OnAirChip({ onClick }: { onClick: () => void }) {
  const joined = useVoice((state) => state.joined);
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
