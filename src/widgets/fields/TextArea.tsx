import type { ComponentProps } from 'react';
import { classes } from '../kit/classes';
import css from './TextArea.module.css';

interface TextAreaProps extends Omit<ComponentProps<'textarea'>, 'onChange' | 'value'> {
  value: string;
  /** Receives the new text. */
  onChange: (text: string) => void;
}

/** A sunk box for several lines of text. Name it with `aria-label`, or with a `FieldLabel` and `id`. */
export function TextArea({ onChange, className, ...attributes }: TextAreaProps) {
  return (
    <textarea
      {...attributes}
      className={classes(css.area, className)}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}
