import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { message, messages, openSettings, signOut } from './testing/compact';
import { button, seesToast } from './testing/page';
import { openTown, signIn, type Town } from './testing/people';
import { type Person, registerWriter } from './testing/session/person';

let town: Town;
let anna: Page;
let boris: Person;
let roomId: string;

beforeAll(async () => {
  town = await openTown();
  ({ writer: boris, roomId } = await registerWriter(town.server));
  anna = await town.phone();
  await anna.context().grantPermissions(['notifications']);
  await signIn(anna, 'anna', 'correct horse');
});
afterAll(async () => {
  boris?.close();
  await town?.close();
});

/** As browsers on phones do. */
const refuseFromPages = () =>
  anna.evaluate(() => {
    const construct = () => {
      throw new TypeError('Illegal constructor');
    };
    window.Notification = new Proxy(Notification, { construct });
  });

const shown = () =>
  anna.evaluate(async () => {
    const registration = await navigator.serviceWorker.getRegistration();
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

test('a phone shows notifications through a worker, and their tap opens the chat', async () => {
  await refuseFromPages();
  await openSettings(anna);
  await button(anna, /^Пуш-уведомления/).tap();
  await seesToast(anna, 'Пуш-уведомления включены');
  await boris.session.sendText(roomId, 'Привет');
  await boris.session.sendText(roomId, 'Ты тут?');
  await expect
    .poll(shown)
    .toEqual(['QEL Private Messenger: 🔔 Тестовое пуш-уведомление успешно работает!', 'boris: Ты тут?']);
  const picture = await anna.context().newPage();
  await picture.goto(new URL('/qel-icon.png', anna.url()).href);
  await tap();
  await message(anna, 'Ты тут?').waitFor();
  await expect.poll(shown).toHaveLength(1);
});

test('a tap after the page was closed opens a new one with the chat', async () => {
  await leaveChat();
  await boris.session.sendText(roomId, 'Ещё не спишь?');
  await expect.poll(shown).toContain('boris: Ещё не спишь?');
  const [worker] = anna.context().serviceWorkers();
  await worker?.evaluate(`
    clients.matchAll = async () => [];
    clients.openWindow = async (address) => { self.opened = address; };
  `);
  await tap();
  await expect.poll(() => worker?.evaluate('self.opened')).toContain(roomId);
  await anna.goto('about:blank');
  await anna.goto(String(await worker?.evaluate('self.opened')));
  await message(anna, 'Ещё не спишь?').waitFor();
  expect(new URL(anna.url()).hash).toBe('');
});

test('whoever signs out leaves no notification behind', async () => {
  await leaveChat();
  expect(await shown()).not.toEqual([]);
  await signOut(anna);
  await expect.poll(shown).toEqual([]);
  await signIn(anna, 'anna', 'correct horse');
});

test('the test says so when a browser has no notifications, or shows none', async () => {
  await refuseFromPages();
  await openSettings(anna);
  await anna.evaluate(() => {
    ServiceWorkerRegistration.prototype.showNotification = () => Promise.reject(new TypeError('Blocked'));
  });
  await button(anna, /^Пуш-уведомления/).tap();
  await seesToast(anna, 'Не удалось показать уведомление');
  await anna.evaluate('delete window.Notification');
  await button(anna, /^Пуш-уведомления/).tap();
  await seesToast(anna, 'Этот браузер не показывает уведомлений');
});
