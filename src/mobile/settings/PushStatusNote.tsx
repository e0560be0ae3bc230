/*
 * Turns the push status into at most one note, each problem with a button that leads to its
 * remedy. The checks run from the worst obstacle to the least, so a second problem shows up only
 * once the first is solved.
 */
import {
  nativeOpenBatteryOptimizationSettings,
  nativeOpenNotificationSettings,
  type PushStatus,
} from '../../core/native/pushService';
import { Button } from '../../widgets/kit/Button';
import css from './PushStatusNote.module.css';

interface PushStatusNoteProps {
  status: PushStatus;
  isDev: boolean;
  onRestart: () => void;
}

/** What keeps notifications from coming, and the way to mend it. Developers also see that all is well. */
export function PushStatusNote({ status, isDev, onRestart }: PushStatusNoteProps) {
  const { isServiceRunning, isSocketConnected } = status;

  // Either switch alone is enough to silence notifications, so both share one note and one button.
  if (!status.hasNotificationPermission || !status.notificationsEnabled)
    return (
      <div className={css.note}>
        Уведомления отключены в настройках телефона
        <Button size="small" onClick={nativeOpenNotificationSettings}>
          Открыть настройки уведомлений
        </Button>
      </div>
    );
  if (!status.isIgnoringBatteryOptimizations)
    return (
      <div className={css.note}>
        Батарея ограничена — возможны задержки в фоне
        <Button size="small" onClick={nativeOpenBatteryOptimizationSettings}>
          Отключить экономию батареи
        </Button>
      </div>
    );
  // From here on it is about the state of the service, which users without developer rights do not
  // see.
  if (!isDev) return null;
  if (isServiceRunning && isSocketConnected)
    return <div className={css.fine}>● Фоновая служба активна и подключена</div>;
  // A service that runs without its socket is reconnecting. If it does not run, the text says it
  // waits to start, whatever the socket reports.
  return (
    <div className={css.note}>
      Фоновая служба: {isServiceRunning ? 'переподключение…' : 'ожидание запуска'}
      <Button size="small" onClick={onRestart}>
        Перезапустить
      </Button>
    </div>
  );
}
