/*
 * Asks before signing out, with `LogoutLoss` below the question; only confirming ends the session.
 */
import { haptic } from '../../core/native/haptic';
import { Sheet } from '../../widgets/panels/Sheet';
import { LogoutLoss } from '../../widgets/session/LogoutLoss';
import { useSession } from '../../widgets/session/SessionProvider';
import { Question } from '../Question';

export function LogoutConfirmSheet({ onClose }: { onClose: () => void }) {
  const session = useSession();
  // The sheet closes first, while the list that holds its state is still on the screen; the
  // session ends after that.
  const leave = () => {
    haptic(25);
    onClose();
    session.logout();
  };
  return (
    <Sheet open onClose={onClose} title="Выйти из аккаунта?">
      <Question confirmLabel="Выйти" onCancel={onClose} onConfirm={leave}>
        Вы выйдете из аккаунта на этом устройстве. Для повторного входа потребуется пароль.
        <LogoutLoss />
      </Question>
    </Sheet>
  );
}
