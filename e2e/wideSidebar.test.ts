/*
 * Works the desktop sidebar, much of it from the keyboard: search, chat rows, unread counts,
 * friends and the making of groups. Boris answers from a phone page and Vera from a session
 * without a screen, so effects are also seen from outside. Some requests are held back or refused
 * on Anna's line to check what her page does in between. The tests build on each other: the chat
 * with Boris, his friendship, the group and Vera's friendship come from earlier ones.
 */
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import * as phone from './testing/compact';
import { button, sees, seesToast } from './testing/page';
import { openTown, type PageOnLine, register, type Town } from './testing/people';
import { type Person, register as registerSession } from './testing/session/person';
import { acceptFriendship, createRoom, message, openChat, room, searchField, section, sidebar } from './testing/wide';

let town: Town;
let anna: PageOnLine;
/** On a phone. */
let boris: Page;
/** She has no screen. */
let vera: Person;

beforeAll(async () => {
  town = await openTown();
  [anna, boris, vera] = await Promise.all([
    town.desktop(),
    town.phone(),
    registerSession(town.server, 'vera', { displayName: 'Вера' }),
  ]);
  await Promise.all([
    register(anna, 'anna', { displayName: 'Анна' }),
    register(boris, 'boris', { displayName: 'Борис' }),
  ]);
});
afterAll(async () => {
  vera?.close();
  await town?.close();
});

/** Reaches the control with the Tab key alone. */
async function tabTo(target: Locator): Promise<void> {
  await target.waitFor({ state: 'attached' });
  // Each round looks first and presses after, so a target must have the focus after at most 79
  // presses; the 80th leads to the error.
  for (let presses = 0; presses < 80; presses += 1) {
    if (await target.evaluate((element) => element === document.activeElement)) return;
    await target.page().keyboard.press('Tab');
  }
  throw new Error(`Tab never reaches ${target}`);
}

async function pressByKeys(target: Locator, key = 'Enter'): Promise<void> {
  await tabTo(target);
  await target.page().keyboard.press(key);
}

const dialog = (name: string) => anna.getByRole('dialog', { name });
const friend = (username: string) =>
  sidebar(anna)
    .getByRole('listitem')
    .filter({ hasText: `@${username}` });
const refusal = (error: string) => ({ status: 503, error });

test('by keyboard alone: a stranger is found and written to, and the row shows the ticks', async () => {
  await sees(anna, 'У вас пока нет активных чатов');
  await tabTo(searchField(anna));
  await anna.keyboard.type('@borisx');
  await sees(anna, 'По запросу «@borisx» ничего не найдено');
  // Escape empties the search and leaves the focus in it, so the next name can be typed at once.
  await anna.keyboard.press('Escape');
  await anna.keyboard.type('@boris');
  await pressByKeys(button(sidebar(anna), 'Написать'));
  await room(anna, 'Борис').waitFor();
  expect(await searchField(anna).inputValue()).toBe('');

  await tabTo(anna.getByPlaceholder('Сообщение...'));
  await anna.keyboard.type('Привет');
  await anna.keyboard.press('Enter');
  // The space after the tick matters: one tick matches, two don't. The second tick comes once
  // Boris has opened the chat on his phone.
  await room(anna, /Борис✓ .*Привет/).waitFor();
  // A row's text runs together without spaces, so the preview is followed directly by the number
  // of unread messages.
  await phone.room(boris, /Привет1 непрочитанное/).tap();
  await room(anna, /Борис✓✓ /).waitFor();

  // Choosing the chat that is open already leads back into its field.
  await pressByKeys(room(anna, 'Борис'));
  await anna.getByPlaceholder('Сообщение...').and(anna.locator(':focus')).waitFor();
});

