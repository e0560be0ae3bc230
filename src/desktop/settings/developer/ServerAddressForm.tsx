import { Server } from 'lucide-react';
import { useId } from 'react';
import { SettingsForm } from '../../../settings/account/SettingsForm';
import { useServerAddress } from '../../../settings/developer/useServerAddress';
import { FieldLabel } from '../../../widgets/fields/FieldLabel';
import { TextField } from '../../../widgets/fields/TextField';
import { Button } from '../../../widgets/kit/Button';
import { ErrorLine } from '../../../widgets/kit/ErrorLine';
import { Icon } from '../../../widgets/kit/Icon';
import css from './ServerAddressForm.module.css';

export function ServerAddressForm() {
  const fieldId = useId();
  const { address, setAddress, busy, error, saveServerAddress } = useServerAddress();
  return (
    <SettingsForm onSubmit={saveServerAddress}>
      <FieldLabel htmlFor={fieldId}>Адрес сервера подключения:</FieldLabel>
      <div className={css.line}>
        <TextField
          id={fieldId}
          type="url"
          placeholder="https://qel.example.com"
          prefix={<Icon of={Server} size={20} />}
          invalid={error !== ''}
          value={address}
          onChange={setAddress}
        />
        <Button look="primary" type="submit" busy={busy}>
          Сохранить
        </Button>
      </div>
      {error && <ErrorLine>{error}</ErrorLine>}
    </SettingsForm>
  );
}
