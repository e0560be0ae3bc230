/*
 * Lists the settings on a phone and opens a sheet for most of them. One state value, `sheet`,
 * holds which is open: rows set it, every sheet gets `close` to clear it. Push notifications, the
 * updater and developer activation come from hooks at this level, so their state does not depend
 * on an open sheet. The rows for developers appear only while the user has `isDev`.
 */
import { Bell, CodeXml, KeyRound, LogOut, Mic, Palette, Server, Users } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import { haptic } from '../../core/native/haptic';
import { useVersionTaps, VersionBadge } from '../../settings/account/VersionBadge';
import { DevActivationSheet } from '../../settings/developer/DevActivationSheet';
import { useDevActivation } from '../../settings/developer/useDevActivation';
import { useUpdater } from '../../settings/updates/screens/useUpdater';
import { useSession, useSessionState } from '../../widgets/session/SessionProvider';
import { DevUsersSheet } from '../dev/DevUsersSheet';
import { AppUpdateRow } from './AppUpdateRow';
import { AppUpdateSheet } from './AppUpdateSheet';
import { AudioTestSheet } from './AudioTestSheet';
import { ChangePasswordSheet } from './ChangePasswordSheet';
import { LogoutConfirmSheet } from './LogoutConfirmSheet';
import { PushStatusNote } from './PushStatusNote';
import { ServerAddressSheet } from './ServerAddressSheet';
import { SettingRow } from './SettingRow';
import css from './SettingsList.module.css';
import { ThemesSheet } from './ThemesSheet';
import { usePushNotifications } from './usePushNotifications';

/**
 * A single value instead of one flag per sheet, so two can never be open together; opening another
 * replaces the first.
 */
type OpenSheet = 'themes' | 'audio' | 'update' | 'password' | 'users' | 'developer' | 'server' | 'logout';

export function SettingsList() {
  const { getServerUrl } = useSession().environment.server;
  // A session without a user counts as one without developer rights.
  const isDev = useSessionState(({ user }) => user?.isDev === true);
  const push = usePushNotifications();
  const updater = useUpdater();
  // Only `installedInfo` is selected, so the ticking progress of a download does not redraw the
  // whole list as long as that object stays the same. The update row follows the progress by
  // itself.
  const { version, versionCode } = useStore(updater.store, (state) => state.installedInfo);
  const [sheet, setSheet] = useState<OpenSheet | null>(null);
  // Kept here and not in the sheet, because it must be reset before the sheet opens. It also
  // outlives the sheet's closing.
  const activation = useDevActivation();
  const close = () => setSheet(null);
  // Returns a handler and does nothing yet, which is why rows can write `open('themes')` while
  // rendering. Code that wants the sheet at once has to call the result as well:
  // `open('update')()`.
  const open = (next: OpenSheet) => () => {
    haptic();
    setSheet(next);
  };
  // The way in through the version badge starts with a blank form, without the code or error of an
  // earlier attempt.
  const openEmptyActivation = () => {
    activation.reset();
    open('developer')();
  };
  // The badge at the foot of the list and the one in the update sheet share this handler, so taps
  // on both go to the same counter. If the sheet was opened by then, the activation takes its
  // place.
  const countVersionBadgeTap = useVersionTaps(openEmptyActivation);
  // The sheet opens without waiting for the server and shows the check as running. The promise is
  // dropped on purpose; the result arrives through the updater's state.
  const openAppUpdateSheet = () => {
    open('update')();
    void updater.checkForUpdate();
  };

  // Sheets are mounted only while chosen, so what they keep themselves starts afresh each time.
  // The note on notifications needs a known `push.status` and stays away until there is one.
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
      <AppUpdateRow isDev={isDev} onClick={openAppUpdateSheet} />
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
      <VersionBadge className={css.version} onClick={countVersionBadgeTap}>
        QEL v{version}
        {versionCode ? ` (build ${versionCode})` : ''}
      </VersionBadge>

      {sheet === 'themes' && <ThemesSheet onClose={close} />}
      {sheet === 'audio' && <AudioTestSheet onClose={close} />}
      {sheet === 'update' && <AppUpdateSheet onVersionTap={countVersionBadgeTap} onClose={close} />}
      {sheet === 'password' && <ChangePasswordSheet onClose={close} />}
      {sheet === 'users' && <DevUsersSheet onClose={close} />}
      {sheet === 'developer' && <DevActivationSheet form={activation} onClose={close} />}
      {sheet === 'server' && <ServerAddressSheet onClose={close} />}
      {sheet === 'logout' && <LogoutConfirmSheet onClose={close} />}
    </div>
  );
}
