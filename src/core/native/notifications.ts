import { createMutex } from '../tools/mutex';
import { storedValue } from '../tools/storedValue';
import { wait } from '../tools/wait';
import {
  ensureAndroidPermission,
  requestAndroidPermission,
  setUpAndroidNotifications,
  showAndroidNotification,
} from './androidNotifications';
import { type DesktopNotification, getDesktopBridge, triggerDesktopFlashFrame } from './desktopBridge';
import { chooseNotificationIcon } from './notificationIcon';
import { playNotificationSound } from './notificationSound';
import {
  closeWorkerNotifications,
  listenForWorkerClicks,
  type NotificationSubject,
  showThroughWorker,
} from './notificationWorker';
import { nativeClearRoomNotifications } from './pushService';
import { isNative } from './shell';
import { browserStorage } from './storage';

export interface NotificationRequest extends NotificationSubject {
  title: string;
  body: string;
  type?: 'message' | 'call' | 'friend';
  avatarUrl?: string;
  id?: number;
  /** It was there before, and only comes back. */
  isQuiet?: boolean;
}

/** Another page may have waited for the icon. */
const RINGS_ONCE_MS = 2000;

type ClickCallback = (roomId: string, details: { type?: string }) => void;

const desktopSwitch = storedValue({
  storage: browserStorage,
  key: 'qel_desktop_notif',
  form: { read: (text) => text === 'true', write: String },
  otherwise: true,
});

let onNotificationClickCallback: ClickCallback | null = null;
let isListening = false;
let hasAsked = false;
/** A notification replaces the one of its room, so an older one must not come late with its icon. */
const inOrder = createMutex();
/** What this page has shown by itself, by tag. */
const shownByPage = new Map<string, { subject: NotificationSubject; close(): unknown }>();

/** Listens for clicks and asks for the permission, once. Later calls only replace the callback. */
export async function initNotifications(onClick?: ClickCallback): Promise<void> {
  await Promise.all([listenForClicks(onClick), askForPermissionOnce()]);
}

async function listenForClicks(onClick?: ClickCallback): Promise<void> {
  if (onClick) onNotificationClickCallback = onClick;
  // A click that has opened this page is told at once, and would be lost without the callback.
  if (isListening || !onNotificationClickCallback) return;
  isListening = true;

  if (isNative) return setUpAndroidNotifications(openFromNotification);

  getDesktopBridge()?.onNotificationClicked?.((clicked) => {
    void triggerDesktopFlashFrame(false);
    openFromNotification(clicked?.roomId, clicked?.type);
  });
  listenForWorkerClicks(openFromNotification);
}

async function askForPermissionOnce(): Promise<void> {
  if (hasAsked) return;
  hasAsked = true;

  if (isNative) return ensureAndroidPermission();
  if (pagePermission() === 'default') askAtFirstGesture();
}

/** Whether there are notifications that a person could allow. The browser of an iPhone has none. */
export function hasNotifications(): boolean {
  return isNative || getDesktopBridge() !== null || pagePermission() !== 'unsupported';
}

/** Whether notifications can be shown, after asking the person if need be. */
export async function requestNotificationPermission(): Promise<boolean> {
  if (isNative) return requestAndroidPermission();

  const bridge = getDesktopBridge();
  if (bridge?.showNotification || pagePermission() === 'granted') return true;
  if (pagePermission() === 'default') await askForPagePermission();
  return pagePermission() === 'granted' || bridge !== null;
}

/** Whether the system is asked to show notifications, and so reads them out where somebody needs that. */
export function isNotifying(): boolean {
  if (!isMobileDevice() && !isDesktopNotifEnabled()) return false;
  return isNative || pagePermission() === 'granted' || getDesktopBridge()?.showNotification !== undefined;
}

/** Whether the system shows it. Never fails: what it announces has already happened. */
export async function showPushNotification(request: NotificationRequest): Promise<boolean> {
  const isMobile = isMobileDevice();
  if (!isMobile && !isDesktopNotifEnabled()) return false;

  const { title, body, type = 'message', roomId = '', isQuiet = false } = request;
  const isHeard = isQuiet || playNotificationSound();
  if (isNative) {
    if (isQuiet) return true; // Android keeps the first one until it is tapped.
    const isMessage = type === 'message' && roomId !== '';
    const id = request.id ?? (isMessage ? getMessageNotificationId(roomId) : generateNotificationId());
    const isShown = await showAndroidNotification({ id, title, body, type, roomId });
    if (isMessage) shownByPage.set(roomId, { subject: request, close: () => nativeClearRoomNotifications(roomId) });
    return isShown;
  }
  if (!isMobile) {
    void triggerDesktopFlashFrame(true);
    if (await showInDesktopShell({ title, body, type, roomId, silent: isHeard })) return true;
  }
  if (pagePermission() !== 'granted') return false;
  // The icons load side by side.
  const icon = chooseNotificationIcon(request.avatarUrl);
  return inOrder(async () => showPageNotification(request, await icon));
}

