/*
 * Drives anna and boris, each on a phone page, through the compact layout against one shared town.
 * The tests tell one story in a fixed order: the friendship, chat and notes made early on are
 * looked for by later tests, and a test starts on whatever screen the one before left open. Steps
 * act on one page and then wait for a text or role, often on the other page, so a wait is itself
 * the check and fails by timing out.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { createRoom, message, openSettings, openTab, requestFriendship, room, send } from './testing/compact';
import { button } from './testing/page';
import { openTown, PASSWORD, register, signIn, type Town } from './testing/people';

const DEV_CODE = 'открой, сезам';

let town: Town;
let anna: Page;
let boris: Page;
// The dev code given to the town here is the one boris types in the last test. Rows, cards and
// group messages are later found by the two display names.
beforeAll(async () => {
  town = await openTown({ devCode: DEV_CODE });
  [anna, boris] = await Promise.all([town.phone(), town.phone()]);
  await Promise.all([
    register(anna, 'anna', { displayName: 'Анна Морозова' }),
    register(boris, 'boris', { displayName: 'Борис Лаптев' }),
  ]);
});
// When openTown fails, town stays undefined, and the optional call keeps this hook from adding an
// error of its own.
afterAll(() => town?.close());

/**
 * Matches a dialog by role alone. Waiting on it directly works only while the page has no more
 * than one, because Playwright refuses a locator that matches several elements.
 */
const sheet = (page: Page) => page.getByRole('dialog');

it('strangers become friends and chat', async () => {
  await requestFriendship(anna, ' @boris ');
  await anna.getByText('@boris • Ожидание').waitFor();

  await openTab(boris, 'Друзья 1 новая заявка');
  await button(boris, 'Принять заявку от @anna').tap();
  await boris.getByText('Список друзей (1)').waitFor();
  await button(anna, 'Чат').tap();
  await send(anna, 'Привет!');

  await openTab(boris, 'Чаты');
  // The unread badge has to be on the row before boris opens the chat and gone once he has read
  // and returned. The later check leaves out the number, so a badge with another count would fail
  // it too.
  await room(boris, 'Привет!').filter({ hasText: '1 непрочитанное' }).tap();
  await message(boris, 'Привет!').waitFor();
  await boris.goBack();
  await room(boris, 'Привет!').filter({ hasNotText: 'непрочитанное' }).waitFor();
  await anna.goBack();
  await openTab(anna, 'Чаты');
  // Boris has opened the message by now, so anna's row is expected to show two ticks in front of
  // her own text.
  await room(anna, '✓✓ Вы: Привет!').waitFor();
});

it('a group without the friends who could not be invited names them', async () => {
  // The abort reaches the page as a network failure, not as an answer from the server. Only the
  // invitation is hit, so the group itself still gets created.
  await anna.route('**/invite', (route) => route.abort());
  await createRoom(anna, 'Онега', { friends: ['Борис'] });
  await anna.getByText('Канал создан. Не удалось пригласить: Борис Лаптев').waitFor();
  // A route stays on the page until it is removed. Left in place, it would also abort the
  // invitation that the next test needs.
  await anna.unroute('**/invite');
  await anna.goBack();
});

it('a group begins with a friend in it, and closes for everybody when it is deleted', async () => {
  await createRoom(anna, 'Ладога', { friends: ['Борис'] });
  // The partial-failure text of the test before starts with the same words, so without exact it
  // would pass for a success here.
  await anna.getByText('Канал создан', { exact: true }).waitFor();
  await send(anna, 'Кто берёт палатку?');

  // Boris has been on his chat list since the first test, so the new group has to turn up there
  // without a reload.
  await room(boris, 'Анна Морозова: Кто берёт палатку?').tap();
  await message(boris, 'Кто берёт палатку?').waitFor();
  await anna.goBack();
  // The menu button is searched for from the row's parent, because it belongs to the same list
  // entry without being part of the row.
  await room(anna, 'Ладога').locator('..').getByRole('button', { name: 'Меню чата' }).tap();
  await button(anna, /^Удалить группу/).tap();
  await button(anna, 'Удалить').tap();
  await anna.getByText('Группа удалена').waitFor();
  // Boris is still inside the group when it is deleted. Seeing a row of his list first proves that
  // he was taken back to it; otherwise a screen without any list would satisfy the "detached" wait
  // below.
  await room(boris, 'Анна Морозова').waitFor();
  await room(boris, 'Ладога').waitFor({ state: 'detached' });
});

it('notes to oneself are kept, found, and cannot be thrown away', async () => {
  await button(anna, 'Избранное').tap();
  await send(anna, 'Код от калитки');
  await anna.goBack();
  await button(anna, 'Поиск чатов').tap();
  // Part of a word has to be enough to find the note, and exactly one chat may match.
  await anna.getByPlaceholder('Поиск по @username или чату').fill('калитк');
  await anna.getByText('Ваши чаты (1)').waitFor();
  const found = room(anna, 'Код от калитки');
  // count() doesn't wait, so a row not yet drawn would also give 0. The wait for «Ваши чаты (1)»
  // above makes sure the result is on screen.
  expect(await found.locator('..').getByRole('button', { name: 'Меню чата' }).count()).toBe(0);

  await anna.getByPlaceholder('Поиск по @username или чату').fill('@bor');
  await button(anna, /^Борис Лаптев @boris/).waitFor();
  await anna.getByPlaceholder('Поиск по @username или чату').fill('такого нет');
  await anna.getByText('Ничего не найдено').waitFor();
  await anna.goBack();
  await anna.getByRole('heading', { name: 'Чаты' }).waitFor();
});

