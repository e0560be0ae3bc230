/*
 * Checks how the layout follows the width of the window, and what must survive when a resize, a
 * call or a notification puts something else in front. Anna keeps one resizable page through the
 * run while Boris answers from a phone, and both return to their common chat before each test. Two
 * widths matter: below 1024 px list and chat take turns, and below 768 px the compact layout
 * replaces the wide one. Tests that narrow Anna's window widen it again, since the next one begins
 * with helpers for the wide layout.
 */
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import * as compact from './testing/compact';
import { button, sees, seesToast } from './testing/page';
import { openTown, type PageOnLine, register, signIn, type Town } from './testing/people';
import { createRoom, message, messageField, openChat, room, send, sidebar, writeTo } from './testing/wide';

/**
 * Handed to expect.poll, which would otherwise stop after one second.
 */
const PATIENCE = { timeout: 20_000 };

let town: Town;
/** In a window that follows its width. */
let anna: PageOnLine;
/** On a phone. */
let boris: Page;

beforeAll(async () => {
  town = await openTown();
  // Anna arrives by size alone, at '/', so her layout can change. Pages from town.desktop stay
  // wide even at 320 px, as a test below relies on.
  [anna, boris] = await Promise.all([town.arrive({ viewport: { width: 1280, height: 800 } }, '/'), town.phone()]);
  await Promise.all([
    register(anna, 'anna', { displayName: 'Анна' }),
    register(boris, 'boris', { displayName: 'Борис' }),
  ]);
  await sees(anna, 'Выберите чат или начните новый диалог');
  await writeTo(anna, 'boris');
  // The search test expects «ладогу» to match exactly one message, so no other text in this chat
  // may contain it.
  await send(anna, 'Едем на Ладогу?');
});
beforeEach(async () => {
  // Installed again for each test, which starts it with an empty `announced`.
  await catchNotifications();
  await Promise.all([openChat(anna, 'Борис'), compact.openChat(boris, 'Анна')]);
});
afterAll(() => town?.close());

/** Resolves once the page has followed. */
async function resize(width: number, page: Page = anna): Promise<void> {
  await page.setViewportSize({ width, height: 800 });
  // requestAnimationFrame receives the promise's own resolve, so evaluate returns with the next
  // frame.
  await page.evaluate('new Promise(requestAnimationFrame)');
}
const back = () => button(anna, 'Назад к списку чатов');
/**
 * An element contains itself, so this holds for a focused field as well as for a focus anywhere
 * inside the sidebar.
 */
const hasFocus = (place: Locator) =>
  expect.poll(() => place.evaluate((element) => element.contains(document.activeElement)), PATIENCE).toBe(true);
/**
 * Looked up on the phone of Boris, the sender: the double tick on his message tells that Anna has
 * read it.
 */
const readMark = (text: string) => compact.message(boris, text).getByText('✓✓');

/** Stands in for the desktop's notifications: `announced` lists those shown, `clickNotification` clicks the last. */
function catchNotifications() {
  return anna.evaluate(() => {
    const announced: string[] = [];
    class Caught {
      /**
       * Lets the page believe that permission was given, so it announces without asking.
       */
      static permission = 'granted';
      onclick = () => {};
      close: () => void;
      constructor(_: string, { body }: { body: string }) {
        announced.push(body);
        this.close = () => void announced.splice(announced.indexOf(body), 1);
        // The handler is read at the moment of the click, so one assigned after construction is
        // the one that runs.
        Object.assign(window, { clickNotification: () => this.onclick() });
      }
    }
    Object.assign(window, { Notification: Caught, announced });
  });
}

/** Boris writes, and Anna's window announces it instead of reading it. */
async function writeUnseen(text: string): Promise<void> {
  await compact.send(boris, text);
  // Announcement and badge are awaited first. Only then does the single look at the read mark mean
  // that the message arrived and stayed unread. The badge says 1, so nothing else may be unread in
  // this chat.
  await expect.poll(() => anna.evaluate<string[]>('announced'), PATIENCE).toContain(text);
  await sees(room(anna, 'Борис'), '1 непрочитанное');
  expect(await readMark(text).count()).toBe(0);
}

/** Returns whether the page kept the browser from opening the file. */
function drag(place: Locator, type: 'dragenter' | 'dragleave' | 'drop', name = 'карта.txt'): Promise<boolean> {
  return place.evaluate(
    (element, [type = '', name = '']) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File(['шхеры'], name, { type: 'text/plain' }));
      // dispatchEvent returns false once a listener has called preventDefault, hence the negation.
      // Without `cancelable` it would return true whatever the page did.
      return !element.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }));
    },
    [type, name],
  );
}