async function showInDesktopShell(notification: DesktopNotification): Promise<boolean> {
  try {
    return (await getDesktopBridge()?.showNotification?.(notification))?.ok === true;
  } catch {
    return false;
  }
}

async function showPageNotification(request: NotificationRequest, icon: string): Promise<boolean> {
  const { title, body, type, roomId, invitationId, isQuiet = false } = request;
  const place = roomId || invitationId || `qel_${type ?? 'msg'}`;
  // A call in its place would take an unread message along when it ends.
  const tag = type === 'call' ? `${place} call` : place;
  // Otherwise only the first message of a chat would ring: the next ones replace its notification.
  const renotify = !isQuiet && (await isFirstPage(`${tag} ${title} ${body}`));
  const options = { body, icon, tag, renotify, silent: isQuiet };
  try {
    const shown = new Notification(title, options);
    shownByPage.set(options.tag, { subject: request, close: () => shown.close() });
    shown.onclick = () => {
      window.focus();
      void triggerDesktopFlashFrame(false);
      openFromNotification(roomId, type);
    };
    return true;
  } catch {
    const subject = { type: type ?? '', roomId: roomId ?? '', invitationId: invitationId ?? '' };
    return showThroughWorker(title, options, subject);
  }
}

/** All pages of a browser announce the same, one in place of the other: only the first of them rings. */
function isFirstPage(announcement: string): Promise<boolean> {
  return new Promise((resolve) => {
    if (!navigator.locks) return resolve(true);
    const decide = (lock: Lock | null) => {
      resolve(lock !== null);
      return lock && wait(RINGS_ONCE_MS);
    };
    navigator.locks.request(`qel_rings ${announcement}`, { ifAvailable: true }, decide).catch(() => resolve(true));
  });
}

/**
 * Closes those whose subject is over. Without a condition it closes all: after a sign-out, whoever uses the device next
 * must not read who wrote to whom.
 */
export function closeNotifications(isOver?: (subject: NotificationSubject) => boolean): Promise<void> {
  return inOrder(async () => {
    for (const [tag, { subject, close }] of shownByPage) {
      if (isOver && !isOver(subject)) continue;
      close();
      shownByPage.delete(tag);
    }
    await closeWorkerNotifications(isOver).catch(() => undefined);
  });
}

function openFromNotification(roomId: unknown, type: unknown): void {
  const room = typeof roomId === 'string' ? roomId : '';
  if (room || type === 'friend')
    onNotificationClickCallback?.(room, { type: typeof type === 'string' ? type : undefined });
}

function pagePermission(): NotificationPermission | 'unsupported' {
  return 'Notification' in globalThis ? Notification.permission : 'unsupported';
}

async function askForPagePermission(): Promise<void> {
  try {
    await Notification.requestPermission();
  } catch {
    // Nothing granted, nothing shown.
  }
}

/** Browsers let a page ask only after the person has done something on it. A touch counts once it has ended. */
function askAtFirstGesture(): void {
  const ask = () => {
    window.removeEventListener('pointerup', ask);
    window.removeEventListener('keydown', ask);
    const isWanted = isMobileDevice() || isDesktopNotifEnabled();
    if (isWanted && pagePermission() === 'default') void askForPagePermission();
  };
  window.addEventListener('pointerup', ask);
  window.addEventListener('keydown', ask);
}

export function isDesktopNotifEnabled(): boolean {
  return desktopSwitch.load();
}

export function setDesktopNotifEnabled(isEnabled: boolean): void {
  desktopSwitch.save(isEnabled);
}

/** Narrow windows count as phones, also on a desktop. */
export function isMobileDevice(): boolean {
  return isNative || /android|iphone|ipad|ipod|mobile/i.test(navigator.userAgent) || window.innerWidth <= 768;
}

/** One id for each room, so that a new message replaces the room's earlier notification. */
export function getMessageNotificationId(roomId: string): number {
  let hash = 0;
  for (let i = 0; i < roomId.length; i++) hash = ((hash << 5) - hash + roomId.charCodeAt(i)) | 0;
  return 10_000 + ((hash & 0x7fffffff) % 100_000);
}

export function generateNotificationId(): number {
  return 1 + Math.floor(Math.random() * 0x7fffffff);
}
