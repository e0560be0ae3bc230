/*
 * Takes one group and one direct chat through the drawer that opens beside a chat, mostly by
 * keyboard. Setup gives Anna a group with Boris and Vera and a friend, Gleb, who is not in it yet
 * and acts through a bare session. The tests form one story and depend on their order: Gleb is
 * invited, the group goes from «Поход» to «Ладога», Vera is removed, Boris gets a new key, Anna a
 * new name, and the group is deleted. Member counts and names in later tests rest on these steps.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { administrationOf } from '../src/settings/developer/administration';
import * as compact from './testing/compact';
import { hasFocus, pressByKeys, walkTo } from './testing/keyboard';
import { beginAt, button, sees, seesToast } from './testing/page';
import { openTown, type PageOnLine, register, signIn, type Town } from './testing/people';
import { type Person, register as registerSession } from './testing/session/person';
import { chooseForMessage, message, messageField, openChat, room, send, writeTo } from './testing/wide';

/**
 * The server is opened with this code, and Gleb's session presents the same one before it resets a
 * password.
 */
const DEV_CODE = 'открой, сезам';

let town: Town;
/** She owns the group, and manages it by keyboard. */
let anna: PageOnLine;
let boris: Page;
/** On a phone. */
let vera: Page;
/** He has no screen: only what he sends and receives matters. */
let gleb: Person;
let roomId: string;

/**
 * Matched by its beginning, so that one locator serves the drawer of a group and that of a direct
 * chat.
 */
const drawer = (page: Page) => page.getByRole('dialog', { name: /^Вложения и / });
/**
 * Tab names carry counts, so choosing «Файлы (1)» also checks that one file is listed.
 */
const drawerTab = (page: Page, name: string) => drawer(page).getByRole('tab', { name, exact: true });
const profile = (page: Page) => page.getByRole('dialog', { name: 'Профиль пользователя' });
const question = (page: Page) => page.locator('[data-qel-confirm-dialog]');

/**
 * Goes to the selected tab first and from there along the row by arrow. No Enter follows: reaching
 * a tab by arrow is expected to open it.
 */
async function chooseTab(page: Page, name: string): Promise<void> {
  await walkTo(drawer(page).getByRole('tab', { selected: true }));
  await walkTo(drawerTab(page, name), 'ArrowRight');
}

/**
 * The button has this same name in direct chats, where openDrawer is used as well.
 */
const drawerButton = (page: Page) => button(page, 'История медиа, файлов и настройки группы');

async function openDrawer(page: Page): Promise<void> {
  await drawerButton(page).press('Enter');
  await drawer(page).waitFor();
}

/** Where most tests begin: the group and its drawer are open. */
async function seeGroup(page: Page): Promise<void> {
  await beginAt(drawer(page), async () => {
    // Either name is accepted, because the rename test changes it halfway through the run.
    await openChat(page, /Поход|Ладога/);
    await openDrawer(page);
  });
}

/**
 * The key goes to the page, not to the dialog, so whatever is on top receives it. Waiting until
 * the dialog is gone keeps a following Escape from hitting one that is still closing.
 */
async function closeByEscape(dialog: Locator): Promise<void> {
  await dialog.page().keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
}

/**
 * Waits for the list first, because allTextContents does not wait and would return an empty array
 * for a list not yet drawn.
 */
async function readDigits(place: Locator): Promise<string[]> {
  const digits = place.getByRole('list', { name: 'Safety Number' });
  await digits.waitFor();
  return digits.getByRole('listitem').allTextContents();
}

beforeAll(async () => {
  town = await openTown({ devCode: DEV_CODE });
  // Anna's account is made through a session, which can accept Gleb and create the group below;
  // her page then signs in with the same password.
  const annasSession = await registerSession(town.server, 'anna', { displayName: 'Анна', password: 'у причала' });
  [anna, boris, vera, gleb] = await Promise.all([
    town.desktop(),
    town.desktop(),
    town.phone(),
    registerSession(town.server, 'gleb', { displayName: 'Глеб' }),
  ]);
  // Boris and Vera have to be registered before the search by username further down can find them.
  await Promise.all([
    signIn(anna, 'anna', 'у причала'),
    register(boris, 'boris', { displayName: 'Борис' }),
    register(vera, 'vera', { displayName: 'Вера' }),
  ]);

  const { session } = annasSession;
  await gleb.session.friendRequest({ targetUsername: 'anna' });
  // Gleb's request reaches Anna's session after a delay, and its friendshipId is needed to accept
  // it.
  const request = await annasSession.until("Gleb's request", ({ incoming }) => incoming[0]);
  await session.friendRespond(request.friendshipId, 'accept');
  roomId = (await session.createRoom('Поход', 'text', [])).room.id;
  // These two registered in their pages, so their user records are looked up by name. Gleb is left
  // out on purpose of the first test, which invites him.
  for (const username of ['boris', 'vera']) {
    for (const user of (await session.search(username)).users) await session.inviteToRoom(roomId, user);
  }
  annasSession.close();
});
afterAll(async () => {
  gleb?.close();
  await town?.close();
});

