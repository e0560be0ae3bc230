import { KeyRound, Trash2 } from 'lucide-react';
import type { User } from '../../../protocol/records';
import { IconButton } from '../../widgets/kit/IconButton';
import { useSessionState } from '../../widgets/session/SessionProvider';

interface AccountButtonsProps {
  account: User;
  onChangePassword: (account: User) => void;
  onDelete: (account: User) => void;
}

/** What a developer can do to an account, for the end of its row. One's own account has no buttons. */
export function AccountButtons({ account, onChangePassword, onDelete }: AccountButtonsProps) {
  const isOwn = useSessionState(({ user }) => user?.id === account.id);
  if (isOwn) return 'Вы';
  return (
    <>
      <IconButton
        icon={KeyRound}
        label={`Сменить пароль @${account.username}`}
        data-qel-dev-password={account.username}
        onClick={() => onChangePassword(account)}
      />
      <IconButton
        danger
        icon={Trash2}
        label={`Удалить аккаунт @${account.username}`}
        onClick={() => onDelete(account)}
      />
    </>
  );
}
