import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';

/**
 * What is open at the moment, in the order of showing: the constructor below adds to it and
 * `close` takes out. Unlike a browser, it keeps two notifications with the same tag side by side.
 */
const shown: { title: string; options: NotificationOptions; onclick?: () => void }[] = [];
const flashFrame = vi.fn();
const showNotification = vi.fn();

class PageNotification {
  /**
   * Tests set this themselves. `requestPermission` answers 'granted' but leaves it as it is.
   */
  static permission: NotificationPermission = 'granted';
  static requestPermission = vi.fn(async () => 'granted');
  onclick?: () => void;
  close = () => void shown.splice(shown.indexOf(this), 1);
  constructor(
    public title: string,
    public options: NotificationOptions,
  ) {
    shown.push(this);
  }
}

let pages = 0;

/** A module of its own for each test, as each page has one. */
function load(): Promise<typeof import('./notifications')> {
  // A module is cached by its address, so the number must not repeat. What the copy imports keeps
  // its plain address and is shared by all tests, such as the time until which the last sound
  // lasts.
  pages += 1;
  return import(/* @vite-ignore */ `./notifications?page=${pages}`);
}

beforeEach(async () => {
  // Wide enough to count as a desktop. Tests for narrow windows change it, so it is set anew each
  // time.
  await page.viewport(1280, 800);
  shown.length = 0;
  PageNotification.permission = 'granted';
  PageNotification.requestPermission.mockClear();
  vi.stubGlobal('Notification', PageNotification);
  vi.spyOn(window, 'focus').mockReturnValue();
  // The reset also drops the rejection that one test leaves behind.
  showNotification.mockReset().mockResolvedValue({ ok: true });
});

afterEach(() => {
  localStorage.clear();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // Brings back the real `performance.now` and `AudioContext`, which some tests spy on.
  vi.restoreAllMocks();
  flashFrame.mockReset();
});

it('opens the room of a page notification that is clicked', async () => {
  const { initNotifications, showPushNotification } = await load();
  const open = vi.fn();
  await initNotifications();
  // The second call brings the handler that the first one lacked, and the clicks below must reach
  // it.
  await initNotifications(open);
  await showPushNotification({ title: 'Анна', body: 'Привет', roomId: 'r' });
  await showPushNotification({ title: 'Заявка', body: '', type: 'friend' });
  await showPushNotification({ title: 'Проверка', body: '', type: 'message' });

  // The tag is the room where there is one, otherwise `qel_` and the type.
  expect(shown.map(({ title, options }) => [title, options.tag, options.icon])).toEqual([
    ['Анна', 'r', '/qel-icon.png'],
    ['Заявка', 'qel_friend', '/qel-icon.png'],
    ['Проверка', 'qel_message', '/qel-icon.png'],
  ]);
  for (const notification of shown) notification.onclick?.();
  // Three clicks, but two calls: a message without a room leads nowhere, while a friend request is
  // passed on with an empty room.
  expect(open.mock.calls).toEqual([
    ['r', { type: undefined }],
    ['', { type: 'friend' }],
  ]);
});

it.each(['#roomId=r&type=message', '#roomId=r&mark='])('a link from elsewhere opens no room: %s', async (link) => {
  const { initNotifications } = await load();
  const open = vi.fn();
  location.hash = link;
  await initNotifications(open);
  // Neither link carries this browser's mark, so nothing opens. The hash goes all the same,
  // because it is removed before the mark is compared.
  expect([open.mock.calls, location.hash]).toEqual([[], '']);
});

it('rings for each message of a chat, and closes only what is over', async () => {
  const { closeNotifications, showPushNotification } = await load();
  for (const roomId of ['r', 's']) await showPushNotification({ title: roomId, body: '', roomId });
  expect(shown.map(({ options }) => options)).toMatchObject([{ renotify: true }, { renotify: true }]);
  await closeNotifications(({ roomId }) => roomId === 'r');
  expect(shown.map(({ title }) => title)).toEqual(['s']);
});

it('rings once for what two pages announce', async () => {
  // Two copies of the module stand for two open pages of the same browser.
  const pages = [await load(), await load()];
  for (const body of ['Один звонок', 'И ещё один'])
    await Promise.all(pages.map((page) => page.showPushNotification({ title: 'Анна', body, roomId: 'r' })));
  // Each text rings on one page and stays quiet on the other. The second text is new, so it rings
  // again in the same room.
  const rings = [true, false, true, false];
  expect(shown).toMatchObject(rings.map((renotify) => ({ options: { renotify } })));
});

it('keeps an unread message when the call in its chat is over, and one request when another is answered', async () => {
  const { closeNotifications, showPushNotification } = await load();
  await showPushNotification({ title: 'Анна', body: 'Перезвони', roomId: 'r' });
  await showPushNotification({ title: 'Анна', body: 'в звонке', roomId: 'r', type: 'call' });
  for (const invitationId of ['1', '2'])
    await showPushNotification({ title: 'Заявка', body: invitationId, type: 'friend', invitationId });
  // A browser replaces a notification by a newer one with the same tag. So the message, the call
  // and both requests each need their own.
  expect(new Set(shown.map(({ options }) => options.tag)).size).toBe(4);
  await closeNotifications(({ type, invitationId }) => type === 'call' || invitationId === '2');
  expect(shown.map(({ options }) => options.body)).toEqual(['Перезвони', '1']);
});

it('closes them all when somebody signs out, also one whose icon still loads', async () => {
  const { closeNotifications, showPushNotification } = await load();
  await showPushNotification({ title: 'Анна', body: 'Привет', roomId: 'r' });
  // Not awaited, so that closing is asked for without waiting until this one is shown.
  void showPushNotification({ title: 'Борис', body: 'Привет', roomId: 's' });
  await closeNotifications();
  expect(shown).toEqual([]);
});

