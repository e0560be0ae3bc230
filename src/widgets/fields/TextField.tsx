import { type ComponentProps, type KeyboardEvent, type ReactNode, useId } from 'react';
import { classes } from '../kit/classes';
import css from './TextField.module.css';

interface TextFieldProps extends Omit<ComponentProps<'input'>, 'onChange' | 'prefix' | 'value'> {
  value: string;
  /** Receives the new text. */
  onChange: (text: string) => void;
  prefix?: ReactNode;
  suffix?: ReactNode;
  /** Every Enter, also one that ends a text composition: callers who mind look at their own event. */
  onEnter?: () => void;
  invalid?: boolean;
}

/** A sunk pill with one line of text. Name it with `aria-label`, or with a `FieldLabel` and `id`. */
export function TextField({
  value,
  onChange,
  prefix,
  suffix,
  onEnter,
  onKeyDown,
  invalid,
  type = 'text',
  id,
  className,
  ...attributes
}: TextFieldProps) {
  const ownId = useId();
  const inputId = id ?? ownId;

  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    onKeyDown?.(event);
    if (event.key === 'Enter') onEnter?.();
  };

  return (
    <div className={classes(css.field, invalid && css.invalid, className)}>
      {prefix && (
        <label htmlFor={inputId} className={css.prefix}>
          {prefix}
        </label>
      )}
      <input
        autoCapitalize="off"
        autoCorrect="off"
        {...attributes}
        id={inputId}
        type={type}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={handleKey}
        aria-invalid={invalid || undefined}
      />
      {suffix}
    </div>
  );
}
