/*
 * Checks that a phone announces messages and calls through its service worker, that a tap leads to
 * the chat, and that notifications go when they are no longer needed. Boris acts through a bare
 * session, Anna through a page that `behaveAsPhone` has changed. That change reports each shown
 * notification to `announced` here, which only grows, while `shown` asks the browser what is still
 * on display. The tests build on each other's open chat and remaining notifications, so their
 * order counts.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { message, messages, openChat, openSettings, signOut } from './testing/compact';
import { button, seesToast } from './testing/page';
import { openTown, signIn, type Town } from './testing/people';
import { type Person, registerWriter } from './testing/session/person';

let town: Town;
let anna: Page;
let boris: Person;
let roomId: string;
/** Everything that was announced, in its order. */
const announced: string[] = [];

beforeAll(async () => {
  town = await openTown();
  [anna, { writer: boris, roomId }] = await Promise.all([town.phone(), registerWriter(town.server)]);
  await anna.context().grantPermissions(['notifications']);
  // Must come before the next line, as the changed page calls this function whenever it has shown
  // something.
  await anna.exposeFunction('noteAnnouncement', (text: string) => void announced.push(text));
  // `evaluate` changes the page that is open now, and the init script the documents that are
  // loaded later. One alone would leave the other kind unchanged.
  await Promise.all([anna.evaluate(behaveAsPhone), anna.addInitScript(behaveAsPhone)]);
  await signIn(anna, 'anna', 'correct horse');
  // What comes before she is connected is found in the list, and not announced.
  await boris.until('Anna', ({ friends }) => friends[0]?.user.online);
});
afterAll(async () => {
  boris?.close();
  await town?.close();
});

/** Browsers on phones refuse notifications from pages, and keep the worker's. Those are noted once they are shown. */
function behaveAsPhone() {
  // The whole function is sent to the browser as text, so it can use nothing from this module.
  const construct = () => {
    throw new TypeError('Illegal constructor');
  };
  // Only `new Notification` fails. Static parts such as `permission` still go through the proxy,
  // so the app can ask for them as usual.
  window.Notification = new Proxy(Notification, { construct });
  // Blank pages have no workers.
  if (!('ServiceWorkerRegistration' in window)) return;
  const { showNotification } = ServiceWorkerRegistration.prototype;
  ServiceWorkerRegistration.prototype.showNotification = async function (title, options) {
    // On a desktop they would go by themselves after 25 s.
    await showNotification.call(this, title, { ...options, requireInteraction: true });
    await (window as unknown as { noteAnnouncement(text: string): unknown }).noteAnnouncement(
      `${title}: ${options?.body}`,
    );
  };
}

/**
 * Looks for one whole entry. As entries stay for good, a text that was already announced is found
 * at once, so a repeated one has to be counted instead.
 */
const isAnnounced = (text: string) => expect.poll(() => announced).toContain(text);

/** Only for when nothing is about to be shown: Chromium loses a notification if somebody asks for the list meanwhile. */
const shown = () =>
  anna.evaluate(async () => {
    const registration = await navigator.serviceWorker.getRegistration();
    // Sorting makes the order independent of the browser. Capitals come before small letters, so
    // the one from "QEL" precedes those from "boris".
    return (await registration?.getNotifications())?.map(({ title, body }) => `${title}: ${body}`).sort();
  });

/** What arrives before the chat has closed is read there, and not announced. */
async function leaveChat() {
  await button(anna, 'Назад').tap();
  await messages(anna).waitFor({ state: 'detached' });
}

/** Taps the notification of the chat. */
const tap = () =>
  anna
    .context()
    .serviceWorkers()[0]
    ?.evaluate(
      `registration.getNotifications({ tag: '${roomId}' }).then(([notification]) =>
         void dispatchEvent(new NotificationEvent('notificationclick', { notification })))`,
    );

/**
 * Appears when notifications are switched on and isn't tied to a chat, so it remains in the lists
 * below until Anna signs out.
 */
const TEST = 'QEL Private Messenger: 🔔 Тестовое пуш-уведомление успешно работает!';

