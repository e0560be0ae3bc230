import { plainText, storedValue } from '../tools/storedValue';
import { browserStorage } from './storage';

/** What a notification is about, for the page that its tap brings up. */
interface Subject {
  roomId: string;
  type: string;
}

/**
 * Known to this browser alone, and part of each notification's address. Otherwise a link on any page could open a chat,
 * and the others in it would see that their messages are read.
 */
const ownMark = storedValue({ storage: browserStorage, key: 'qel_notification_mark', form: plainText, otherwise: '' });

/** For browsers that refuse a page's own notifications, as most do on phones. Whether it is shown. */
export async function showThroughWorker(
  title: string,
  options: NotificationOptions,
  subject: Subject,
): Promise<boolean> {
  try {
    await navigator.serviceWorker.register('/notifications.js');
    const worker = await navigator.serviceWorker.ready;
    const mark = ownMark.load() || crypto.randomUUID();
    ownMark.save(mark);
    await worker.showNotification(title, { ...options, data: { ...subject, mark } });
    return true;
  } catch {
    // Without a trusted certificate, for example, browsers run no service worker.
    return false;
  }
}

export async function closeWorkerNotifications(): Promise<void> {
  const registration = await navigator.serviceWorker?.getRegistration();
  for (const notification of (await registration?.getNotifications()) ?? []) notification.close();
}

/** Also gives the notification whose tap has opened this page. */
export function listenForWorkerClicks(onClick: (roomId: unknown, type: unknown) => void): void {
  // Browsers have it only for pages that come over https, or from the same machine.
  navigator.serviceWorker?.addEventListener('message', ({ data }) => onClick(data?.roomId, data?.type));

  const subject = new URLSearchParams(location.hash.slice(1));
  if (!subject.has('roomId')) return;
  history.replaceState(history.state, '', location.pathname + location.search);
  const mark = ownMark.load();
  if (mark && subject.get('mark') === mark) onClick(subject.get('roomId'), subject.get('type'));
}
