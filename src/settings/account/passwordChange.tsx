import { useState } from 'react';
import { Failure, type FailureTexts } from '../../core/failure';
import { showNotice } from '../../widgets/notices/notices';
import { useAction } from '../../widgets/notices/useAction';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { NewPasswordFields, useNewPassword } from './newPassword';
import { PasswordField } from './PasswordField';

interface PasswordChangeWording {
  changed: string;
  failed: FailureTexts;
}

/** The form that changes one's own password. After a failure the fields keep what was typed. */
export function usePasswordChange({ changed, failed }: PasswordChangeWording) {
  const session = useSession();
  const [current, setCurrent] = useState('');
  const newPassword = useNewPassword();
  const { busy, error, attempt } = useAction('inline');

  /** Resolves to whether the password was changed and the form is still open. */
  const submitPasswordChange = () =>
    attempt(async () => {
      if (!current) throw new Failure('Введите текущий пароль');
      await session.changePassword(current, newPassword.readValid());
      showNotice(changed, 'success');
    }, failed);

  return { current, setCurrent, newPassword, busy, error, submitPasswordChange };
}

export function PasswordChangeFields({ form }: { form: ReturnType<typeof usePasswordChange> }) {
  const username = useSessionState(({ user }) => user?.username);
  return (
    <>
      {/* Password managers read from this field whose password changes. */}
      <input hidden readOnly autoComplete="username" value={username} />
      <PasswordField
        autoFocus
        name="old-password"
        placeholder="Текущий пароль"
        autoComplete="current-password"
        value={form.current}
        onChange={form.setCurrent}
      />
      <NewPasswordFields name="new-password" value={form.newPassword} />
    </>
  );
}
