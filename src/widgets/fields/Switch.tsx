import type { ReactNode } from 'react';
import css from './Switch.module.css';

interface SwitchProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  label: string;
  hint?: ReactNode;
  /** Only the control: its label stands elsewhere on the screen and is read aloud. */
  bare?: boolean;
  disabled?: boolean;
}

/** On or off. It is pressed anywhere on its line. */
export function Switch({ checked, onChange, label, hint, bare, disabled, ...attributes }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      {...attributes}
      aria-checked={checked}
      aria-label={bare ? label : undefined}
      disabled={disabled}
      className={bare ? css.bare : css.row}
      onClick={() => onChange(!checked)}
    >
      {!bare && (
        <span>
          <span className={css.label}>{label}</span>
          {hint && <small>{hint}</small>}
        </span>
      )}
      <span className={css.switch} />
    </button>
  );
}
