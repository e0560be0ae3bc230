import { Shield } from 'lucide-react';
import { useId } from 'react';
import type { Layout } from '../../core/layoutChoice';
import { haptic } from '../../core/native/haptic';
import { Button } from '../../widgets/kit/Button';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { showNotice } from '../../widgets/notices/notices';
import { Sheet } from '../../widgets/panels/Sheet';
import { useForLayout } from '../../widgets/session/SessionProvider';
import { PasswordField } from '../account/PasswordField';
import { SettingsForm } from '../account/SettingsForm';
import type { DevActivation } from './useDevActivation';

interface DevActivationWording {
  title: string;
  about: string;
  placeholder: string;
  cancel?: string;
  submit: string;
  /** Otherwise the server says what it thinks of an empty one. */
  needsCode: boolean;
  /** Missing where the tools for developers show at once. */
  activated?: string;
}

const WORDING: Record<Layout, DevActivationWording> = {
  compact: {
    title: 'Режим Разработчика (DEV)',
    about:
      'Режим Разработчика даёт права на управление каналами и пользователями: создание и удаление текстовых и голосовых каналов, переименование групп и администрирование аккаунтов.',
    placeholder: 'Секретный код',
    submit: 'Активировать',
    needsCode: false,
    activated: 'Режим Разработчика активирован!',
  },
  wide: {
    title: 'Панель Разработчика QEL',
    about: 'Введите код авторизации для включения режима Разработчика.',
    placeholder: 'Введите секретный код...',
    cancel: 'Отмена',
    submit: 'Войти',
    needsCode: true,
  },
};

/** Asks for the code that gives the developer role. */
export function DevActivationSheet({ form, onClose }: { form: DevActivation; onClose: () => void }) {
  const id = useId();
  const wording = useForLayout(WORDING);

  const submit = async () => {
    haptic();
    if (!(await form.activateDeveloper())) return;
    onClose();
    if (wording.activated) showNotice(wording.activated, 'success');
  };

  return (
    <Sheet
      open
      icon={Shield}
      title={wording.title}
      onClose={onClose}
      foot={
        <>
          {wording.cancel && <Button onClick={onClose}>{wording.cancel}</Button>}
          <PrimaryBtn type="submit" form={id} disabled={wording.needsCode && form.code === ''}>
            {wording.submit}
          </PrimaryBtn>
        </>
      }
    >
      <SettingsForm id={id} about={wording.about} error={form.error} onSubmit={submit}>
        <PasswordField
          autoFocus
          name="dev-code"
          placeholder={wording.placeholder}
          autoComplete="off"
          value={form.code}
          onChange={form.setCode}
        />
      </SettingsForm>
    </Sheet>
  );
}
