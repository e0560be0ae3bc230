/*
 * Lets a developer set a new password for another account. One hook result supplies the fields,
 * the error, the busy state and the submission, so the form and the button in the sheet's foot
 * show the same progress. The sheet ignores its own close request while a change is being saved.
 */
import { useId } from 'react';
import type { User } from '../../../protocol/records';
import { SettingsForm } from '../../settings/account/SettingsForm';
import { DevPasswordFields, PASSWORD_RESET_WARNING, useDevPasswordReset } from '../../settings/developer/passwordReset';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/panels/Sheet';

export function DevPasswordSheet({ user, onClose }: { user: User; onClose: () => void }) {
  // The button is rendered outside the form element, and this shared id is what makes it submit
  // that form.
  const id = useId();
  const form = useDevPasswordReset(user, 'Ошибка смены пароля пользователя');

  const submit = async () => {
    // A falsy result leaves the sheet open, with the entered form still there.
    if (await form.submitDevPasswordReset()) onClose();
  };

  return (
    <Sheet
      open
      onClose={() => form.busy || onClose()}
      title={`Новый пароль @${user.username}`}
      foot={
        <PrimaryBtn type="submit" form={id} size="large" busy={form.busy}>
          {form.busy ? 'Сохранение…' : 'Сменить пароль'}
        </PrimaryBtn>
      }
    >
      <SettingsForm
        id={id}
        about={PASSWORD_RESET_WARNING}
        error={form.error}
        onSubmit={submit}
        data-qel-dev-password-modal="true"
      >
        <DevPasswordFields form={form} />
      </SettingsForm>
    </Sheet>
  );
}
