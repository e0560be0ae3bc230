/*
 * Drives several pages of one browser context and checks what they take over from one another:
 * unsent messages, a draft, the warning about a waiting file, the end of ringing. Boris is a
 * session without a browser, shared by the tests, and he shows what has really arrived. A test
 * registers its own account as a session, makes the friendship and the chat through it, and closes
 * it before the same account signs in on a page.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { OwnUser } from '../protocol/records';
import * as compact from './testing/compact';
import { button } from './testing/page';
import { openTown, signIn, type Town } from './testing/people';
import { befriend, type Person, register } from './testing/session/person';
import * as wide from './testing/wide';

let town: Town;
let boris: Person;

beforeAll(async () => {
  town = await openTown();
  boris = await register(town.server, 'boris', { displayName: 'Борис' });
});
afterAll(async () => {
  boris?.close();
  await town?.close();
});

/**
 * arrive is a function because town is assigned only in beforeAll. The address names the layout,
 * so pages of either kind can be opened in the same context.
 */
const LAYOUTS = {
  phone: { arrive: () => town.phone(), address: '/?layout=mobile', driver: compact },
  desktop: { arrive: () => town.desktop(), address: '/?layout=desktop', driver: wide },
};

test.each(['phone', 'desktop'] as const)(
  'what was sent from a page that has closed goes out from the next one, or from another that is open: %s',
  async (device) => {
    const { arrive, address, driver } = LAYOUTS[device];
    const anna = await register(town.server, device);
    await befriend(anna, boris);
    const { id } = await anna.session.openDM(boris.id);
    await anna.session.sendText(id, 'Привет');
    anna.close();
    await boris.opens(id);

    const first = await arrive();
    const { line } = first;
    await signIn(first, device, 'correct horse');
    const send = async (page: Page, text: string) => {
      await driver.messageField(page).fill(text);
      await button(page, 'Отправить сообщение').click();
    };
    // A page of the same context shares its storage with the first, so nobody has to sign in
    // again.
    const openAnotherPage = async () => {
      const page = await first.context().newPage();
      await page.goto(address);
      await driver.openChat(page, 'Борис');
      return page;
    };

    await driver.openChat(first, 'Борис');
    // Nothing gets through any more, and nothing tells.
    line.delayMs = 60_000;
    // With a minute of delay both messages stay on their way, and the page counts them as being
    // sent, not yet as waiting for a connection.
    await send(first, 'раз');
    await send(first, 'два');
    await first.getByText('Отправка… Осталось сообщений: 2').waitFor();
    line.cut();
    await first.getByText('Нет связи. 2 сообщения отправятся сами').waitFor();
    await first.close();
    // The delay goes back before the line is mended, or the next page would have to wait a minute
    // too. Mending comes after the close, so the two messages are left to the next page.
    line.delayMs = 60;
    line.mend();
    await openAnotherPage();
    await boris.sees('Привет', 'раз', 'два');

    // The page opened before this one stays open. No other is opened after the third closes, so
    // 'три' has to go out from the second.
    const third = await openAnotherPage();
    // The line was taken from the first page but outlives it, and cuts the pages opened later as
    // well.
    line.cut();
    await third.getByText('Переподключение к серверу…').waitFor();
    await send(third, 'три');
    await third.getByText('Нет связи. 1 сообщение отправится само').waitFor();
    await third.close();
    line.mend();
    await boris.sees('Привет', 'раз', 'два', 'три');
  },
);