test('a friend is found and invited, and only the owner may manage the group', async () => {
  await Promise.all([anna, boris].map(seeGroup));
  await sees(anna, 'В этом чате пока нет отправленных фотографий');
  await chooseTab(anna, 'Участники и приглашения (3)');
  await walkTo(anna.locator('[data-qel-room-invite-search]'));
  // Boris is in the group but is no friend of Anna's, so the search among friends must not find
  // him.
  await anna.keyboard.type('борис');
  await sees(anna, 'По запросу «борис» друзья не найдены');
  await pressByKeys(button(anna, 'Очистить поиск друзей'));
  await pressByKeys(button(drawer(anna), 'Пригласить'));
  await sees(anna, 'Все ваши друзья уже состоят в этой беседе (или список друзей пуст)');

  // Boris's drawer was already open when Gleb was invited, so the count has to rise from 3 to 4
  // without reopening it.
  await drawerTab(boris, 'Участники и приглашения (4)').click();
  await sees(drawer(boris), '@gleb');
  const ownersControls = (page: Page) => drawer(page).getByText(/^(Кикнуть|Настройки группы)$/);
  // Three other members with «Кикнуть» each and one settings tab make four. count does not wait,
  // so both drawers have shown the result of the invitation before it is read.
  expect(await ownersControls(anna).count()).toBe(4);
  expect(await ownersControls(boris).count()).toBe(0);
  // Later tests send files and a poll from Gleb's session, so it has to know the room by now.
  await gleb.findsRoom('Поход');
  await gleb.opens(roomId);
});

test('shared files open from their tabs, and Escape closes one thing at a time', async () => {
  await seeGroup(boris);
  // Random bytes make the comparison after the download strict: no other content could match them.
  const route = randomBytes(20_000);
  const share = (fileName: string, bytes: Buffer, type: string) =>
    gleb.session.sendMedia(roomId, { type: 'file', fileName, file: new Blob([new Uint8Array(bytes)], { type }) });
  // A small screenshot is a real PNG that the viewer can show. Both items are sent with type
  // 'file', yet the picture is expected under «Фото» and the document under «Файлы».
  await share('озеро.png', await boris.screenshot({ clip: { x: 0, y: 0, width: 40, height: 40 } }), 'image/png');
  await share('маршрут.pdf', route, 'application/pdf');

  await chooseTab(boris, 'Файлы (1)');
  // Listening starts before the press, so a quick download is not missed.
  const [saved] = await Promise.all([
    boris.waitForEvent('download'),
    pressByKeys(button(drawer(boris), /маршрут\.pdf/)),
  ]);
  expect(readFileSync(await saved.path()).equals(route)).toBe(true);

  await chooseTab(boris, 'Фото (1)');
  await pressByKeys(button(drawer(boris), 'Открыть фотографию'));
  await button(boris, 'Закрыть просмотр изображения').waitFor();
  await closeByEscape(boris.getByRole('dialog', { name: 'озеро.png' }));
  expect(await drawer(boris).isVisible()).toBe(true);
  await closeByEscape(drawer(boris));
  // The focus has to return to the button that opened the drawer, or a keyboard user would lose
  // their place. It is polled because it may move after the drawer is gone.
  await expect.poll(() => hasFocus(drawerButton(boris))).toBe(true);
});