it('a notification opens its chat, and the back button closes one thing after the other', async () => {
  // The id is read now, while the chat list is showing; after the move to the friends tab the row
  // can't be counted on.
  const roomId = await room(anna, 'Борис Лаптев').getAttribute('data-qel-room-row');
  // Fires the page's own event in place of a real notification. The id travels as an argument of
  // evaluate, because a function run in the page can't see the test's variables.
  const tapNotification = (id: string | null) =>
    anna.evaluate(
      (target) => window.dispatchEvent(new CustomEvent('qel:open_room', { detail: { roomId: target } })),
      id,
    );
  await openTab(anna, 'Друзья');
  // No room has this id, so anna gets a message and stays on the friends tab.
  await tapNotification('a room that was left');
  await anna.getByText('Этот чат больше недоступен').waitFor();
  await tapNotification(roomId);
  await button(anna, /^Борис Лаптев/).tap();
  await sheet(anna).getByText('О диалоге').waitFor();

  // Each step back closes only the topmost layer: first the card, then the chat, then the friends
  // tab. The wait for the message field shows that the chat outlived the card.
  await anna.goBack();
  await sheet(anna).waitFor({ state: 'detached' });
  await anna.getByPlaceholder('Сообщение...').waitFor();
  await anna.goBack();
  await anna.getByRole('heading', { name: 'Друзья' }).waitFor();
  await anna.goBack();
  await anna.getByRole('heading', { name: 'Чаты' }).waitFor();
});

it('the chosen theme and font are there after a reload', async () => {
  await openSettings(boris);
  await button(boris, /^Темы и фон чата/).tap();
  await boris.locator('[data-qel-theme-option=brutalist]').tap();
  await boris.getByRole('switch', { name: /Стандартный читаемый шрифт/ }).tap();
  // A reload drops all that the page held in memory, so both attributes checked below have to come
  // from something stored.
  await boris.reload();
  await boris.getByRole('navigation').waitFor();
  // Where the theme's file is slow, the first screen doesn't wait for it.
  await boris.locator('html[data-qel-theme=brutalist][data-qel-readable-font=true]').waitFor();
});

it('a new password signs the other devices out, and everything stays readable', async () => {
  // A second device on anna's account. It makes the change, and her first page is the one that
  // must be signed out.
  const tablet = await town.phone();
  await signIn(tablet, 'anna');
  await openSettings(tablet);
  await button(tablet, /^Сменить пароль/).tap();
  const field = (placeholder: string | RegExp) => sheet(tablet).getByPlaceholder(placeholder);
  const submit = () => button(tablet, 'Сменить пароль').tap();
  await field('Текущий пароль').fill('не тот');
  await field(/^Новый пароль/).fill('новая гавань');
  await field('Повторите новый пароль').fill('новая гавань');
  await submit();
  await tablet.getByRole('alert').getByText('Текущий пароль указан неверно').waitFor();
  // Only this field is filled again, so the second attempt succeeds only if the form kept both
  // new-password fields after the refusal.
  await field('Текущий пароль').fill(PASSWORD);
  await submit();
  await tablet.getByText('Пароль изменён. На других устройствах потребуется войти заново.').waitFor();

  await anna.getByText('Пароль аккаунта был изменён. Войдите с новым паролем.').waitFor();
  await signIn(anna, 'anna', 'новая гавань');
  // Old messages must be readable on both sides of the change: on anna's page after signing in
  // with the new password, and on the tablet, which made the change.
  for (const page of [anna, tablet]) {
    await openTab(page, 'Чаты');
    await room(page, 'Вы: Код от калитки').waitFor();
    await room(page, 'Вы: Привет!').waitFor();
  }
});

it('a developer has to know the code, and then gives people new passwords', async () => {
  const vera = await town.phone();
  await register(vera, 'vera');
  await openSettings(boris);
  // A clickCount of 5 sends the five clicks as one quick series, after which the field for the
  // code is expected.
  await boris.locator('[data-qel-version-badge]').click({ clickCount: 5 });
  await boris.getByPlaceholder('Секретный код').fill('наугад');
  await button(boris, 'Активировать').tap();
  await boris.getByRole('alert').getByText('Неверный код Разработчика').waitFor();
  await boris.getByPlaceholder('Секретный код').fill(DEV_CODE);
  await button(boris, 'Активировать').tap();

  await button(boris, /^Сервер QEL/).tap();
  // An address where no server is expected to answer. It must be refused without being adopted, as
  // the user management below still needs the town's server.
  await boris.getByPlaceholder('https://...').fill('http://localhost:1');
  await button(boris, 'Сохранить').tap();
  await boris.getByRole('alert').getByText('По адресу http://localhost:1 не отвечает сервер QEL').waitFor();
  await boris.goBack();

  await button(boris, /^Управление пользователями/).tap();
  await button(boris, 'Сменить пароль @vera').tap();
  await boris.getByPlaceholder(/^Новый пароль/).fill('от Бориса');
  await boris.getByPlaceholder('Повторите новый пароль').fill('от Бориса');
  await button(boris, 'Сменить пароль').tap();
  await boris.getByText('Пароль @vera изменён. Все его сеансы завершены.').waitFor();
  // Vera does nothing herself: the end of her sessions has to bring her page back to the sign-in
  // form.
  await vera.locator('form').waitFor();
  await signIn(vera, 'vera', 'от Бориса');

  await button(boris, 'Удалить аккаунт @vera').tap();
  await button(boris, 'Удалить аккаунт').tap();
  await boris.getByText('Аккаунт @vera удален').waitFor();
  // The form has to come back a second time, now because the account she had just signed in to is
  // gone.
  await vera.locator('form').waitFor();
});
