/*
 * Puts the account list into a sheet and leaves loading and actions to it.
 */
import { Sheet } from '../../widgets/panels/Sheet';
import { DevUsers } from './DevUsers';

export function DevUsersSheet({ onClose }: { onClose: () => void }) {
  return (
    <Sheet open onClose={onClose} title="Все пользователи (DEV)">
      <DevUsers />
    </Sheet>
  );
}
