/*
 * A password input with a lock icon, whose placeholder is also its accessible name.
 */
import { Lock } from 'lucide-react';
import type { ComponentProps } from 'react';
import { TextField } from '../../widgets/fields/TextField';
import { Icon } from '../../widgets/kit/Icon';

interface PasswordFieldProps extends ComponentProps<typeof TextField> {
  placeholder: string;
  /** Its `data-qel-field` mark. */
  name: string;
}

/**
 * The caller's props are spread first, so they can't replace the `type`, `aria-label` or `prefix`
 * set here.
 */
export function PasswordField({ placeholder, name, ...field }: PasswordFieldProps) {
  return (
    <TextField
      {...field}
      type="password"
      placeholder={placeholder}
      aria-label={placeholder}
      prefix={<Icon of={Lock} size={20} />}
      data-qel-field={name}
    />
  );
}
