/*
 * Lets the user type a server address and switch the session to it. The text is local state that
 * begins with the stored address; submitting passes it to session.changeServer, whose outcome
 * chooses the notice. A failure shows in the form and leaves the text for correction. During the
 * request the field is read-only, so the address shown remains the one being tried.
 */
import { Server } from 'lucide-react';
import { useId, useState } from 'react';
import type { Layout } from '../../core/layoutChoice';
import { FieldLabel } from '../../widgets/fields/FieldLabel';
import { TextField } from '../../widgets/fields/TextField';
import { Button } from '../../widgets/kit/Button';
import { Icon } from '../../widgets/kit/Icon';
import { showNotice } from '../../widgets/notices/notices';
import { useAction } from '../../widgets/notices/useAction';
import { useForLayout, useSession } from '../../widgets/session/SessionProvider';
import { SettingsForm } from '../account/SettingsForm';
import css from './ServerAddressForm.module.css';

/**
 * Where the label is missing, as in compact, the field gets an aria-label instead.
 */
const WORDING: Record<Layout, { label?: string; placeholder: string }> = {
  compact: { placeholder: 'https://...' },
  wide: { label: 'Адрес сервера подключения:', placeholder: 'https://qel.example.com' },
};

interface ServerAddressFormProps {
  autoFocus?: boolean;
  /**
   * Called after any outcome that didn't fail, an unchanged address included.
   */
  onSaved?: () => void;
}

/** Typing stores nothing; saving does, if a server answers there. */
export function ServerAddressForm({ autoFocus, onSaved }: ServerAddressFormProps) {
  const id = useId();
  const session = useSession();
  const wording = useForLayout(WORDING);
  // The function itself is passed, and React uses its result for the first render only. A later
  // change of the stored address doesn't replace what is being typed.
  const [address, setAddress] = useState(session.environment.server.getServerUrl);
  const { busy, error, attempt } = useAction('inline');

  const save = async () => {
    const isSaved = await attempt(async () => {
      // A rejection here skips both notices, and isSaved is then falsy, so onSaved isn't called.
      const outcome = await session.changeServer(address);
      // After a sign-out the sign-in screen shows its own notice.
      if (outcome === 'reconnecting') showNotice('Адрес сервера обновлён, переподключение…', 'success');
      // Saving the address already in use still gets a confirmation, without a word of
      // reconnecting.
      if (outcome === 'unchanged') showNotice('Адрес сервера сохранён', 'success');
    }, 'Не удалось сохранить адрес сервера');
    if (isSaved) onSaved?.();
  };

  return (
    <SettingsForm error={error} onSubmit={save}>
      {wording.label && <FieldLabel htmlFor={id}>{wording.label}</FieldLabel>}
      <div className={css.line}>
        <TextField
          id={id}
          autoFocus={autoFocus}
          type="url"
          enterKeyHint="done"
          placeholder={wording.placeholder}
          aria-label={wording.label ? undefined : 'Адрес сервера'}
          prefix={<Icon of={Server} size={20} />}
          invalid={error !== ''}
          readOnly={busy}
          value={address}
          data-qel-stored={session.environment.server.getServerUrl()}
          onChange={setAddress}
        />
        <Button look="primary" type="submit" busy={busy}>
          Сохранить
        </Button>
      </div>
    </SettingsForm>
  );
}
