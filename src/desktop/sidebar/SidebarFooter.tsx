import { LogOut } from 'lucide-react';
import { avatarOfUser } from '../../people/PersonRow';
import { UpdateDot } from '../../settings/updates/screens/UpdateDot';
import { useHasAppUpdate } from '../../settings/updates/screens/useUpdater';
import { Avatar } from '../../widgets/avatar/Avatar';
import { OneLine } from '../../widgets/format/OneLine';
import { IconButton } from '../../widgets/kit/IconButton';
import { Tag } from '../../widgets/kit/Tag';
import { LogoutLoss } from '../../widgets/session/LogoutLoss';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { SettingsButtons } from '../settings/SettingsButtons';
import css from './SidebarFooter.module.css';

export function SidebarFooter() {
  const session = useSession();
  const { confirm, openUserProfile } = useFrame();
  const user = useSessionState((state) => state.user);
  const hasAppUpdate = useHasAppUpdate();
  if (!user) return null;

  const confirmLogout = () =>
    confirm({
      title: 'Выйти из аккаунта?',
      description: (
        <>
          Для повторного входа потребуется ввести ваш @username и пароль.
          <LogoutLoss />
        </>
      ),
      confirmLabel: 'Выйти',
      cancelLabel: 'Остаться',
      onConfirm: session.logout,
    });

  return (
    <footer className={css.footer} data-qel-sidebar-footer="true">
      <button
        type="button"
        className={css.me}
        title={
          hasAppUpdate
            ? 'Нажмите, чтобы открыть профиль (доступно обновление QEL)'
            : 'Нажмите, чтобы открыть свой профиль на весь экран'
        }
        data-qel-sidebar-profile="true"
        onClick={() => openUserProfile(user)}
      >
        <span className={css.face} aria-hidden="true">
          <Avatar {...avatarOfUser(user)} size={38} glow />
          <UpdateDot corner />
        </span>
        <span className={css.name}>
          <OneLine text={user.displayName} />
          {user.isDev && <Tag>DEV</Tag>}
        </span>
        <span className={css.username}>@{user.username}</span>
      </button>
      <div className={css.actions} data-qel-sidebar-actions="true">
        <SettingsButtons />
        <IconButton icon={LogOut} label="Выйти из профиля" danger onClick={confirmLogout} />
      </div>
    </footer>
  );
}