test('unread messages count in the row and on the tab until the chat is opened', async () => {
  await phone.openChat(boris, 'Анна');
  // Messages count as unread until their chat is opened, so Anna first moves away from the one
  // with Boris.
  await pressByKeys(button(sidebar(anna), 'Избранное'));
  await room(anna, 'Избранное').and(anna.locator('[aria-current]')).waitFor();
  expect(await button(anna, 'Покинуть группу').count()).toBe(0);

  await phone.send(boris, 'Кто это?');
  await phone.send(boris, 'А, узнал');
  await room(anna, /А, узнал2 непрочитанных/).waitFor();
  expect(await section(anna, 'chats').textContent()).toBe('Чаты2');
  // The list must hold just these two rows, with the room of the newest message on top.
  expect(await anna.locator('[data-qel-room-row]').allTextContents()).toEqual([
    expect.stringContaining('А, узнал'),
    expect.stringContaining('Избранное'),
  ]);

  // Tab enters the list at the open room and passes no other row; the arrows do.
  const focused = anna.locator(':focus');
  await tabTo(room(anna, 'Избранное'));
  await anna.keyboard.press('Tab');
  expect(await sidebar(anna).locator('footer :focus').count()).toBe(1);
  await anna.keyboard.press('Shift+Tab');
  await anna.keyboard.press('ArrowUp');
  // The arrow moves the focus alone: the chat with Boris isn't opened, and its two messages are
  // still unread below.
  await room(anna, 'Борис').and(focused).waitFor();

  // The row's own button asks its question and leaves the chat unread.
  await pressByKeys(button(sidebar(anna), 'Удалить диалог'));
  await sees(anna, 'Удалить диалог с «Борис»?');
  await anna.keyboard.press('Escape');
  expect(await section(anna, 'chats').textContent()).toBe('Чаты2');

  await tabTo(room(anna, 'Избранное'));
  await anna.keyboard.press('ArrowUp');
  await anna.keyboard.press('Space');
  await message(anna, 'А, узнал').waitFor();
  // Anchored at both ends, so the tab matches only when no number follows its name.
  await section(anna, 'chats')
    .filter({ hasText: /^Чаты$/ })
    .waitFor();
  await button(boris, 'Назад').tap();
});

test('the start of a long message stands in the list after a reload too', async () => {
  await Promise.all([openChat(anna, 'Борис'), phone.openChat(boris, 'Анна')]);
  // Eighteen characters forty times plus nine in front make 729, much longer than the start that
  // is looked for below.
  await phone.send(boris, `Маршрут: ${'через лес и поле, '.repeat(40)}`);
  await message(anna, 'Маршрут').waitFor();
  await Promise.all([anna.reload(), boris.reload()]);
  await room(anna, 'Маршрут: через лес').waitFor();
  await phone.room(boris, 'Вы: Маршрут: через лес').waitFor();
});

test('by keyboard alone: a friend is asked for, and invited into a new group', async () => {
  const username = anna.getByPlaceholder('username друга');
  await pressByKeys(section(anna, 'chats'), 'ArrowRight');
  await tabTo(username);
  await anna.keyboard.type('borisx');
  await anna.keyboard.press('Enter');
  // The answer stands between the tabs and the field, and covers neither.
  const answer = await sidebar(anna)
    .getByText(/не найден/)
    .boundingBox();
  const tabs = await section(anna, 'friends').boundingBox();
  // Page coordinates grow downwards. With tabs from 50 to 90 and the field at 130, the answer has
  // to fit between 90 and 130. Without an answer its y is undefined and the first check fails.
  expect(answer?.y).toBeGreaterThanOrEqual((tabs?.y ?? 0) + (tabs?.height ?? 0));
  expect((answer?.y ?? 0) + (answer?.height ?? 0)).toBeLessThanOrEqual((await username.boundingBox())?.y ?? 0);
  // One Backspace turns borisx into boris, provided the refusal left the entry and the focus in
  // the field.
  await anna.keyboard.press('Backspace');
  await pressByKeys(button(anna, 'Запрос'));
  await sees(anna, '@boris • Ожидание');
  await expect.poll(() => username.inputValue()).toBe('');
  await phone.acceptFriendship(boris, 'anna');
  await sees(anna, '@boris • В сети');

  await pressByKeys(button(anna, 'Создать новую группу или голосовой канал'));
  await dialog('Создать группу или канал').waitFor();
  await anna.keyboard.type('Поход');
  await pressByKeys(anna.getByRole('checkbox', { name: 'Борис' }), 'Space');

  // The room opens while the invitation is still on its way.
  const invitation = anna.line.hold('POST /api/rooms/*/invite');
  await pressByKeys(button(anna, 'Создать группу'));
  await dialog('Создать группу или канал').waitFor({ state: 'detached' });
  // The invitation is still held here, so neither the closed dialog nor the open room may depend
  // on its answer.
  await anna.getByRole('main').getByText('Поход').first().waitFor();
  invitation.release();
  await sees(anna, 'В «Поход» приглашено друзей: 1');
  await phone.openChat(boris, 'Поход');
  await phone.send(boris, 'Я с вами');
  await message(anna, 'Я с вами').waitFor();
});

