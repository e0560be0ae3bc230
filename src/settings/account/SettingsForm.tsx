import type { FormEvent, ReactNode } from 'react';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import css from './SettingsForm.module.css';

interface SettingsFormProps {
  /** For the `form` attribute of the button in the foot of the sheet or dialog. */
  id?: string;
  heading?: string;
  about?: string;
  error?: string;
  onSubmit: () => void;
  children: ReactNode;
}

/** A short form: what it is about, what went wrong, the fields. */
export function SettingsForm({ id, heading, about, error, onSubmit, children, ...attributes }: SettingsFormProps) {
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit();
  };
  return (
    <form {...attributes} id={id} className={css.form} onSubmit={submit} noValidate>
      {heading && <h4>{heading}</h4>}
      {about && <p>{about}</p>}
      {error && <ErrorLine>{error}</ErrorLine>}
      {children}
    </form>
  );
}
