/*
 * Asks for the developer code in a dialog and closes it once the code is accepted. The code, the
 * error and the activation call belong to the `form` passed in, so this component keeps no state
 * of its own.
 */
import { Shield } from 'lucide-react';
import { useId } from 'react';
import { PasswordField } from '../../../settings/account/PasswordField';
import { SettingsForm } from '../../../settings/account/SettingsForm';
import type { DevActivation } from '../../../settings/developer/useDevActivation';
import { Button } from '../../../widgets/kit/Button';
import { Dialog } from '../../../widgets/panels/Dialog';

interface DevActivationDialogProps {
  title: string;
  form: DevActivation;
  onClose: () => void;
}

export function DevActivationDialog({ title, form, onClose }: DevActivationDialogProps) {
  // The submit button sits in the dialog's foot, outside the form element. This shared id ties the
  // two together; without it the button would submit nothing.
  const id = useId();

  const submit = async () => {
    // A falsy result keeps the dialog open, with `form.error` shown in the form.
    if (await form.activateDeveloper()) onClose();
  };

  // Only an exactly empty code disables the submit button; a single space already enables it.
  return (
    <Dialog
      open
      icon={Shield}
      title={title}
      onClose={onClose}
      foot={
        <>
          <Button onClick={onClose}>Отмена</Button>
          <Button look="primary" type="submit" form={id} disabled={form.code === ''}>
            Войти
          </Button>
        </>
      }
    >
      <SettingsForm
        id={id}
        about="Введите код авторизации для включения режима Разработчика."
        error={form.error}
        onSubmit={submit}
      >
        <PasswordField
          autoFocus
          required
          name="dev-code"
          placeholder="Введите секретный код..."
          autoComplete="off"
          value={form.code}
          onChange={form.setCode}
        />
      </SettingsForm>
    </Dialog>
  );
}