test('a refused invitation says why and keeps its dialog', async () => {
  await vera.session.friendRequest({ targetUsername: 'anna' });
  await section(anna, 'friends').filter({ hasText: 'Друзья1' }).waitFor();
  await acceptFriendship(anna, 'vera');
  await sidebar(anna).and(anna.locator(':focus')).waitFor();

  const invite = button(dialog('Пригласить @vera в беседу'), /Пригласить$/);
  await button(friend('vera'), 'В беседу').click();
  // The exact list shows that the group is the one room offered; Избранное and the chat with Boris
  // aren't in it.
  expect(await invite.allTextContents()).toEqual(['ПоходБеседаПригласить']);
  anna.line.fail('POST /api/rooms/*/invite', refusal('Сервер занят'));
  await invite.click();
  await seesToast(anna, 'Сервер занят');
  // The refusal applied to one request, so the same button in the dialog that stayed open now
  // succeeds.
  await invite.click();
  await sees(anna, 'Друг @vera добавлен в беседу «Поход»!');
  await vera.findsRoom('Поход');
});

test('a refused creation keeps what was entered, and a failed invitation is named', async () => {
  anna.line.fail('POST /api/rooms/create', refusal('Слишком много бесед'));
  anna.line.fail('POST /api/rooms/*/invite', refusal('Сервер занят'));
  await button(anna, 'Создать новую группу или голосовой канал').click();
  await anna.getByLabel('Название группы').fill('Сборы');
  await anna.getByRole('checkbox', { name: 'Вера' }).check();
  await button(anna, 'Создать группу').click();
  await seesToast(anna, 'Слишком много бесед');
  // Nothing is entered again: the name and the ticked friend have to outlast the refusal. This
  // time the room is made, and the refusal set up for the invitation takes effect.
  await button(anna, 'Создать группу').click();
  await seesToast(anna, 'Не удалось пригласить в «Сборы»: Вера');
});

test('a group that is created late does not cover the chat that was opened meanwhile', async () => {
  const late = anna.line.hold('POST /api/rooms/create');
  await button(anna, 'Создать новую группу или голосовой канал').click();
  await anna.getByLabel('Название группы').fill('Когда-нибудь');
  await button(anna, 'Создать группу').click();
  // She leaves the dialog once the request is under way; leaving earlier would test nothing about
  // a late answer.
  await late.given;
  await anna.keyboard.press('Escape');
  await openChat(anna, 'Борис');
  late.release();
  await room(anna, 'Когда-нибудь').waitFor();
  expect(await room(anna, 'Борис').and(anna.locator('[aria-current]')).count()).toBe(1);
});

test("the search shows the server's rooms first, and opens one from any section and filter", async () => {
  const { id } = await vera.findsRoom('Поход');
  await createRoom(anna, 'Поход: связь', { voice: true });
  await section(anna, 'chats').click();
  await anna.getByRole('tab', { name: 'ЛС' }).click();
  await section(anna, 'friends').click();

  // The stubbed answer carries an id and a type but no name, so the name shown comes from what
  // Anna's page already knows of the room.
  await anna.route('**/api/search?*', (route) => route.fulfill({ json: { rooms: [{ id, type: 'text' }] } }));
  await searchField(anna).fill('поход');
  const found = button(sidebar(anna), /Открыть$/);
  await found.first().waitFor();
  expect(await found.allTextContents()).toEqual(['ПоходТекстовая группаОткрыть', 'Поход: связьГолосовой каналОткрыть']);
  await found.first().click();
  await room(anna, 'Я с вами').and(anna.locator('[aria-current]')).waitFor();
  expect(await searchField(anna).inputValue()).toBe('');
});

test('a friend is removed after a question', async () => {
  await section(anna, 'friends').click();
  // The capitals match the display name Вера whatever the case; the username vera is in Latin
  // letters and can't match.
  await anna.getByPlaceholder('Поиск среди друзей...').fill('ВЕР');
  await friend('boris').waitFor({ state: 'detached' });
  await pressByKeys(button(friend('vera'), 'Удалить из друзей'));
  await sees(anna, 'Удалить @vera из друзей?');
  await button(anna, 'Удалить').click();
  await seesToast(anna, '@vera удалён из друзей');
  // The filter outlasts the removal, so the list is empty until it is cleared.
  await sees(anna, 'По запросу «ВЕР» друзья не найдены');
  await button(anna, 'Очистить фильтр друзей').click();
  await friend('boris').waitFor();
});
