import { hasNotifications, requestNotificationPermission, showPushNotification } from '../../core/native/notifications';
import { showNotice } from '../../widgets/notices/notices';

interface TestTexts {
  body: string;
  shown: string;
  /** Names the setting that has to change. */
  refused: string;
}

/** Shows a notification, and says what has come of it. */
export async function sendTestNotification({ body, shown, refused }: TestTexts): Promise<void> {
  if (!(await requestNotificationPermission())) return showRefusal(refused);
  const isShown = await showPushNotification({ title: 'QEL Private Messenger', body, type: 'message' });
  if (isShown) showNotice(shown, 'success');
  else showNotice('Не удалось показать уведомление', 'error');
}

export function showRefusal(refused: string): void {
  showNotice(hasNotifications() ? refused : 'Этот браузер не показывает уведомлений', 'error');
}
