import { Server } from 'lucide-react';
import { useId, useState } from 'react';
import { failureText } from '../../core/failure';
import { Icon } from '../../widgets/kit/Icon';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/kit/Sheet';
import { TextField } from '../../widgets/kit/TextField';
import { useSession } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { SettingsForm } from './SettingsForm';

/** Another address is taken only when a server answers there. */
export function ServerAddressSheet({ onClose }: { onClose: () => void }) {
  const session = useSession();
  const { toast } = useFrame();
  const { server } = session.surroundings;
  const id = useId();
  const [address, setAddress] = useState(server.getServerUrl);
  const [error, setError] = useState<string | null>(null);
  const [isBusy, setBusy] = useState(false);

  const save = async () => {
    if (isBusy) return;
    setError(null);
    setBusy(true);
    const before = server.getServerUrl();
    try {
      await server.changeServerUrl(address);
      const isChanged = server.getServerUrl() !== before;
      if (isChanged) session.reconnect();
      toast(isChanged ? 'Адрес сервера обновлён, переподключение…' : 'Адрес сервера сохранён');
      onClose();
    } catch (refusal) {
      setError(failureText(refusal, 'Не удалось сохранить адрес сервера'));
    }
    setBusy(false);
  };

  return (
    <Sheet
      open
      onClose={() => isBusy || onClose()}
      title="Адрес сервера"
      foot={
        <PrimaryBtn type="submit" form={id} size="large" busy={isBusy}>
          Сохранить
        </PrimaryBtn>
      }
    >
      <SettingsForm id={id} error={error} onSubmit={save}>
        <TextField
          autoFocus
          type="url"
          enterKeyHint="done"
          placeholder="https://..."
          aria-label="Адрес сервера"
          prefix={<Icon of={Server} size={20} />}
          invalid={error !== null}
          value={address}
          onChange={setAddress}
        />
      </SettingsForm>
    </Sheet>
  );
}
