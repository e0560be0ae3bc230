/*
 * Tests the message field of the desktop client: drafts, replies, edits, emojis, attachments,
 * voice notes, and what happens to a message that can't be sent. Anna writes on a desktop, and a
 * phone signed in as Boris shows what arrives. Both go back to their common chat before each test,
 * but its messages and an unsent draft carry over. The tests near the end stop the server and
 * change its data, and the last one takes the group away from Anna.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import * as phone from './testing/compact';
import { button, sees, seesToast } from './testing/page';
import { openTown, register, type Town } from './testing/people';
import {
  chooseForMessage,
  createRoom,
  message,
  messageField,
  messages,
  openChat,
  section,
  send,
  writeTo,
} from './testing/wide';

let town: Town;
let anna: Page;
let boris: Page;

beforeAll(async () => {
  town = await openTown();
  [anna, boris] = await Promise.all([town.desktop(), town.phone()]);
  await Promise.all([
    register(anna, 'anna', { displayName: 'Анна' }),
    register(boris, 'boris', { displayName: 'Борис' }),
  ]);
  await createRoom(anna, 'Поход');
  await writeTo(anna, 'boris');
  await send(anna, 'Привет');
  await phone.openChat(boris, 'Анна');
  await phone.send(boris, 'Когда выезжаем?');
});
beforeEach(() => Promise.all([openChat(anna, 'Борис'), phone.openChat(boris, 'Анна')]));
afterAll(() => town?.close());

const typed = () => messageField(anna).inputValue();
const isTyping = () => messageField(anna).evaluate((field) => field === document.activeElement);
const tray = () => anna.getByText(/^Вложения к отправке/);

async function drop(files: { name: string; type: string; bytes: Buffer }[]): Promise<void> {
  // The bytes travel as plain number arrays and become files inside the page, and the handle lets
  // both events carry the same DataTransfer.
  const dataTransfer = await anna.evaluateHandle(
    (dropped) => {
      const transfer = new DataTransfer();
      for (const { name, type, bytes } of dropped)
        transfer.items.add(new File([new Uint8Array(bytes)], name, { type }));
      return transfer;
    },
    files.map((file) => ({ ...file, bytes: [...file.bytes] })),
  );
  await messageField(anna).dispatchEvent('dragenter', { dataTransfer });
  await messageField(anna).dispatchEvent('drop', { dataTransfer });
}

test('a half-written reply survives a reload and an edit in between', async () => {
  await chooseForMessage(anna, 'Когда выезжаем?', /^Ответить/);
  // Typing without a click works because choosing a reply moves the focus into the field.
  await anna.keyboard.type('В субботу');
  await anna.reload();
  await openChat(anna, 'Борис');
  await sees(anna, 'Ответ для Борис');
  expect(await typed()).toBe('В субботу');

  await chooseForMessage(anna, 'Привет', /^(Редактировать|Изменить)/);
  await anna.getByPlaceholder('Редактировать...').fill('');
  await button(anna, 'Сохранить изменения').click();
  await seesToast(anna, 'Текст сообщения не может быть пустым');

  // Escape closes what was opened last: first the emojis, then the edit.
  const emojis = anna.getByRole('dialog', { name: 'Смайлики' });
  await button(anna, 'Смайлики и стикеры').click();
  await emojis.waitFor();
  await anna.keyboard.press('Escape');
  await emojis.waitFor({ state: 'detached' });
  await sees(anna, 'Редактирование сообщения');
  await anna.keyboard.press('Escape');
  // Ending the edit brings back the reply and its draft, and the next words are added to them.
  await sees(anna, 'Ответ для Борис');

  await anna.keyboard.type(' в шесть');
  // An Enter during composition confirms a word in an input method, so it mustn't send the text.
  await messageField(anna).dispatchEvent('keydown', { key: 'Enter', isComposing: true });
  expect(await typed()).toBe('В субботу в шесть');
  await anna.keyboard.press('Enter');
  await phone.message(boris, 'В субботу в шесть').getByText('Когда выезжаем?').waitFor();
});

test('emojis are chosen by keyboard, and a press beside them closes them', async () => {
  const emojis = anna.getByRole('dialog', { name: 'Смайлики' });
  await messageField(anna).fill('Ура');
  await anna.keyboard.press('Shift+Tab');
  await anna.keyboard.press('Enter');
  // Read from the element that has the focus, so the test doesn't depend on which emoji comes
  // first.
  const emoji = await emojis.locator(':focus').innerText();
  await anna.keyboard.press('Enter');
  await emojis.waitFor({ state: 'detached' });
  await expect.poll(isTyping).toBe(true);
  expect(await typed()).toBe(`Ура${emoji}`);

  await button(anna, 'Смайлики и стикеры').click();
  await emojis.waitFor();
  await message(anna, 'Привет').click();
  await emojis.waitFor({ state: 'detached' });
  // Drafts are kept, so the leftover would otherwise turn up in the next test.
  await messageField(anna).clear();
});

test('dropped files go out with one caption and arrive unchanged', async () => {
  // Random bytes make the comparison at the end meaningful: a damaged or exchanged file couldn't
  // pass by chance.
  const pdf = randomBytes(30_000);
  const photo = await anna.screenshot({ clip: { x: 0, y: 0, width: 120, height: 80 } });
  await drop([
    { name: 'озеро.png', type: 'image/png', bytes: photo },
    { name: 'пусто.txt', type: 'text/plain', bytes: Buffer.alloc(0) },
    { name: 'маршрут.pdf', type: 'application/pdf', bytes: pdf },
  ]);
  await seesToast(anna, 'Файл «пусто.txt» пустой (0 байт).');
  await sees(anna, 'Вложения к отправке (2)');
  expect(await anna.locator('[data-qel-edit-pending-photo]').allInnerTexts()).toEqual(['Редактировать']);
  await anna.getByPlaceholder('Подпись...').fill('Наша стоянка');
  await anna.keyboard.press('Enter');

  await phone.message(boris, 'маршрут.pdf').waitFor();
  expect(await isTyping()).toBe(true);
  await phone.message(boris, 'Наша стоянка').locator('img[src^="blob:"]').waitFor();
  expect(await phone.message(boris, 'Наша стоянка').count()).toBe(1);

  const card = button(messages(anna), /маршрут\.pdf/);
  // The wait for the download starts before the click, so a quick download isn't missed.
  const [saved] = await Promise.all([anna.waitForEvent('download'), card.click()]);
  expect(saved.suggestedFilename()).toBe('маршрут.pdf');
  expect(readFileSync(await saved.path()).equals(pdf)).toBe(true);
});

test('a voice note takes the reply along and leaves the text', async () => {
  await messageField(anna).fill('Ещё пишу');
  await chooseForMessage(anna, 'Привет', /^Ответить/);
  await button(anna, 'Записать голосовое сообщение').click();
  const recorder = anna.getByRole('dialog');
  await recorder.locator('[data-qel-start-record]').click();
  // Matches from 0:01 to 0:59 and not 0:00, so about a second has been recorded before it is sent.
  await recorder.getByText(/^0:0[1-9]|^0:[1-5]\d/).waitFor();
  await button(recorder, /^Отправить/).click();
  // The phone then has the text twice: in the message itself and as the quote in the voice note.
  await expect.poll(() => phone.message(boris, 'Привет').count(), { timeout: 20_000 }).toBe(2);
  expect(await anna.getByText(/^Ответ для/).count()).toBe(0);
  expect(await typed()).toBe('Ещё пишу');
});

test('an upload shows in every room, and returns to its own when it fails', async () => {
  let refuse = () => {};
  // The executor runs at once, so refuse already resolves the promise when the route below is set
  // up. Until it is called, the upload hangs and the test can change rooms.
  const refused = new Promise<void>((resolve) => {
    refuse = resolve;
  });
  await anna.route('**/api/upload**', async (route) => {
    await refused;
    await route.fulfill({ status: 400, json: { error: 'Файл не принят' } });
  });
  await drop([{ name: 'паспорт.pdf', type: 'application/pdf', bytes: randomBytes(2048) }]);
  await messageField(anna).fill('Только для тебя');
  await anna.keyboard.press('Enter');

  await openChat(anna, 'Поход');
  // The poll button belongs to the group and not to the chat with Boris, as the count of 0 below
  // shows, so it tells that the room has changed.
  await button(anna, 'Создать опрос').waitFor();
  await sees(anna, 'Загрузка: паспорт.pdf');
  await messageField(anna).fill('Всем привет');
  refuse();
  await seesToast(anna, 'Не отправлено в «Борис». Файл не принят');
  expect(await typed()).toBe('Всем привет');
  expect(await tray().count()).toBe(0);

  // Without the stub the second try reaches the real server, with the text and file that came back
  // to this chat.
  await anna.unrouteAll();
  await openChat(anna, 'Борис');
  await sees(anna, 'Вложения к отправке (1)');
  expect(await typed()).toBe('Только для тебя');
  expect(await button(anna, 'Создать опрос').count()).toBe(0);
  await anna.keyboard.press('Enter');
  await phone.message(boris, 'Только для тебя').getByText('паспорт.pdf').waitFor();
});

