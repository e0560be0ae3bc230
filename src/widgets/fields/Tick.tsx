import { Check } from 'lucide-react';
import { Icon } from '../kit/Icon';
import css from './Tick.module.css';

/** The mark of a chosen row. The row itself is the control and says `aria-checked`. */
export function Tick({ checked }: { checked: boolean }) {
  return (
    <span className={checked ? css.checked : css.tick} aria-hidden="true">
      {checked && <Icon of={Check} size={14} />}
    </span>
  );
}