test.each([
  ['phone', 'phone'],
  ['desktop', 'desktop'],
  ['phone', 'desktop'],
] as const)('two windows of one browser write the same letter: %s and %s', async (one, other) => {
  // The rows share one server, so each pair needs a name of its own, such as phone_desktop.
  const username = `${one}_${other}`;
  const anna = await register(town.server, username);
  await befriend(anna, boris);
  const { id } = await anna.session.openDM(boris.id);
  anna.close();
  await boris.opens(id);

  const first = await town.arrive({ viewport: { width: 1280, height: 800 }, hasTouch: true }, '/');
  await signIn(first, username, 'correct horse');
  const second = await first.context().newPage();
  const open = async (page: Page, layout: keyof typeof LAYOUTS) => {
    const { address, driver } = LAYOUTS[layout];
    await page.goto(address);
    await driver.openChat(page, 'Борис');
    return driver.messageField(page);
  };
  const field = await open(first, one);
  const otherField = await open(second, other);

  await field.fill('Не забыть');
  await expect.poll(() => otherField.inputValue()).toBe('Не забыть');
  // The text came from the other window, so the caret is moved to its end first. pressSequentially
  // types at the caret, where fill would replace the whole draft.
  await otherField.press('End');
  await otherField.pressSequentially(' палатку');
  await expect.poll(() => field.inputValue()).toBe('Не забыть палатку');
  await button(second, 'Отправить сообщение').click();
  await boris.sees('Не забыть палатку');
  await expect.poll(() => field.inputValue()).toBe('');

  first.line.cut();
  await field.fill('раз');
  await button(first, 'Отправить сообщение').click();
  await first.getByText('Нет связи. 1 сообщение отправится само').waitFor();
  await first.close();
  // The first window is gone with 'раз' unsent. The second wrote one message but has to count 2,
  // so it knows of the other, and 'раз' still goes out first.
  await otherField.fill('два');
  await button(second, 'Отправить сообщение').click();
  await second.getByText('Нет связи. 2 сообщения отправятся сами').waitFor();
  first.line.mend();
  await boris.sees('Не забыть палатку', 'раз', 'два');
});

test.each(['phone', 'desktop'] as const)(
  'whoever signs out learns that a file waits in another window: %s',
  async (device) => {
    const username = `owner_${device}`;
    const anna = await register(town.server, username);
    await befriend(anna, boris);
    await anna.session.openDM(boris.id);
    anna.close();

    // The window with the file is a phone in both cases; device decides only the layout of the one
    // that signs out.
    const first = await town.phone();
    await signIn(first, username, 'correct horse');
    const second = await first.context().newPage();
    await second.goto(LAYOUTS[device].address);
    const askToLeave = async () => {
      if (device === 'phone') await compact.openSettings(second);
      await button(second, /^Выйти из (аккаунта|профиля)/).click();
      return second.getByRole('dialog', { name: 'Выйти из аккаунта?' });
    };
    // A locator looks anew at each use, so loss and question serve for both times the dialog is
    // opened.
    const loss = second.getByText('Неотправленное пропадёт.');
    const question = await askToLeave();
    await question.waitFor();
    // count() doesn't wait, so the dialog has to be there first; otherwise 0 would prove nothing.
    expect(await loss.count()).toBe(0);
    await button(question, /^(Отмена|Остаться)$/).click();

    await compact.openChat(first, 'Борис');
    const file = { name: 'маршрут.txt', mimeType: 'text/plain', buffer: Buffer.from('Ладога') };
    await compact.attach(first, /^Файл или документ/, file);
    await first.getByText('маршрут.txt').waitFor();
    // The file is attached but not sent. It waits in the first window, yet the second has to warn
    // of it.
    await askToLeave();
    await loss.waitFor();
    await button(question, 'Выйти').click();
    await first.getByText('Неотправленные файлы и записи пропали.').waitFor();
  },
);

test('a call that is declined in one window rings no more in the other', async () => {
  const anna = await register(town.server, 'decliner');
  await befriend(anna, boris);
  const { id: roomId } = await anna.session.openDM(boris.id);
  anna.close();
  await boris.opens(roomId);

  const first = await town.phone();
  await signIn(first, 'decliner', 'correct horse');
  const second = await first.context().newPage();
  await second.goto(LAYOUTS.desktop.address);
  // The second window has to be up before the call begins, so that both are there to ring.
  await wide.room(second, 'Борис').waitFor();
  const ringing = (page: Page) => button(page, 'Ответить на звонок');

  boris.channel.emit('voice:join', { roomId, user: boris.state.user as OwnUser });
  await Promise.all([first, second].map((page) => ringing(page).waitFor()));
  await button(second, 'Закрыть уведомление').click();
  await ringing(first).waitFor({ state: 'detached' });
  await compact.room(first, 'Идёт звонок').waitFor();
  // Until here Boris was in the call: the ringing in the first window ended because of the second,
  // while the room went on showing the call.
  boris.channel.emit('voice:leave');
});
