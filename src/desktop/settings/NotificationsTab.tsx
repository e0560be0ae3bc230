/*
 * Draws two settings cards: a switch for desktop notifications and a button that sends a trial
 * one. The stored setting is the source of truth; `isOn` mirrors it for rendering and moves only
 * after a write has been read back. Both paths use the same refusal text when permission is
 * denied, and the trial button sends something only while the switch is on.
 */
import { Bell, BellOff, BellRing } from 'lucide-react';
import { useState } from 'react';
import {
  isDesktopNotifEnabled,
  requestNotificationPermission,
  setDesktopNotifEnabled,
} from '../../core/native/notifications';
import { sendTestNotification, showRefusal } from '../../settings/notifications/testNotification';
import { Switch } from '../../widgets/fields/Switch';
import { Button } from '../../widgets/kit/Button';
import { showNotice } from '../../widgets/notices/notices';
import { SettingsGroup, SettingsRow } from './SettingsRow';

const SWITCH_LABEL = 'Уведомления на рабочем столе';
const REFUSED = 'Разрешение на системные уведомления заблокировано в браузере';

export function NotificationsTab() {
  // The function itself is passed, so React reads the stored value once, on the first render.
  // After that only the switch below changes this state.
  const [isOn, setOn] = useState(isDesktopNotifEnabled);

  const toggleDesktopNotifications = async (turnsOn: boolean) => {
    // Permission is asked for only when turning on: for `false` the `&&` stops before the call. A
    // denial returns before anything is stored, so the setting and the switch stay as they were.
    if (turnsOn && !(await requestNotificationPermission())) return showRefusal(REFUSED);
    setDesktopNotifEnabled(turnsOn);
    // Notifications follow the stored value, and a full storage keeps the old one.
    if (isDesktopNotifEnabled() !== turnsOn) return showNotice('Не удалось сохранить настройку', 'error');
    setOn(turnsOn);
    if (turnsOn) showNotice('Уведомления на рабочем столе включены', 'success');
    else showNotice('Уведомления отключены');
  };

  const test = () => {
    if (!isOn) return showNotice('Сначала включите системные уведомления');
    // `void` marks the promise as not awaited. The texts for both outcomes go along with the call.
    void sendTestNotification({
      body: 'Тестовое уведомление работает корректно!',
      shown: 'Тестовое уведомление отправлено',
      refused: REFUSED,
    });
  };

  return (
    <>
      <SettingsGroup>
        <SettingsRow
          icon={isOn ? Bell : BellOff}
          title={SWITCH_LABEL}
          hint={
            isOn
              ? 'Включены: всплывающие уведомления и звуковой сигнал для фоновых сообщений'
              : 'Выключены: новые сообщения не показывают системные уведомления'
          }
        >
          <Switch
            bare
            label={SWITCH_LABEL}
            checked={isOn}
            onChange={toggleDesktopNotifications}
            data-qel-desktop-notif-toggle="true"
          />
        </SettingsRow>
      </SettingsGroup>
      <SettingsGroup>
        <SettingsRow
          icon={BellRing}
          title="Проверка работы уведомлений"
          hint="Отправит тестовое уведомление, чтобы убедиться, что система не блокирует оповещения"
        >
          <Button size="small" data-qel-test-notif-btn="true" onClick={test}>
            Тестовое уведомление
          </Button>
        </SettingsRow>
      </SettingsGroup>
    </>
  );
}