it('shows an avatar as the icon only when it has few enough pixels, and keeps the order', async () => {
  const pictureOf = async (side: number) => {
    const canvas = new OffscreenCanvas(side, side);
    // Chromium makes no blob of a canvas that has never had a context.
    canvas.getContext('2d');
    return URL.createObjectURL(await canvas.convertToBlob());
  };
  // 2100 × 2100 is 4,410,000 pixels, just over the limit of 2048 × 2048 = 4,194,304. 64 × 64 is
  // far below it.
  const [huge, small] = [await pictureOf(2100), await pictureOf(64)];
  const { showPushNotification } = await load();
  // On a busy machine even these could outlast the wait for an icon.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  // All four start together, and the last has no picture to wait for. It must still come last.
  // With `setTimeout` faked, the broken picture gets the app's icon through its error, not through
  // the time limit.
  await Promise.all(
    [huge, small, 'data:image/png,broken', undefined].map((avatarUrl, place) =>
      showPushNotification({ title: String(place), body: '', roomId: 'r', avatarUrl }),
    ),
  );
  expect(shown.map(({ title, options }) => [title, options.icon])).toEqual([
    ['0', '/qel-icon.png'],
    ['1', small],
    ['2', '/qel-icon.png'],
    ['3', '/qel-icon.png'],
  ]);
});

it('leaves it to the desktop shell, which sounds only when the page was silent', async () => {
  vi.stubGlobal('qelDesktop', { isDesktopShell: true, showNotification, flashFrame });
  const { showPushNotification } = await load();
  await showPushNotification({ title: 'Анна', body: 'Привет' });
  expect(showNotification).toHaveBeenCalledWith({
    title: 'Анна',
    body: 'Привет',
    roomId: '',
    type: 'message',
    silent: true,
  });
  expect(flashFrame).toHaveBeenCalledWith(true);
  expect(shown).toHaveLength(0);

  // When the shell fails, the page has to show the notification itself, hence the one in `shown`
  // at the end.
  showNotification.mockRejectedValue(new Error('gone'));
  // Without `AudioContext` the page can't sound, so `silent` becomes false. The clock has to move
  // past the 450 ms of the first sound, or its result would be given again.
  vi.stubGlobal('AudioContext', undefined);
  // The first sound is over by then.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000);
  await showPushNotification({ title: 'Анна', body: 'Привет' });
  expect(showNotification.mock.lastCall?.[0].silent).toBe(false);
  expect(shown).toHaveLength(1);
});

it('obeys the switch on desktops, which phones and narrow windows ignore', async () => {
  vi.stubGlobal('qelDesktop', { isDesktopShell: true, showNotification, flashFrame });
  const { setDesktopNotifEnabled, showPushNotification } = await load();
  // Counts the sounds too: the switch must silence the page as well as hide the notification.
  const sound = vi.spyOn(window, 'AudioContext');
  setDesktopNotifEnabled(false);
  await showPushNotification({ title: 'Анна', body: 'Привет' });
  expect([sound.mock.calls.length, showNotification.mock.calls.length, shown.length]).toEqual([0, 0, 0]);

  // The switch is still off, but at 768 px it no longer counts. The page then shows the
  // notification itself, and the shell is neither called nor made to flash.
  await page.viewport(768, 800);
  await showPushNotification({ title: 'Анна', body: 'Привет' });
  expect([showNotification.mock.calls.length, flashFrame.mock.calls.length, shown.length]).toEqual([0, 0, 1]);
});

it.each([1280, 390])('asks in a window of %d px at the first gesture, and once', async (width) => {
  await page.viewport(width, 800);
  PageNotification.permission = 'default';
  const { initNotifications } = await load();
  await initNotifications();
  expect(PageNotification.requestPermission).not.toHaveBeenCalled();
  // Two gestures of different kinds, one question. The permission still reads 'default' after the
  // first, so it alone wouldn't prevent a second.
  window.dispatchEvent(new PointerEvent('pointerup'));
  window.dispatchEvent(new KeyboardEvent('keydown'));
  expect(PageNotification.requestPermission).toHaveBeenCalledOnce();
});

// Each row holds the page's permission, whether the shell is there, and the answer. A shell
// outweighs a refusal by the browser.
it.each([
  ['granted', false, true],
  ['denied', false, false],
  ['denied', true, true],
] as const)('can notify when the page is %s and a desktop shell is there: %s', async (permission, inShell, answer) => {
  PageNotification.permission = permission;
  if (inShell) vi.stubGlobal('qelDesktop', { isDesktopShell: true });
  expect(await (await load()).requestNotificationPermission()).toBe(answer);
});

it('what only comes back makes no sound', async () => {
  // Opens, but has none of the methods of a real one, so playing fails and counts as not heard.
  // That is why the second notification below has `silent: false`.
  const openAudio = vi.fn();
  vi.stubGlobal('AudioContext', openAudio);
  // The sounds of earlier tests are over by then.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 10_000);
  const { showPushNotification } = await load();
  const notify = (isQuiet: boolean) => showPushNotification({ title: '📞', body: '', roomId: 'r', isQuiet });
  await notify(true);
  expect(openAudio).not.toHaveBeenCalled();
  await notify(false);
  expect(openAudio).toHaveBeenCalled();
  // Both are for the same room: the quiet one neither sounds nor rings again, the ordinary one may
  // do both.
  expect(shown).toMatchObject([
    { options: { silent: true, renotify: false } },
    { options: { silent: false, renotify: true } },
  ]);
});
