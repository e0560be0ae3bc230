import { useId } from 'react';
import type { User } from '../../../protocol/records';
import { MIN_NEW_PASSWORD_LENGTH } from '../../core/crypto/secrets';
import { PasswordField } from '../../settings/account/PasswordField';
import { usePasswordForm } from '../../settings/account/usePasswordForm';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/kit/Sheet';
import { showNotice } from '../../widgets/notices/notices';
import { useSession } from '../../widgets/session/SessionProvider';
import { SettingsForm } from '../settings/SettingsForm';

/** A developer gives somebody a new password, for whom the old one is lost. */
export function DevPasswordSheet({ user, onClose }: { user: User; onClose: () => void }) {
  const session = useSession();
  const id = useId();
  const form = usePasswordForm(async (password) => {
    await session.devResetUserPassword(user.id, password);
    onClose();
    showNotice(`Пароль @${user.username} изменён. Все его сеансы завершены.`);
  }, 'Ошибка смены пароля пользователя');

  return (
    <Sheet
      open
      onClose={() => form.isBusy || onClose()}
      title={`Новый пароль @${user.username}`}
      foot={
        <PrimaryBtn type="submit" form={id} size="large" busy={form.isBusy}>
          {form.isBusy ? 'Сохранение…' : 'Сменить пароль'}
        </PrimaryBtn>
      }
    >
      <SettingsForm
        id={id}
        about="Старый пароль не нужен и не будет показан — сервер его не знает. Все сеансы пользователя будут завершены. Ключи групповых чатов ему автоматически передадут другие участники, но прежняя история личных сообщений станет недоступна для чтения."
        error={form.error}
        onSubmit={() => void form.submit()}
        data-qel-dev-password-modal="true"
      >
        <PasswordField
          autoFocus
          name="dev-new-password"
          placeholder={`Новый пароль (минимум ${MIN_NEW_PASSWORD_LENGTH} символов)`}
          autoComplete="new-password"
          value={form.password}
          onChange={form.setPassword}
        />
        <PasswordField
          name="dev-new-password-2"
          placeholder="Повторите новый пароль"
          autoComplete="new-password"
          value={form.repeated}
          onChange={form.setRepeated}
        />
      </SettingsForm>
    </Sheet>
  );
}
