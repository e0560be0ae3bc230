import { plainText, storedValue } from '../tools/storedValue';
import { browserStorage } from './storage';

/** What a notification is about: its tap leads there, and it is closed once that is over. */
export interface NotificationSubject {
  type?: string;
  /** The room that a tap opens. */
  roomId?: string;
  /** The friend request or party, where there is no room. */
  invitationId?: string;
}

/** What the worker shows, as far as this page knows. An earlier one may have left some, so at first it has to ask. */
let subjects: NotificationSubject[] | null = null;

/**
 * Chromium loses a notification when somebody asks for the list while it is being shown, and all pages share the list.
 * So that happens one after the other, and nobody asks without need.
 */
const alone = <Result>(task: () => Promise<Result>) =>
  navigator.locks ? navigator.locks.request('qel_notifications', task) : task();

/**
 * Known to this browser alone, and part of each notification's address. Otherwise a link on any page could open a chat,
 * and the others in it would see that their messages are read.
 */
const ownMark = storedValue({ storage: browserStorage, key: 'qel_notification_mark', form: plainText, otherwise: '' });

/** For browsers that refuse a page's own notifications, as most do on phones. Whether it is shown. */
export async function showThroughWorker(
  title: string,
  options: NotificationOptions,
  subject: Required<NotificationSubject>,
): Promise<boolean> {
  try {
    // To register it again would wait, perhaps for minutes, until the browser has looked for a newer one.
    if (!(await navigator.serviceWorker.getRegistration())) await navigator.serviceWorker.register('/notifications.js');
    const worker = await navigator.serviceWorker.ready;
    const mark = ownMark.load() || crypto.randomUUID();
    ownMark.save(mark);
    await alone(() => worker.showNotification(title, { ...options, data: { ...subject, mark } }));
    subjects?.push(subject);
    return true;
  } catch {
    // Without a trusted certificate, for example, browsers run no service worker.
    return false;
  }
}

/** Without a condition it closes all, also those that only other pages know of. */
export async function closeWorkerNotifications(isOver?: (subject: NotificationSubject) => boolean): Promise<void> {
  if (isOver && subjects && !subjects.some(isOver)) return;
  const registration = await navigator.serviceWorker?.getRegistration();
  const shown = registration ? await alone(() => registration.getNotifications()) : [];
  subjects = [];
  for (const notification of shown) {
    if (!isOver || isOver(notification.data)) notification.close();
    else subjects.push(notification.data);
  }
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