test('a failed rename says why and keeps the name for the next try', async () => {
  await seeGroup(anna);
  const banner = anna.locator('[data-qel-room-info-error]');
  await chooseTab(anna, 'Настройки группы');
  // The request is cut off inside the browser, so the server keeps the old name and the page sees
  // a broken connection.
  await anna.route('**/rename', (request) => request.abort());
  // The spaces around the name must not be kept: the question in the next test quotes «Ладога»
  // without them.
  await anna.getByPlaceholder('Название группы').fill(' Ладога ');
  await anna.keyboard.press('Enter');
  await sees(banner, 'Ошибка соединения при переименовании группы');

  await anna.unroute('**/rename');
  // Nothing is typed again. The second Enter works only if the field still holds both the name and
  // the focus.
  await anna.keyboard.press('Enter');
  await seesToast(anna, 'Название группы обновлено');
  await banner.waitFor({ state: 'detached' });
  await room(boris, 'Ладога').waitFor();
});

test('a removed member loses the room, and the others go on with old and new messages', async () => {
  await Promise.all([seeGroup(anna), openChat(boris, /Поход|Ладога/)]);
  // Builds option-0 «В лесу» and option-1 «У озера», both without votes, so Boris's single vote
  // later makes the total 1.
  const options = ['В лесу', 'У озера'].map((text, place) => ({ id: `option-${place}`, text, votes: [] }));
  const poll = { id: 'poll', question: 'Где ночуем?', options, totalVotes: 0 };
  const pollData = { ...poll, isAnonymous: false, isMultiple: false, closed: false };
  await gleb.session.sendText(roomId, '📊 Где ночуем?', { type: 'poll', pollData });
  await send(boris, 'Выходим в семь');
  // Finds the room in Vera's list by its last message, which shows that she still receives
  // messages just before her removal.
  await compact.room(vera, 'Выходим в семь').waitFor();

  await chooseTab(anna, 'Участники и приглашения (4)');
  await pressByKeys(button(anna, 'Исключить Вера'));
  await sees(question(anna), 'Пользователь @vera потеряет доступ к группе «Ладога».');
  // The focus starts on «Отмена», so a hasty Enter removes nobody.
  await expect.poll(() => hasFocus(button(question(anna), 'Отмена'))).toBe(true);
  await pressByKeys(button(question(anna), 'Исключить'));
  await seesToast(anna, 'Участник исключён из группы');
  await compact.room(vera, 'Ладога').waitFor({ state: 'detached' });
  await sees(anna, 'Участники беседы (3)');
  // The question must be gone before Escape is pressed, or the key could go to it instead of the
  // drawer.
  await question(anna).waitFor({ state: 'detached' });
  await closeByEscape(drawer(anna));

  await send(anna, 'Теперь нас трое');
  // A reload empties the page's memory. The poll and Boris's own message, both older than the
  // removal, have to come back before he can vote and edit.
  await boris.reload();
  await openChat(boris, 'Ладога');
  await message(boris, 'Теперь нас трое').waitFor();
  await button(message(boris, 'Где ночуем?'), /У озера/).click();
  await message(anna, 'Где ночуем?').getByText('Всего голосов: 1').waitFor();
  await chooseForMessage(boris, 'Выходим в семь', 'Редактировать сообщение');
  await messageField(boris).fill('Выходим в восемь');
  await messageField(boris).press('Enter');
  await message(anna, 'Выходим в восемь').waitFor();
});

test('both sides of a direct chat see the same twelve groups, in the drawer and in the profile', async () => {
  await writeTo(anna, 'boris');
  await send(anna, 'Сверим код?');
  await openChat(boris, 'Сверим код?');
  for (const page of [anna, boris]) {
    await openDrawer(page);
    await sees(page, 'Новый ключ (TOFU)');
    await pressByKeys(button(page, 'Показать код'));
  }
  const digits = await readDigits(drawer(anna));
  // One group of five digits and eleven more, each after a space: 12 groups, 60 digits.
  expect(digits.join(' ')).toMatch(/^\d{5}( \d{5}){11}$/);
  expect(await readDigits(drawer(boris))).toEqual(digits);

  await pressByKeys(button(anna, '@boris • Открыть профиль'));
  expect(await readDigits(profile(anna))).toEqual(digits);
  // Only the first press is meant to fail: the second one is expected to succeed with nothing
  // lifted in between.
  anna.line.fail('POST /api/friends/request', { status: 500 });
  await pressByKeys(button(profile(anna), 'Добавить в друзья'));
  await seesToast(anna, 'Не удалось отправить запрос');
  await pressByKeys(button(profile(anna), 'Добавить в друзья'));
  await button(anna, 'Запрос в друзья отправлен').waitFor();
  await button(boris, '@anna • Открыть профиль').click();
  await button(boris, 'Принять заявку в друзья').click();
  // Anna's profile dialog has stayed open, so Boris's acceptance must change the button in place.
  await button(anna, 'У вас в друзьях').waitFor();

  await button(anna, 'Написать сообщение').click();
  await drawer(anna).waitFor({ state: 'detached' });
  await openDrawer(anna);
  // The mark has moved on from «Новый ключ (TOFU)», though no button for confirming was pressed in
  // this test.
  await sees(anna, 'Ключ подтверждён');
});

