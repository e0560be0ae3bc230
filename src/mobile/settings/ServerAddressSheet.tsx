import { Server } from 'lucide-react';
import { useId } from 'react';
import { SettingsForm } from '../../settings/account/SettingsForm';
import { useServerAddress } from '../../settings/developer/useServerAddress';
import { TextField } from '../../widgets/fields/TextField';
import { Icon } from '../../widgets/kit/Icon';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/panels/Sheet';

export function ServerAddressSheet({ onClose }: { onClose: () => void }) {
  const id = useId();
  const { address, setAddress, busy, error, saveServerAddress } = useServerAddress();

  const save = async () => {
    if (await saveServerAddress()) onClose();
  };

  return (
    <Sheet
      open
      onClose={() => busy || onClose()}
      title="Адрес сервера"
      foot={
        <PrimaryBtn type="submit" form={id} size="large" busy={busy}>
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
          invalid={error !== ''}
          value={address}
          onChange={setAddress}
        />
      </SettingsForm>
    </Sheet>
  );
}
