import { Bell, CodeXml, KeyRound, LogOut, Mic, Palette, Server, Users } from 'lucide-react';
import { useState } from 'react';
import { haptic } from '../../core/native/haptic';
import { VersionBadge } from '../../settings/account/VersionBadge';
import { useDevActivation } from '../../settings/developer/useDevActivation';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { DevUsersSheet } from '../dev/DevUsersSheet';
import { AudioTestSheet } from './AudioTestSheet';
import { ChangePasswordSheet } from './ChangePasswordSheet';
import { DevActivationSheet } from './DevActivationSheet';
import { LogoutConfirmSheet } from './LogoutConfirmSheet';
import { PushStatusNote } from './PushStatusNote';
import { ServerAddressSheet } from './ServerAddressSheet';
import { SettingRow } from './SettingRow';
import css from './SettingsList.module.css';
import { ThemesSheet } from './ThemesSheet';
import { usePushNotifications } from './usePushNotifications';

type OpenSheet = 'themes' | 'audio' | 'password' | 'users' | 'developer' | 'server' | 'logout';

export function SettingsList() {
  const { getServerUrl } = useSession().surroundings.server;
  const isDev = useSessionState(({ user }) => user?.isDev === true);
  const push = usePushNotifications();
  const [sheet, setSheet] = useState<OpenSheet | null>(null);
  const activation = useDevActivation('Неверный код');
  const close = () => setSheet(null);
  const open = (next: OpenSheet) => () => {
    haptic();
    setSheet(next);
  };
  const openEmptyActivation = () => {
    activation.reset();
    open('developer')();
  };

  return (
    <div data-qel-mobile-settings-panel="true">
      <SettingRow
        icon={Palette}
        title="Темы и фон чата"
        hint="Стиль интерфейса и обои переписок"
        data-qel-open-themes="true"
        onClick={open('themes')}
      />
      <SettingRow
        icon={Mic}
        title="Звук и тест микрофона"
        hint="Выбор микрофона, шумодав и проверка звука"
        data-qel-open-audio-test="true"
        onClick={open('audio')}
      />
      <SettingRow
        icon={Bell}
        title="Пуш-уведомления"
        hint="Проверить и включить системные уведомления"
        chip="Тест"
        onClick={push.sendTestNotification}
      />
      {push.status && <PushStatusNote status={push.status} isDev={isDev} onRestart={push.restartService} />}
      <SettingRow
        icon={KeyRound}
        title="Сменить пароль"
        hint="Обновить пароль входа в аккаунт"
        data-qel-open-change-password="true"
        onClick={open('password')}
      />
      {isDev && (
        <>
          <SettingRow
            icon={Users}
            title="Управление пользователями"
            hint="Список всех зарегистрированных аккаунтов"
            chip="DEV"
            onClick={open('users')}
          />
          <SettingRow
            icon={CodeXml}
            title="Режим Разработчика"
            hint="Активирован (управление каналами и пользователями)"
            chip="ВКЛ"
            onClick={open('developer')}
          />
          <SettingRow icon={Server} title="Сервер QEL" hint={getServerUrl()} chip="Адрес" onClick={open('server')} />
        </>
      )}
      <SettingRow
        danger
        icon={LogOut}
        title="Выйти из аккаунта"
        hint="Завершить текущую сессию на этом устройстве"
        onClick={open('logout')}
      />
      <VersionBadge className={css.version} onFifthTap={openEmptyActivation}>
        QEL v{__QEL_VERSION__}
      </VersionBadge>

      {sheet === 'themes' && <ThemesSheet onClose={close} />}
      {sheet === 'audio' && <AudioTestSheet onClose={close} />}
      {sheet === 'password' && <ChangePasswordSheet onClose={close} />}
      {sheet === 'users' && <DevUsersSheet onClose={close} />}
      {sheet === 'developer' && <DevActivationSheet form={activation} onClose={close} />}
      {sheet === 'server' && <ServerAddressSheet onClose={close} />}
      {sheet === 'logout' && <LogoutConfirmSheet onClose={close} />}
    </div>
  );
}
