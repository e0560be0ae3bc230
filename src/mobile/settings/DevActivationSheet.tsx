/*
 * Asks for the code that turns on developer mode. The form's state comes from the parent, which
 * can thus empty it before opening the sheet; the button in the foot submits through the shared
 * `id`.
 */
import { useId } from 'react';
import { haptic } from '../../core/native/haptic';
import { PasswordField } from '../../settings/account/PasswordField';
import { SettingsForm } from '../../settings/account/SettingsForm';
import type { DevActivation } from '../../settings/developer/useDevActivation';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { showNotice } from '../../widgets/notices/notices';
import { Sheet } from '../../widgets/panels/Sheet';

export function DevActivationSheet({ form, onClose }: { form: DevActivation; onClose: () => void }) {
  const id = useId();

  const submitDevActivation = async () => {
    haptic();
    // A refused code leaves the sheet open, and `form.error` appears above the field.
    if (!(await form.activateDeveloper())) return;
    onClose();
    // The notice does not belong to the sheet, so it can be shown after the sheet has been told to
    // close. It appears on success only.
    showNotice('Режим Разработчика активирован!', 'success');
  };

  return (
    <Sheet
      open
      onClose={onClose}
      title="Режим Разработчика (DEV)"
      foot={
        <PrimaryBtn type="submit" form={id} size="large">
          Активировать
        </PrimaryBtn>
      }
    >
      <SettingsForm
        id={id}
        about="Режим Разработчика даёт права на управление каналами и пользователями: создание и удаление текстовых и голосовых каналов, переименование групп и администрирование аккаунтов."
        error={form.error}
        onSubmit={submitDevActivation}
      >
        <PasswordField
          autoFocus
          name="dev-code"
          placeholder="Секретный код"
          autoComplete="off"
          value={form.code}
          onChange={form.setCode}
        />
      </SettingsForm>
    </Sheet>
  );
}
