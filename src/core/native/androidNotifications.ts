/*
 * Shows notifications through the LocalNotifications plugin of the Android shell and reports taps
 * on them. Setup creates the channels and listens for taps; showing one checks the permission
 * first and then schedules it on one of these channels. The room and type stored in a
 * notification's extra come back to the tap handler. Failures end here, as a warning, a false or
 * silence.
 */
import { onPluginEvent, type ShellPlugin, shellPlugin } from './shell';

interface Permission {
  display: string;
}

interface AndroidNotification {
  id: number;
  title: string;
  body: string;
  channelId: string;
  /**
   * Optional because a notification is sent again without icon and colour when the first attempt
   * fails.
   */
  smallIcon?: string;
  iconColor?: string;
  autoCancel: boolean;
  extra: { roomId: string; type: string };
}

interface LocalNotifications {
  checkPermissions(): Promise<Permission>;
  requestPermissions(): Promise<Permission>;
  createChannel(channel: (typeof channels)[number]): Promise<void>;
  schedule(request: { notifications: AndroidNotification[] }): Promise<unknown>;
}

/**
 * The ids must stay equal to those that showAndroidNotification picks, since Android ties a
 * notification to its channel by id.
 */
const channels = [
  {
    id: 'qel_messages',
    name: 'Сообщения QEL',
    description: 'Уведомления о входящих сообщениях в чатах и личной переписке',
    importance: 4,
    visibility: 1,
    vibration: true,
    lights: true,
    lightColor: '#29b6f6',
  },
  {
    id: 'qel_calls',
    name: 'Голосовые звонки QEL',
    description: 'Уведомления о входящих голосовых звонках',
    importance: 5,
    visibility: 1,
    vibration: true,
    lights: true,
    lightColor: '#00e676',
  },
];

/**
 * Raises when the plugin or its schedule method is absent, so callers use it inside their try
 * block and treat a missing plugin like any other failure.
 */
function getPlugin(): ShellPlugin<LocalNotifications> & LocalNotifications {
  const plugin = shellPlugin<LocalNotifications>('LocalNotifications');
  if (!plugin?.schedule) throw new Error('The shell shows no notifications');
  return plugin as ShellPlugin<LocalNotifications> & LocalNotifications;
}

export async function setUpAndroidNotifications(onTap: (roomId: unknown, type: unknown) => void): Promise<void> {
  try {
    const plugin = getPlugin();
    for (const channel of channels) await plugin.createChannel(channel);
    // Every level of the payload may be absent, and the values are passed on as unknown: onTap has
    // to check them before use.
    onPluginEvent<{ notification?: { extra?: { roomId?: unknown; type?: unknown } } }>(
      plugin,
      'localNotificationActionPerformed',
      ({ notification }) => onTap(notification?.extra?.roomId, notification?.extra?.type),
    );
  } catch (error) {
    console.warn('[Notifications] LocalNotifications init error:', error);
  }
}

export async function ensureAndroidPermission(): Promise<void> {
  try {
    // The answer to the request is dropped, because showAndroidNotification checks the permission
    // anew each time.
    if ((await getPlugin().checkPermissions()).display !== 'granted') await requestAndroidPermission();
  } catch {
    // The first notification asks again.
  }
}

/**
 * A missing plugin, a failed request and a refusal all give false.
 */
export async function requestAndroidPermission(): Promise<boolean> {
  try {
    return (await getPlugin().requestPermissions()).display === 'granted';
  } catch {
    return false;
  }
}

/** Whether it is shown. */
export async function showAndroidNotification(request: {
  id: number;
  title: string;
  body: string;
  type: string;
  roomId: string;
}): Promise<boolean> {
  try {
    const plugin = getPlugin();
    if ((await plugin.checkPermissions()).display !== 'granted') {
      // Nobody could answer while the page is hidden.
      if (document.hidden || !(await requestAndroidPermission())) return false;
    }
    const { id, title, body, type, roomId } = request;
    // Any type other than 'call' goes to the message channel, unknown ones included.
    const channelId = type === 'call' ? 'qel_calls' : 'qel_messages';
    const notification = { id, title, body, channelId, autoCancel: true, extra: { roomId, type } };
    // Any failure of the first attempt leads to the plain one, under the same id. If that fails
    // too, the outer catch answers false.
    try {
      await plugin.schedule({
        notifications: [{ ...notification, smallIcon: 'ic_stat_qel', iconColor: '#29b6f6' }],
      });
    } catch {
      // Some builds of the shell lack the icon.
      await plugin.schedule({ notifications: [notification] });
    }
    return true;
  } catch (error) {
    console.warn('[Notifications] Failed to schedule native notification:', error);
    return false;
  }
}