test('a phone shows notifications through a worker, and their tap opens the chat', async () => {
  await openSettings(anna);
  await button(anna, /^Пуш-уведомления/).tap();
  await seesToast(anna, 'Пуш-уведомления включены');
  await boris.session.sendText(roomId, 'Привет');
  await boris.session.sendText(roomId, 'Ты тут?');
  await isAnnounced('boris: Ты тут?');
  // Both messages belong to one chat and share its tag, so the second has taken the place of the
  // first.
  expect(await shown()).toEqual([TEST, 'boris: Ты тут?']);
  // Another tab comes to the front, so the tap has to work while Anna's page is in the background.
  const picture = await anna.context().newPage();
  await picture.goto(new URL('/qel-icon.png', anna.url()).href);
  await tap();
  await message(anna, 'Ты тут?').waitFor();
  // Behind another tab a page gets hardly a frame.
  await picture.close();
  expect(await shown()).toEqual([TEST]);
});

test('a notification goes once its chat is read, or its call is over', async () => {
  await leaveChat();
  await boris.session.sendText(roomId, 'Перезвони');
  await isAnnounced('boris: Перезвони');
  await openChat(anna, 'boris');
  await expect.poll(shown).toEqual([TEST]);

  await leaveChat();
  const user = { id: boris.id, username: 'boris', displayName: 'boris', avatarUrl: '' };
  const call = () => boris.channel.emit('voice:join', { roomId, user });
  call();
  const ring = '📞 boris: boris в голосовом звонке — нажмите, чтобы присоединиться';
  await isAnnounced(ring);
  expect(await shown()).toHaveLength(2);
  // The new connection replaces the one that was in the call. The ring must go although Boris
  // never said that he left.
  await boris.reconnect();
  await expect.poll(shown).toEqual([TEST]);
  call();
  // The same text is in the list from the first call, so only the number 2 shows that it rang
  // again.
  await expect.poll(() => announced.filter((text) => text === ring)).toHaveLength(2);
  expect(await shown()).toHaveLength(2);
  boris.channel.emit('voice:leave');
  await expect.poll(shown).toEqual([TEST]);
});

test('a tap after the page was closed opens a new one with the chat', async () => {
  await boris.session.sendText(roomId, 'Ещё не спишь?');
  await isAnnounced('boris: Ещё не спишь?');
  const [worker] = anna.context().serviceWorkers();
  // Makes the worker believe that no page is open. It then asks for a new window, and the address
  // is kept for the test instead of being opened.
  await worker?.evaluate(`
    clients.matchAll = async () => [];
    clients.openWindow = async (address) => { self.opened = address; };
  `);
  await tap();
  await expect.poll(() => worker?.evaluate('self.opened')).toContain(roomId);
  // Going through a blank page forces a full load. An address that differs only after its `#`
  // would otherwise just move within the open page.
  await anna.goto('about:blank');
  await anna.goto(String(await worker?.evaluate('self.opened')));
  await message(anna, 'Ещё не спишь?').waitFor();
  // After the chat is open, nothing may be left behind the `#`, or a reload would open the same
  // chat again.
  expect(new URL(anna.url()).hash).toBe('');
});

test('whoever signs out leaves no notification behind', async () => {
  await leaveChat();
  // Without something on display, the empty list after signing out would prove nothing.
  expect(await shown()).not.toEqual([]);
  await signOut(anna);
  await expect.poll(shown).toEqual([]);
  // The last test needs the settings of somebody who is signed in.
  await signIn(anna, 'anna', 'correct horse');
});

test('the test says so when a browser has no notifications, or shows none', async () => {
  await openSettings(anna);
  await anna.evaluate(() => {
    // Replaces the method in the page only, so showing fails there as in a browser that blocks it.
    ServiceWorkerRegistration.prototype.showNotification = () => Promise.reject(new TypeError('Blocked'));
  });
  await button(anna, /^Пуш-уведомления/).tap();
  await seesToast(anna, 'Не удалось показать уведомление');
  // The page has no `Notification` from here on and isn't repaired, so this step has to stay the
  // last one.
  await anna.evaluate('delete window.Notification');
  await button(anna, /^Пуш-уведомления/).tap();
  await seesToast(anna, 'Этот браузер не показывает уведомлений');
});
