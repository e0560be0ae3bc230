import type { FormEvent, ReactNode } from 'react';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import css from './SettingsForm.module.css';

interface SettingsFormProps {
  /** For the `form` attribute of the button in the sheet's foot. */
  id: string;
  about?: string;
  error?: string;
  onSubmit: () => void;
  children: ReactNode;
}

/** The body of a sheet in which something is typed: what it is about, what went wrong, the fields. */
export function SettingsForm({ id, about, error, onSubmit, children, ...attributes }: SettingsFormProps) {
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit();
  };
  return (
    <form {...attributes} id={id} className={css.form} onSubmit={submit} noValidate>
      {about && <p>{about}</p>}
      {error && <ErrorLine>{error}</ErrorLine>}
      {children}
    </form>
  );
}
