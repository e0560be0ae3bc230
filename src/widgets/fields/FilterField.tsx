import { Search, X } from 'lucide-react';
import { type KeyboardEventHandler, useRef } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/Icon';
import { IconButton } from '../kit/IconButton';
import css from './FilterField.module.css';
import { TextField } from './TextField';

interface FilterFieldProps {
  placeholder: string;
  /** For screen readers, where the placeholder won't do. */
  label?: string;
  clearLabel: string;
  value: string;
  onChange: (text: string) => void;
  onKeyDown?: KeyboardEventHandler;
  className?: string;
}

/** A search field with a button that empties it. Other attributes go to the input. */
export function FilterField({
  placeholder,
  label = placeholder,
  clearLabel,
  value,
  onChange,
  className,
  ...attributes
}: FilterFieldProps) {
  const input = useRef<HTMLInputElement>(null);
  const clear = () => {
    onChange('');
    input.current?.focus();
  };

  return (
    <TextField
      {...attributes}
      ref={input}
      className={classes(css.field, className)}
      dir="auto"
      autoComplete="off"
      spellCheck={false}
      placeholder={placeholder}
      aria-label={label}
      prefix={<Icon of={Search} size={20} />}
      suffix={value && <IconButton size="small" icon={X} label={clearLabel} onClick={clear} />}
      value={value}
      onChange={onChange}
    />
  );
}
