import { Server } from 'lucide-react';
import { useId, useState } from 'react';
import { failureText } from '../../core/failure';
import { Icon } from '../../widgets/kit/Icon';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/kit/Sheet';
import { TextField } from '../../widgets/kit/TextField';
import { showNotice } from '../../widgets/notices/notices';
import { useSession } from '../../widgets/session/SessionProvider';
import { SettingsForm } from './SettingsForm';

/** Another address is taken only when a server answers there. */
export function ServerAddressSheet({ onClose }: { onClose: () => void }) {
  const session = useSession();
  const { server } = session.surroundings;
  const id = useId();
  const [address, setAddress] = useState(server.getServerUrl);
  const [error, setError] = useState<string | null>(null);
  const [isBusy, setBusy] = useState(false);

  const save = async () => {
    if (isBusy) return;
    setError(null);
    setBusy(true);
    try {
      const outcome = await session.changeServer(address);
      // After a sign-out the sign-in screen says why.
      if (outcome === 'reconnecting') showNotice('Адрес сервера обновлён, переподключение…');
      if (outcome === 'unchanged') showNotice('Адрес сервера сохранён');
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
