/*
 * Gives a native button and a native select the same quiet look. Neither keeps state: the caller
 * passes the pressed state or the value and hears of changes through handlers.
 */
import { ChevronDown } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classes } from '../../widgets/kit/classes';
import css from './GhostButton.module.css';

interface GhostButtonProps extends ComponentProps<'button'> {
  danger?: boolean;
  /** For toggles. */
  pressed?: boolean;
}

/** Only words until it is pointed at, and raised while it is on. */
export function GhostButton({ danger, pressed, className, ...attributes }: GhostButtonProps) {
  // Without `pressed` the attribute is left out, so a plain button isn't announced as a toggle.
  // The caller's attributes can replace `type`, while its class is added to the built-in ones.
  return (
    <button
      type="button"
      aria-pressed={pressed}
      {...attributes}
      className={classes(css.quiet, 'qel-touch-area-coarse', danger && css.danger, className)}
    />
  );
}

/**
 * `onChange` hands over the chosen option's id instead of the event.
 */
interface ChoiceProps extends Omit<ComponentProps<'select'>, 'onChange' | 'children'> {
  label: string;
  options: readonly { id: string; label: string }[];
  onChange: (id: string) => void;
}

/** A short list to choose from, as wide as its value. */
export function Choice({ label, options, onChange, className, ...attributes }: ChoiceProps) {
  // The class goes to the wrapper, the other attributes to the select.
  return (
    <span className={classes(css.quiet, css.choice, className)}>
      <select {...attributes} aria-label={label} title={label} onChange={(event) => onChange(event.target.value)}>
        {options.map((option) => (
          <option key={option.id} value={option.id}>
            {option.label}
          </option>
        ))}
      </select>
      <ChevronDown size={14} aria-hidden="true" />
    </span>
  );
}
