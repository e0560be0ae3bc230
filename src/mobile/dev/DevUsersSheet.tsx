import { Sheet } from '../../widgets/kit/Sheet';
import { DevUsers } from './DevUsers';

export function DevUsersSheet({ onClose }: { onClose: () => void }) {
  return (
    <Sheet open onClose={onClose} title="Все пользователи (DEV)">
      <DevUsers />
    </Sheet>
  );
}
