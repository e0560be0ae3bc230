import { type Dispatch, type SetStateAction, useId } from 'react';
import { describeError } from '../../core/failure';
import { haptic } from '../../core/native/haptic';
import { PasswordField } from '../../settings/account/PasswordField';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/kit/Sheet';
import { showNotice } from '../../widgets/notices/notices';
import { useSession } from '../../widgets/session/SessionProvider';
import { SettingsForm } from './SettingsForm';

export interface DevActivation {
  code: string;
  error: string | null;
}

export const emptyActivation: DevActivation = { code: '', error: null };

interface DevActivationSheetProps {
  /** A refused code is still there when the sheet opens again. */
  activation: DevActivation;
  onChange: Dispatch<SetStateAction<DevActivation>>;
  onClose: () => void;
}

export function DevActivationSheet({ activation, onChange, onClose }: DevActivationSheetProps) {
  const session = useSession();
  const id = useId();
  const { code, error } = activation;
  const setError = (text: string | null) => onChange((current) => ({ ...current, error: text }));

  const activate = async () => {
    setError(null);
    haptic();
    try {
      await session.activateDev(code);
      onChange(emptyActivation);
      onClose();
      showNotice('Режим Разработчика активирован!');
    } catch (refusal) {
      setError(describeError(refusal, 'Неверный код'));
    }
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
        error={error}
        onSubmit={activate}
      >
        <PasswordField
          autoFocus
          name="dev-code"
          placeholder="Секретный код"
          autoComplete="off"
          value={code}
          onChange={(typed) => onChange({ code: typed, error })}
        />
      </SettingsForm>
    </Sheet>
  );
}