it('a wide window loads no compact screens, and keeps the column of messages readable', async () => {
  const scripts = await anna.evaluate(async () => {
    const names = performance.getEntriesByType('resource').map(({ name }) => name);
    return Promise.all(names.filter((name) => name.endsWith('.js')).map(async (name) => (await fetch(name)).text()));
  });
  // A label of the wide layout must be found first. It proves that the scripts were really read,
  // so the missing compact attribute below means something.
  expect(scripts.some((script) => script.includes('Назад к списку чатов'))).toBe(true);
  expect(scripts.some((script) => script.includes('data-qel-m-pinned-banner'))).toBe(false);

  // Twenty sentences of 33 characters, 659 after the trim, would stretch across a 1920 px window
  // if nothing limited the bubble.
  const long = 'Выезжаем в субботу в шесть утра. '.repeat(20).trim();
  await resize(1920);
  await compact.send(boris, long);
  expect((await message(anna, long).boundingBox())?.width).toBeLessThan(900);
});

it('below 1024 px one pane shows, and a chat behind the list is announced, not read', async () => {
  // 1024 itself still shows both panes, so there is no way back to offer; 900 shows one.
  await resize(1024);
  await sidebar(anna).waitFor();
  expect(await back().count()).toBe(0);
  await resize(900);
  await sidebar(anna).waitFor({ state: 'hidden' });
  await messageField(anna).fill('Черновик');
  await back().press('Enter');
  await messageField(anna).waitFor({ state: 'hidden' });
  await hasFocus(room(anna, 'Борис'));

  await writeUnseen('Палатка у меня');
  await anna.evaluate('clickNotification()');
  await readMark('Палатка у меня').waitFor();
  // Reading the message must also close its notification, which takes it off the list.
  expect(await anna.evaluate('announced')).toEqual([]);
  await hasFocus(messageField(anna));
  expect(await messageField(anna).inputValue()).toBe('Черновик');
  await resize(1280);
});

it.each([500, 320])('the wide layout in a window of %d px: what is written and set has room', async (width) => {
  const narrow = await town.desktop();
  await signIn(narrow, 'anna');
  await openChat(narrow, 'Борис');
  // This page is a second sign-in of Anna's with its own context, closed at the end, so her main
  // window keeps its size.
  await resize(width, narrow);
  expect((await messageField(narrow).boundingBox())?.width).toBeGreaterThan(150);

  await button(narrow, 'Назад к списку чатов').click();
  await button(narrow, 'Настройки').click();
  const settings = narrow.getByRole('dialog', { name: 'Настройки' });
  await settings.getByRole('tabpanel').waitFor();
  for (const tab of await settings.getByRole('tab').all()) {
    await tab.click();
    const page = await settings.getByRole('tabpanel').boundingBox();
    expect(page?.width).toBeGreaterThan(250);
    // Left edge plus width must stay inside the window. At 320 px a panel wider than 250 has to
    // start before x = 70.
    expect((page?.x ?? 0) + (page?.width ?? 0)).toBeLessThanOrEqual(width);
  }
  await narrow.context().close();
});

it('under the call view the chat stays as it is, unread, and takes no files', async () => {
  // A handle points at this very element, where a locator would search again. Being visible at the
  // end proves that the chat was covered and not rebuilt.
  const field = await messageField(anna).elementHandle();
  await button(anna, 'Голосовой звонок').click();
  await messageField(anna).waitFor({ state: 'hidden' });
  await writeUnseen('Не могу говорить');
  // The call view has to swallow the drop, so that the browser does not open the file, and yet
  // stage nothing in the chat below.
  expect(await drag(button(anna, 'Вернуться к текстовому чату'), 'drop')).toBe(true);

  await button(anna, 'Вернуться к текстовому чату').click();
  await readMark('Не могу говорить').waitFor();
  expect(await field?.isVisible()).toBe(true);
  expect(await anna.getByText('карта.txt').count()).toBe(0);
  await button(anna.getByRole('main'), 'Завершить звонок').click();
});

it('Ctrl+F searches the chat, and Escape closes only what was opened last', async () => {
  const search = anna.getByPlaceholder('Поиск в чате...');
  await anna.keyboard.press('Control+f');
  await hasFocus(search);
  await anna.keyboard.type('ладогу');
  await sees(anna, '1/1');
  await button(anna.getByRole('main'), 'Удалить диалог').press('Enter');
  await hasFocus(button(anna, 'Отмена'));
  await anna.keyboard.press('Escape');
  await button(anna, 'Отмена').waitFor({ state: 'detached' });

  // The first Escape closed the question alone: the search still holds its text when the focus
  // comes back to it. The next Escape closes the search.
  await anna.keyboard.press('Control+f');
  await hasFocus(search);
  expect(await search.inputValue()).toBe('ладогу');
  await anna.keyboard.press('Escape');
  await hasFocus(messageField(anna));
});