test('a changed key warns until it is confirmed', async () => {
  await beginAt(drawer(anna), async () => {
    await openChat(anna, 'Борис');
    await openDrawer(anna);
  });
  await button(anna, 'Показать код').click();
  // Kept for comparison: after the key changes, the profile must show other digits.
  const oldDigits = await readDigits(drawer(anna));
  await administrationOf(gleb.session).activateDev(DEV_CODE);
  const [account] = (await gleb.session.search('boris')).users;
  await administrationOf(gleb.session).devResetUserPassword(account?.id ?? '', 'новый пароль');
  // The password reset followed by this sign-in leaves Boris with another key. Anna's drawer is
  // open meanwhile and has to show the change by itself.
  await signIn(boris, 'boris', 'новый пароль');

  await sees(anna, 'Ключ изменён');
  // Closing and reopening shows that the warning lasts until it is answered, not just while the
  // drawer is open.
  await closeByEscape(drawer(anna));
  await openDrawer(anna);
  await sees(anna, 'Ключ шифрования собеседника изменился. Сверьте Safety Number.');
  await button(anna, '@boris • Открыть профиль').click();
  expect(await readDigits(profile(anna))).not.toEqual(oldDigits);
  await pressByKeys(button(anna.locator('[data-qel-tofu-warning]'), 'Подтвердить ключ'));
  await sees(drawer(anna), 'Ключ подтверждён');
  // The profile lies over the drawer, so it has to be closed first.
  await closeByEscape(profile(anna));

  // Opened once more to prove that the confirmation was kept and not merely drawn.
  await closeByEscape(drawer(anna));
  await openDrawer(anna);
  await sees(anna, 'Ключ подтверждён');
  await closeByEscape(drawer(anna));
});

test("one's own profile asks before it drops a change, and a refused change stays in the form", async () => {
  await openChat(anna, 'Ладога');
  await openDrawer(anna);
  await chooseTab(anna, 'Участники и приглашения (3)');
  await pressByKeys(button(drawer(anna), 'Открыть профиль Анна'));
  await pressByKeys(button(anna, 'Кастомизация профиля'));
  await anna.getByLabel('Имя (ник)').fill('Аня');
  // Without its @ this name has one character, below the minimum of two, so saving is refused.
  await anna.getByLabel('Уникальный @username').fill('@a');
  // With changes in the form, Escape must bring up a question with «Сохранить и выйти» instead of
  // closing the profile.
  await anna.keyboard.press('Escape');
  await pressByKeys(button(anna, 'Сохранить и выйти'));
  await sees(profile(anna), 'Username должен содержать минимум 2 символа');

  // Only the username is corrected. The new name typed before the refusal is not entered again,
  // and the last step finds «Аня» in the drawer.
  await anna.getByLabel('Уникальный @username').fill('@anna');
  await button(anna, 'Сохранить оформление').press('Enter');
  await sees(anna, '✅ Профиль успешно обновлён!');
  await closeByEscape(profile(anna));
  await button(drawer(anna), 'Открыть профиль Аня').waitFor();
});

test('deleting the group closes its drawer and removes it for all', async () => {
  await seeGroup(anna);
  await chooseTab(anna, 'Настройки группы');
  await pressByKeys(button(anna, 'Удалить группу навсегда'));
  await sees(question(anna), 'Удалить группу «Ладога»?');
  await button(question(anna), 'Удалить').click();
  await drawer(anna).waitFor({ state: 'detached' });
  // Gleb is still a member here, and his session has to drop the room too. The id is compared, as
  // names can change.
  await gleb.until('the group to go', ({ rooms }) => !rooms.some(({ id }) => id === roomId));
});
