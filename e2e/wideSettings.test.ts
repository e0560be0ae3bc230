/*
 * Takes the settings and the developer panel through theme, password and account changes, and
 * watches what these do to other tabs and devices. The tests are one story in order: Anna's new
 * password, the code that opens the developer panel to her, then Boris's new password and the end
 * of his account. The group and its first message from the setup serve as proof that a chat can
 * still be read after a new sign-in.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, it } from 'vitest';
import * as compact from './testing/compact';
import { beginAt, button, sees, seesToast } from './testing/page';
import { openTown, PASSWORD, type PageOnLine, register, signIn, type Town } from './testing/people';
import { acceptFriendship, createRoom, message, openChat, send, sidebar } from './testing/wide';

const DEV_CODE = 'открой, сезам';

let town: Town;
let anna: PageOnLine;
let boris: Page;
beforeAll(async () => {
  town = await openTown({ devCode: DEV_CODE });
  [anna, boris] = await Promise.all([town.desktop(), town.phone()]);
  await Promise.all([
    register(anna, 'anna', { displayName: 'Анна Морозова' }),
    register(boris, 'boris', { displayName: 'Борис Лаптев' }),
  ]);
  // The group below takes Boris from Anna's friends, so the request and its acceptance come first.
  await compact.requestFriendship(boris, 'anna');
  await acceptFriendship(anna, 'boris');
  await createRoom(anna, 'Ладога', { friends: ['Борис'] });
  await send(anna, 'Кто берёт палатку?');
});
afterAll(() => town?.close());

const hasFocus = (page: Page, name: string) => button(page, name).and(page.locator(':focus')).waitFor();

const openPanel = () =>
  beginAt(anna.getByRole('tab', { name: 'Сервер QEL' }), () => button(anna, 'Панель Разработчика').click());

/** By keyboard alone: from the field that has the focus onwards, and Enter in the last one. */
async function typeIntoFields(page: Page, ...texts: string[]): Promise<void> {
  // The text goes to whatever has the focus, so typing waits until the dialog has put it in a
  // field.
  await page.locator('[role=dialog] input:focus').waitFor();
  for (const [place, text] of texts.entries()) {
    await page.keyboard.insertText(text);
    // With three texts, places 0 and 1 end in Tab and place 2 in Enter.
    await page.keyboard.press(place < texts.length - 1 ? 'Tab' : 'Enter');
  }
}

it('the chosen theme reaches another open tab, and is there after a reload', async () => {
  // A page of the same context shares its storage and cookies, so this tab needs no sign-in of its
  // own.
  const otherTab = await anna.context().newPage();
  await otherTab.goto(anna.url());
  await sidebar(otherTab).waitFor();
  await anna.bringToFront(); // behind another tab, a page gets hardly a frame

  await button(anna, 'Оформление и темы').click();
  await anna.locator('[data-qel-theme-modal] [data-qel-theme-option=brutalist]').click();
  await anna.keyboard.press('Escape');
  await hasFocus(anna, 'Оформление и темы');
  await otherTab.locator('html[data-qel-theme=brutalist]').waitFor();
  await otherTab.close();

  await anna.reload();
  await sidebar(anna).waitFor();
  await anna.locator('html[data-qel-theme=brutalist]').waitFor();
});

it('a new password signs the other devices out, and the chats stay readable', async () => {
  const phone = await town.phone();
  await signIn(phone, 'anna');

  await button(anna, 'Настройки').click();
  await button(anna, 'Сменить пароль').press('Enter');
  await typeIntoFields(anna, 'не тот', 'новая гавань', 'новая гавань');
  await sees(anna.getByRole('alert'), 'Текущий пароль указан неверно');
  // Just the first field is filled again before Enter, so the refusal must have kept both entries
  // of the new password.
  await anna.getByPlaceholder('Текущий пароль').fill(PASSWORD);
  await anna.keyboard.press('Enter');
  await seesToast(anna, 'Пароль успешно изменён');
  await anna.getByText('✅ Пароль изменён. На других устройствах потребуется войти заново.').waitFor();
  await hasFocus(anna, 'Сменить пароль');
  await button(anna, 'Закрыть настройки').click();

  await sees(phone, 'Пароль аккаунта был изменён. Войдите с новым паролем.');
  await signIn(phone, 'anna', 'новая гавань');
  // The row is looked up by the text of its last message, so it is found only once this phone can
  // read it.
  await compact.room(phone, 'Кто берёт палатку?').waitFor();
  await phone.close();
});

it('five clicks on the version and the code make a developer', async () => {
  const code = anna.getByPlaceholder('Введите секретный код...');
  await button(anna, 'Настройки').click();
  await anna.locator('[data-qel-version-badge]').click({ clickCount: 5 });
  await code.fill('наугад');
  await button(anna, 'Войти').click();
  await sees(anna.getByRole('alert'), 'Неверный код Разработчика');
  // Counted after the alert, when the answer to the wrong code is in; earlier, the missing button
  // would prove nothing.
  expect(await button(anna, 'Панель Разработчика').count()).toBe(0);

  await code.fill(DEV_CODE);
  await code.press('Enter');
  await anna.getByRole('dialog').waitFor({ state: 'detached' });
  await button(anna, 'Панель Разработчика').click();
  await sees(anna, 'Зарегистрированные аккаунты (2):');
});

it('an address at which no server answers is not stored', async () => {
  await openPanel();
  const address = anna.getByLabel('Адрес сервера подключения:');
  await anna.getByRole('tab', { name: 'Сервер QEL' }).click();
  await address.fill('http://localhost:1');
  await address.press('Enter');
  await anna.getByRole('alert').getByText('По адресу http://localhost:1 не отвечает сервер QEL').waitFor();

  await anna.keyboard.press('Escape');
  await button(anna, 'Панель Разработчика').click();
  // The panel was closed and opened anew, so the field has to show the address in use and not what
  // was typed before.
  expect(await address.inputValue()).toBe(anna.line.url);
  await anna.getByRole('tab', { name: 'Пользователи' }).click();
});

it('somebody who is given a new password is signed out, and reads the group again', async () => {
  await openPanel();
  await button(anna, 'Сменить пароль @boris').click();
  await typeIntoFields(anna, 'от Анны', 'от Анны');
  await seesToast(anna, 'Пароль @boris изменён. Все его сеансы завершены.');
  await hasFocus(anna, 'Сменить пароль @boris');
  await anna.keyboard.press('Escape');

  // Nothing is done on his page: the sign-in form has to come up by itself once his sessions are
  // ended.
  await boris.locator('[name=password]').waitFor();
  await signIn(boris, 'boris', 'от Анны');
  await compact.openChat(boris, 'Ладога');
  await compact.message(boris, 'Кто берёт палатку?').waitFor();
  await compact.send(boris, 'Я беру');
  await openChat(anna, 'Ладога');
  await message(anna, 'Я беру').waitFor();
});

it('a deleted account leaves the list and is signed out', async () => {
  await button(anna, 'Панель Разработчика').click();
  await button(anna, 'Удалить аккаунт @boris').click();
  await button(anna, 'Удалить').click();
  await seesToast(anna, 'Аккаунт @boris удалён');
  // The count was 2 when the panel was first opened, for Anna and Boris; Anna's extra phone added
  // no account.
  await sees(anna, 'Зарегистрированные аккаунты (1):');
  await sees(boris, 'Этот аккаунт удалён.');
});
