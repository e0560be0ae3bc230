/*
 * Keeps the push service's status in component state, reading it on mount and again whenever the
 * native app resumes. Both returned handlers go through the same `ensureService`, so a press
 * refreshes the status as well.
 */
import { useEffect, useState } from 'react';
import { onNativeAppResume } from '../../core/native/foreground';
import { haptic } from '../../core/native/haptic';
import { nativeEnsurePushService, nativeGetPushStatus, type PushStatus } from '../../core/native/pushService';
import { sendTestNotification } from '../../settings/notifications/testNotification';
import { showNotice } from '../../widgets/notices/notices';

/** Notifications of this device. Only the Android shell reports a status. */
export function usePushNotifications() {
  const [status, setStatus] = useState<PushStatus | null>(null);

  useEffect(() => {
    // An empty answer is dropped and the last known status stays, so `status` is null only until
    // the first real one.
    const refreshNativePushStatus = () => void nativeGetPushStatus().then((known) => known && setStatus(known));
    refreshNativePushStatus();
    // The user may come back from the phone's settings with a permission granted.
    return onNativeAppResume(refreshNativePushStatus);
  }, []);

  const ensureService = async () => {
    const known = await nativeEnsurePushService();
    if (known) setStatus(known);
  };

  return {
    status,
    sendTestNotification: async () => {
      haptic();
      await sendTestNotification({
        body: '🔔 Тестовое пуш-уведомление успешно работает!',
        shown: 'Пуш-уведомления включены',
        refused: 'Разрешите уведомления в настройках телефона',
      });
      // Reached only once the test notification has settled without throwing.
      await ensureService();
    },
    restartService: async () => {
      haptic();
      await ensureService();
      showNotice('Фоновая служба уведомлений обновлена', 'success');
    },
  };
}
