/*
 * Puts the shared password change into a sheet. The button lies in the sheet's foot, outside the
 * form, and submits it through the common `id`.
 */
import { useId } from 'react';
import { MIN_NEW_PASSWORD_LENGTH } from '../../../protocol/crypto/secrets';
import { PasswordChangeFields, usePasswordChange } from '../../settings/account/passwordChange';
import { SettingsForm } from '../../settings/account/SettingsForm';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/panels/Sheet';

export function ChangePasswordSheet({ onClose }: { onClose: () => void }) {
  const id = useId();
  const form = usePasswordChange({
    changed: 'Пароль изменён. На других устройствах потребуется войти заново.',
    failed: 'Ошибка смены пароля',
  });

  // Closes only after a successful change. Otherwise the sheet stays, with the typed fields and
  // `form.error` in view.
  const submit = async () => {
    if (await form.submitPasswordChange()) onClose();
  };

  // While the change is being saved, requests to close are dropped, so that a failure still has a
  // place to appear.
  return (
    <Sheet
      open
      onClose={() => form.busy || onClose()}
      title="Смена пароля"
      foot={
        <PrimaryBtn type="submit" form={id} size="large" busy={form.busy}>
          {form.busy ? 'Сохранение…' : 'Сменить пароль'}
        </PrimaryBtn>
      }
    >
      <SettingsForm
        id={id}
        about={`Введите текущий пароль и задайте новый (минимум ${MIN_NEW_PASSWORD_LENGTH} символов). После сохранения все остальные сеансы на других устройствах будут завершены.`}
        error={form.error}
        onSubmit={submit}
        data-qel-change-password-form="true"
      >
        <PasswordChangeFields form={form} />
      </SettingsForm>
    </Sheet>
  );
}
