import { KeyRound } from 'lucide-react';
import { useId } from 'react';
import type { User } from '../../../../protocol/records';
import { SettingsForm } from '../../../settings/account/SettingsForm';
import {
  DevPasswordFields,
  PASSWORD_RESET_WARNING,
  useDevPasswordReset,
} from '../../../settings/developer/passwordReset';
import { Button } from '../../../widgets/kit/Button';
import { useEscapeHandler } from '../../../widgets/overlays/useEscapeHandler';
import { Dialog } from '../../../widgets/panels/Dialog';
import css from './DevPasswordModal.module.css';

export function DevPasswordModal({ account, onClose }: { account: User; onClose: () => void }) {
  const id = useId();
  const form = useDevPasswordReset(account, 'Ошибка соединения с сервером');
  // While the password is being saved, Escape closes neither this dialog nor the panel under it.
  useEscapeHandler(form.busy, () => undefined);

  const submit = async () => {
    if (await form.submitDevPasswordReset()) onClose();
  };

  return (
    <Dialog
      open
      icon={KeyRound}
      title={`Новый пароль для @${account.username}`}
      className={css.dialog}
      busy={form.busy}
      onClose={onClose}
      foot={
        <>
          <Button onClick={onClose}>Отмена</Button>
          <Button look="primary" type="submit" form={id} busy={form.busy}>
            {form.busy ? 'Сохранение…' : 'Сменить пароль'}
          </Button>
        </>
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
    </Dialog>
  );
}
