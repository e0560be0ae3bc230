import { useId, useState } from 'react';
import { MIN_NEW_PASSWORD_LENGTH } from '../../core/crypto/secrets';
import { PasswordField } from '../../settings/account/PasswordField';
import { usePasswordForm } from '../../settings/account/usePasswordForm';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/kit/Sheet';
import { showNotice } from '../../widgets/notices/notices';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { SettingsForm } from './SettingsForm';

export function ChangePasswordSheet({ onClose }: { onClose: () => void }) {
  const session = useSession();
  const username = useSessionState(({ user }) => user?.username);
  const id = useId();
  const [current, setCurrent] = useState('');
  const form = usePasswordForm(async (password) => {
    await session.changePassword(current, password);
    onClose();
    showNotice('Пароль изменён. На других устройствах потребуется войти заново.');
  }, 'Ошибка смены пароля');

  return (
    <Sheet
      open
      onClose={() => form.isBusy || onClose()}
      title="Смена пароля"
      foot={
        <PrimaryBtn type="submit" form={id} size="large" busy={form.isBusy}>
          {form.isBusy ? 'Сохранение…' : 'Сменить пароль'}
        </PrimaryBtn>
      }
    >
      <SettingsForm
        id={id}
        about={`Введите текущий пароль и задайте новый (минимум ${MIN_NEW_PASSWORD_LENGTH} символов). После сохранения все остальные сеансы на других устройствах будут завершены.`}
        error={form.error}
        onSubmit={() => void form.submit(current ? null : 'Введите текущий пароль')}
        data-qel-change-password-form="true"
      >
        {/* Tells password managers whose password changes. */}
        <input hidden readOnly autoComplete="username" value={username} />
        <PasswordField
          autoFocus
          name="old-password"
          placeholder="Текущий пароль"
          autoComplete="current-password"
          value={current}
          onChange={setCurrent}
        />
        <PasswordField
          name="new-password"
          placeholder={`Новый пароль (минимум ${MIN_NEW_PASSWORD_LENGTH} символов)`}
          autoComplete="new-password"
          value={form.password}
          onChange={form.setPassword}
        />
        <PasswordField
          name="new-password-2"
          placeholder="Повторите новый пароль"
          autoComplete="new-password"
          value={form.repeated}
          onChange={form.setRepeated}
        />
      </SettingsForm>
    </Sheet>
  );
}
