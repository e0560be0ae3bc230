import { Search, X } from 'lucide-react';
import { type ComponentProps, useRef } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/Icon';
import { IconButton } from '../kit/IconButton';
import css from './FilterField.module.css';
import { TextField } from './TextField';

interface FilterFieldProps extends Omit<ComponentProps<typeof TextField>, 'prefix' | 'ref' | 'size' | 'suffix'> {
  placeholder: string;
  /** For screen readers, where the placeholder won't do. */
  label?: string;
  clearLabel: string;
  /** The tooltip of that button, unless its label will do. */
  clearTitle?: string;
  size?: 'regular' | 'small';
}

/** A search field with a button that empties it. Other attributes go to the input. */
export function FilterField({
  label,
  clearLabel,
  clearTitle = clearLabel,
  size = 'regular',
  value,
  onChange,
  className,
  ...attributes
}: FilterFieldProps) {
  const input = useRef<HTMLInputElement>(null);
  // The button goes when it is pressed, and would take the focus and a phone's keyboard with it.
  const clear = () => {
    onChange('');
    input.current?.focus();
  };

  return (
    <TextField
      dir="auto"
      autoComplete="off"
      spellCheck={false}
      {...attributes}
      ref={input}
      className={classes(size === 'small' && css.small, className)}
      aria-label={label ?? attributes.placeholder}
      prefix={<Icon of={Search} size={20} />}
      suffix={value && <IconButton size="small" icon={X} label={clearLabel} title={clearTitle} onClick={clear} />}
      value={value}
      data-qel-stored={value}
      onChange={onChange}
    />
  );
}
