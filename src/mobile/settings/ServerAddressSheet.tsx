/*
 * Puts the server address form into a sheet that closes once the address has been saved.
 */
import { ServerAddressForm } from '../../settings/developer/ServerAddressForm';
import { Sheet } from '../../widgets/panels/Sheet';

export function ServerAddressSheet({ onClose }: { onClose: () => void }) {
  return (
    <Sheet open onClose={onClose} title="Адрес сервера">
      <ServerAddressForm autoFocus onSaved={onClose} />
    </Sheet>
  );
}