it('a window that crosses 768 px keeps its chat, text, staged file and running upload, both ways', async () => {
  const overlay = anna.getByText('Отпустите файлы для отправки');
  // Holds the upload until `release` below, so it is still running during all the resizing.
  const upload = anna.line.hold('POST /api/upload');
  // Clears a draft that an earlier test may have left, so that Enter sends just the file.
  await messageField(anna).fill('');
  expect(await drag(sidebar(anna), 'drop')).toBe(true);
  await drag(messageField(anna), 'dragenter');
  await overlay.waitFor();
  await drag(messageField(anna), 'drop', 'маршрут.txt');
  await overlay.waitFor({ state: 'detached' });
  await messageField(anna).press('Enter');
  await anna.getByRole('progressbar').waitFor();
  // This second file, карта.txt, is not sent. From here one upload runs, one file is staged and
  // one text is unfinished.
  await drag(messageField(anna), 'drop');
  await messageField(anna).fill('Недописанное');

  // Listening starts once the chat is loaded: a layout that opened the room anew would ask for its
  // messages again.
  const pagesAskedFor: string[] = [];
  anna.on('request', (request) => request.url().includes('/messages?') && pagesAskedFor.push(request.url()));
  // Each step crosses 768 px: 600 and 700 are compact, 1280 shows both wide panes, 900 a single
  // wide one. The button named beside a width exists in that layout and so tells when the switch
  // is done.
  for (const [width, sign] of [
    [600, 'Назад'],
    [1280, 'Выйти из профиля'],
    [700, 'Назад'],
    [900, 'Назад к списку чатов'],
  ] as const) {
    await resize(width);
    await button(anna, sign).waitFor();
    await message(anna, 'Едем на Ладогу?').waitFor();
    await anna.getByText('карта.txt').waitFor();
    await anna.getByRole('progressbar').waitFor();
    expect(await anna.locator('textarea').last().inputValue()).toBe('Недописанное');
  }
  // The room was never closed in between.
  expect(pagesAskedFor).toEqual([]);

  await resize(1280);
  // Signing out would lose the file and the text, so the page has to ask first.
  await button(anna, 'Выйти из профиля').click();
  await anna.getByText('Неотправленное пропадёт.').waitFor();
  await button(anna, 'Остаться').click();
  upload.release();
  await compact.message(boris, 'маршрут.txt').waitFor();
  await resize(1280);
});

it('a recording holds the layout until its dialog closes', async () => {
  const recorder = anna.getByRole('dialog');
  await button(anna, 'Записать голосовое сообщение').click();
  await recorder.locator('[data-qel-start-record]').click();
  await resize(600);
  // Accepts 0:01 to 0:59 but not 0:00, which proves that the recording runs on after the resize.
  await recorder.getByText(/^0:0[1-9]|^0:[1-5]\d/).waitFor();
  await button(recorder, 'Отмена').click();
  // The compact button may appear only now, as the open dialog held back the change to 600 px.
  await button(anna, 'Назад').waitFor();
  await resize(1280);
  await button(anna, 'Выйти из профиля').waitFor();
});

it.each([
  ['wide', 1280],
  ['compact', 600],
])('a recording waits in its chat while a notification is followed, in the %s layout', async (layout, width) => {
  const recorder = anna.getByRole('dialog');
  // The layout is part of both texts, so the second run cannot be satisfied by a message or group
  // of the first.
  const news = `Смотри, что в окне: ${layout}`;
  const group = `Поход: ${layout}`;
  await createRoom(anna, group);
  await resize(width);
  await button(anna, 'Записать голосовое сообщение').click();
  await recorder.locator('[data-qel-start-record]').click();
  await recorder.getByText(/^0:0[1-9]|^0:[1-5]\d/).waitFor();
  await compact.send(boris, news);
  await expect.poll(() => anna.evaluate('announced.at(-1)'), PATIENCE).toBe(news);
  await anna.evaluate('clickNotification()');
  await message(anna, news).waitFor();
  // The dialog leaves the page together with its chat; the recording itself must wait there.
  await recorder.waitFor({ state: 'detached' });

  // Widened first, because openChat here works on the wide layout.
  await resize(1280);
  await openChat(anna, group);
  // The dialog comes back showing a duration, with the recording ready to send.
  await recorder.getByText(/^Длительность/).waitFor();
  await button(recorder, 'Отправить').click();
  await recorder.waitFor({ state: 'detached' });
});

// Stays last, because it deletes the chat that the preparation of each test opens.
it('a chat stays when deleting it fails, and closes on both sides when it succeeds', async () => {
  const remove = async () => {
    await button(anna.getByRole('main'), 'Удалить диалог').click();
    await sees(anna, 'Удалить диалог с «Борис»?');
    await button(anna.locator('[data-qel-confirm-dialog]'), 'Удалить').click();
  };
  // `times: 1` breaks the first attempt only; the second reaches the server.
  await anna.route('**/api/rooms/*?userId=*', (route) => route.abort(), { times: 1 });
  await remove();
  await seesToast(anna, 'Ошибка соединения при удалении диалога');
  await remove();
  await seesToast(anna, 'Диалог удалён');
  await sees(anna, 'Выберите чат или начните новый диалог');
  // The chat that held the focus is gone, so the focus has to move into the list.
  await hasFocus(sidebar(anna));
  await compact.tab(boris, 'Чаты').waitFor();
});
