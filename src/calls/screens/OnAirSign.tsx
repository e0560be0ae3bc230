import { Radio } from 'lucide-react';
import { Icon } from '../../widgets/kit/Icon';
import css from './OnAirSign.module.css';

/** Voices are going out right now. */
export function OnAirSign() {
  return (
    <span className={css.sign}>
      <Icon of={Radio} size={16} />
    </span>
  );
}