test('a text sent offline waits for the connection', async () => {
  await town.server.stop();
  await sees(anna, 'Переподключение к серверу…');
  await messageField(anna).fill('Ты ещё здесь?');
  await anna.keyboard.press('Enter');
  // The text leaves the field at once and is counted in the notice, before any server could have
  // taken it.
  expect(await typed()).toBe('');
  const notice = anna.getByText('Нет связи. 1 сообщение отправится само');
  await notice.waitFor();
  await section(anna, 'apps').click();
  await notice.waitFor();
  await town.server.start();
  await notice.waitFor({ state: 'detached' });
  await openChat(anna, 'Борис');
  await message(anna, 'Ты ещё здесь?').waitFor();
});

test('a refused text comes back, with the reason', async () => {
  await openChat(anna, 'Поход');
  await button(anna, 'Создать опрос').waitFor();
  // Behind the client's back, so that only the server's answer can tell.
  town.server.rows(`UPDATE members SET userId = (SELECT id FROM users WHERE username = 'boris')
    WHERE roomId = (SELECT id FROM rooms WHERE name = 'Поход') RETURNING userId`);
  // The group has Anna as its one member, so the update gives her place to Boris. Her page still
  // shows the open room with its field.
  await messageField(anna).fill('Кто берёт палатку?');
  await anna.keyboard.press('Enter');
  await seesToast(anna, 'Вы не участник этого чата');
  expect(await typed()).toBe('Кто берёт палатку?');
});
