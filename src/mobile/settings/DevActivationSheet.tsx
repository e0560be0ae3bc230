import { useId, useState } from 'react';
import { describeError } from '../../chat/context';
import { haptic } from '../../core/native/haptic';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/kit/Sheet';
import { useSession } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { PasswordField } from './PasswordField';
import { SettingsForm } from './SettingsForm';

export function DevActivationSheet({ onClose }: { onClose: () => void }) {
  const session = useSession();
  const { toast } = useFrame();
  const id = useId();
  const [code, setCode] = useState('');
  const [error, setError] = useState<string | null>(null);

  const activate = async () => {
    setError(null);
    haptic();
    try {
      await session.activateDev(code);
      onClose();
      toast('Режим Разработчика активирован!');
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
          onChange={setCode}
        />
      </SettingsForm>
    </Sheet>
  );
}
