/*
 * Shows a row that gives way to a password form and, after a successful change, comes back with a
 * banner for a few seconds. One `phase` value drives all of it. Cancelling leads from 'editing' to
 * 'closed', success leads to 'changed', and a timer leads from there to 'closed'. The form knows
 * nothing of the phases and reports through two callbacks.
 */
import { ChevronRight, CircleCheck, KeyRound } from 'lucide-react';
import { useEffect, useState } from 'react';
import { PasswordChangeFields, usePasswordChange } from '../../settings/account/passwordChange';
import { SettingsForm } from '../../settings/account/SettingsForm';
import { Button } from '../../widgets/kit/Button';
import { EmojiIcon } from '../../widgets/kit/EmojiIcon';
import { useFocusAfter } from '../../widgets/panels/useFocusAfter';
import css from './PasswordSetting.module.css';
import { SettingsRowButton } from './SettingsRow';

const BANNER_MS = 4000;

/** The row "Сменить пароль", which gives way to its form. */
export function PasswordSetting() {
  const [phase, setPhase] = useState<'closed' | 'editing' | 'changed'>('closed');
  // While the form is open the row's button is not mounted, so this ref has no element until the
  // phase leaves 'editing'.
  const row = useFocusAfter<HTMLButtonElement>(phase === 'editing');

  useEffect(() => {
    if (phase !== 'changed') return;
    const timer = setTimeout(() => setPhase('closed'), BANNER_MS);
    // The user can open the form again within the 4000 ms. The phase change then clears the timer;
    // without this the old one would set 'closed' and take the form away in the middle of typing.
    return () => clearTimeout(timer);
  }, [phase]);

  // This return has to stay below the hooks, which React needs to run in the same order on every
  // render.
  if (phase === 'editing')
    return <PasswordForm onCancel={() => setPhase('closed')} onChanged={() => setPhase('changed')} />;
  return (
    <>
      {phase === 'changed' && (
        <p role="status" className={css.banner}>
          <EmojiIcon text="✅ " icon={CircleCheck} />
          Пароль изменён. На других устройствах потребуется войти заново.
        </p>
      )}
      <SettingsRowButton
        ref={row}
        icon={KeyRound}
        title="Сменить пароль"
        arrow={ChevronRight}
        data-qel-open-change-password="true"
        onClick={() => setPhase('editing')}
      />
    </>
  );
}

function PasswordForm({ onCancel, onChanged }: { onCancel: () => void; onChanged: () => void }) {
  const form = usePasswordChange({ changed: 'Пароль успешно изменён', failed: 'Ошибка соединения с сервером' });

  const submit = async () => {
    // A falsy result leaves the form open, with `form.error` shown in it.
    if (await form.submitPasswordChange()) onChanged();
  };

  return (
    <div className={css.form}>
      <SettingsForm heading="Смена пароля" error={form.error} onSubmit={submit} data-qel-change-password-form="true">
        <PasswordChangeFields form={form} />
        <footer>
          <Button size="small" look="plain" disabled={form.busy} onClick={onCancel}>
            Отмена
          </Button>
          <Button size="small" look="primary" type="submit" busy={form.busy}>
            {form.busy ? 'Сохранение…' : 'Сменить пароль'}
          </Button>
        </footer>
      </SettingsForm>
    </div>
  );
}
