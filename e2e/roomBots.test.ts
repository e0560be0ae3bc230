/*
 * Two browser pages and a running server, with a stand-up AI provider behind it, take a group's
 * bot through its life: adding, answering, pausing, renaming, deletion and the key changes around
 * it. The tests share the pages, the provider and the rooms made in the hooks, and must run in
 * order. The bot added as «Макс» in the first test is renamed «Егерь» in the fourth and deleted in
 * the fifth. Results are read from the pages, from the requests the provider received and straight
 * from the database.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type FakeAiProvider, startFakeAiProvider } from '../server/testing/fakeAiProvider';
import * as compact from './testing/compact';
import { beginAt, button, sees, seesToast } from './testing/page';
import { openTown, register, type Town } from './testing/people';
import * as wide from './testing/wide';

/**
 * One object seeds the account and is also the body of the login, so the two can't drift apart.
 */
const DEVELOPER = { username: 'gleb', authHash: 'a'.repeat(64) };

let town: Town;
let provider: FakeAiProvider;
/** She owns the group, on a desktop. */
let anna: Page;
/** A plain member there, on a phone. He owns another group. */
let boris: Page;

/**
 * Matches on the presence of the attribute; its value is the bot's id, which a later test puts
 * into a request path. Playwright refuses to act on a locator with several matches, so these
 * helpers count on one bot per room.
 */
const card = (page: Page) => page.locator('[data-qel-room-bot-card]');
const nameField = (page: Page) => page.locator('[data-qel-bot-name-input]');
const notice = (page: Page) => page.locator('[data-qel-ai-bot-e2ee-notice]');
/**
 * The tab goes into the selector unquoted, so it must be a plain identifier such as `members`.
 */
const openTab = (page: Page, tab: string) => page.locator(`[data-qel-room-info-tab=${tab}]`).click();
/**
 * An unknown name gives undefined, hence the `?.` where this is used.
 */
const storedRoom = (name: string) =>
  town.server.rows<{ id: string; keyEpoch: number }>('SELECT id, keyEpoch FROM rooms WHERE name = ?', name)[0];

/** In the settings of the group, with the rights of each. */
async function seeBot(): Promise<void> {
  // Anna ends on the settings tab, where her buttons for the bot are; Boris ends on the bot tab.
  // Both need the group to have a bot already, because its card is the place to reach.
  await beginAt(card(anna), async () => {
    await wide.openChat(anna, 'Поход');
    await button(anna, 'История медиа, файлов и настройки группы').click();
    await openTab(anna, 'settings');
  });
  await beginAt(card(boris), async () => {
    await compact.openChat(boris, 'Поход');
    await button(boris, /^Поход/).tap();
    await openTab(boris, 'bot');
  });
}

/**
 * Login is called before there is a token, so the header then carries an empty one. A status other
 * than 200 fails at once, so a broken set-up shows here and not in some later test.
 */
async function post(path: string, body: object, token = ''): Promise<{ token?: string }> {
  const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` };
  const response = await fetch(town.server.url + path, { method: 'POST', headers, body: JSON.stringify(body) });
  expect(response.status).toBe(200);
  return response.json();
}

beforeAll(async () => {
  [town, provider] = await Promise.all([
    openTown({ accounts: [{ ...DEVELOPER, isDev: true }] }),
    startFakeAiProvider(),
  ]);
  const { token } = await post('/api/auth/login', DEVELOPER);
  // The provider must be running by now, since its settings are what the server is given, and the
  // login must come first because its token authorizes this call.
  await post('/api/dev/ai-bot/config', provider.settings, token);
  [anna, boris] = await Promise.all([town.desktop(), town.phone()]);
  await Promise.all([
    register(anna, 'anna', { displayName: 'Анна' }),
    register(boris, 'boris', { displayName: 'Борис' }),
  ]);
});
// A hook of its own, with its own time limit: registering takes long on a busy machine.
beforeAll(async () => {
  // Each step needs the one before: a request to accept, then a friend to pick for a room.
  // Friendship goes by username, the choice of members by display name.
  await compact.requestFriendship(boris, 'anna');
  await wide.acceptFriendship(anna, 'boris');
  await wide.createRoom(anna, 'Поход', { friends: ['Борис'] });
  await compact.createRoom(boris, 'Рыбалка', { friends: ['Анна'] });
});
afterAll(async () => {
  // Both are still undefined if the first hook failed before assigning them.
  await provider?.close();
  await town?.close();
});

test('a bot added in the settings is active, and the drawer says that the server reads the room', async () => {
  await button(anna, 'История медиа, файлов и настройки группы').click();
  await openTab(anna, 'bot');
  await button(anna, 'Добавить бота').click();
  await nameField(anna).fill('Макс');
  // Without a bot there is no warning yet, so its appearance below is caused by the adding.
  expect(await notice(anna).count()).toBe(0);

  // What was typed outlasts the tab.
  await openTab(anna, 'settings');
  await button(anna, 'Добавить бота').click();
  await button(anna, 'Создать и добавить').click();
  await seesToast(anna, 'AI-бот «Макс» добавлен в беседу!');
  await sees(card(anna), 'Активен');
  await notice(anna).waitFor();
  // Anna, Boris and the bot: it counts as a member.
  await sees(anna, 'Участники группы (3)');
  expect(await button(anna, 'Добавить бота').count()).toBe(0);
});

test('it answers to its name for all members, and is silent while paused', async () => {
  await seeBot();
  await compact.openChat(boris, 'Поход');
  await button(card(anna), 'Поставить на паузу').click();
  await sees(card(anna), 'На паузе');
  await notice(anna).waitFor({ state: 'detached' });
  await compact.send(boris, 'Макс, ты спишь?');
  // Once Anna has the message, it has gone through the server while the bot was paused. Switching
  // the bot on sooner could let it answer this one after all.
  await wide.message(anna, 'Макс, ты спишь?').waitFor();
  await button(card(anna), 'Включить').click();
  await sees(card(anna), 'Активен');

  provider.answer = 'Берите палатку';
  await compact.send(boris, 'Макс, что взять на Ладогу?');
  await sees(compact.message(boris, 'Берите палатку'), 'BOT');
  await sees(wide.message(anna, 'Берите палатку'), 'BOT');
  // One request in the list proves that the paused question caused none. The check after it proves
  // that this question wasn't sent along as earlier talk either.
  const read = provider.asked('chat').map(({ text }) => text);
  expect(read).toEqual([expect.stringContaining('что взять на Ладогу')]);
  expect(read[0]).not.toContain('ты спишь');
  // Neither the question nor the answer may be found in plain text on the server, though the bot
  // worked with both.
  expect(['Ладогу', 'палатку'].flatMap(town.server.findTraces)).toEqual([]);
});

test('a plain member sees the card without buttons, and the server refuses his change', async () => {
  await compact.openChat(boris, 'Поход');
  await button(boris, /^Поход/).tap();
  // The warning is for plain members too, and stands in the drawer before the bot tab is opened.
  await notice(boris).waitFor();
  await openTab(boris, 'bot');
  await sees(card(boris), 'Активен');
  expect(await boris.getByRole('tabpanel').getByRole('button').count()).toBe(0);

  const path = `/api/rooms/${storedRoom('Поход')?.id}/bots/${await card(boris).getAttribute('data-qel-room-bot-card')}`;
  // The fetch runs inside Boris's page, so it goes to that origin with his cookies. The path is
  // passed as an argument because the function can't see variables of the test. The missing
  // buttons alone would prove nothing about the server.
  const status = await boris.evaluate(async (address) => (await fetch(address, { method: 'DELETE' })).status, path);
  expect(status).toBe(403);
});

test('it forgets, becomes a character, and the members list its new name', async () => {
  await seeBot();
  await button(card(anna), 'Сбросить память').click();
  await seesToast(anna, 'Память бота «Макс» очищена');
  // Set before the profile is requested: the provider's answer becomes the character's
  // description, which the card shows at the end.
  provider.answer = 'Немногословный следопыт';
  await button(card(anna), /^Изменить имя/).click();
  await card(anna).getByRole('radio', { name: 'Персонаж' }).click();
  await nameField(anna).fill('Егерь');
  await button(anna, 'Собрать через ИИ').click();
  await seesToast(anna, 'Профиль персонажа собран!');
  await button(card(anna), 'Сохранить').click();
  // The label of this button is built from the member's name, so it shows that the list follows
  // the rename.
  await button(anna, 'Исключить Егерь').waitFor();
  await sees(card(anna), 'Немногословный следопыт');
});

test('deleting the last bot changes the key, and the members go on writing', async () => {
  await seeBot();
  await button(card(anna), 'Удалить').click();
  // The button that asks and the one that confirms share a label. Waiting for the question keeps
  // the second click from hitting the first button again.
  await sees(card(anna), 'Удалить «Егерь» и его память?');
  await button(card(anna), 'Удалить').click();
  await seesToast(anna, 'Бот «Егерь» удалён из группы');
  // One removal has brought the epoch to 2; adding the bot hadn't raised it.
  expect([await notice(anna).count(), storedRoom('Поход')?.keyEpoch]).toEqual([0, 2]);
  await card(boris).waitFor({ state: 'detached' });
  // He isn't asked to press a button that only the owner has.
  await boris.getByText('В этой группе пока нет AI-бота.', { exact: true }).waitFor();

  await anna.keyboard.press('Escape');
  // Written after the key change, so Boris can read it only if he has the new key.
  await wide.send(anna, 'Теперь мы одни');
  await compact.message(boris, 'Теперь мы одни').waitFor();
});

test('on a phone a bot is added, gets the new key after a removal, and is removed as a member with a new key too', async () => {
  const removeMember = async (name: string) => {
    await openTab(boris, 'members');
    await button(boris, `Исключить ${name}`).tap();
    await button(boris, 'Исключить').tap();
    // The next step presses a tab, which must wait until the dialog is gone.
    await boris.getByRole('dialog', { name: 'Исключить участника' }).waitFor({ state: 'detached' });
    await openTab(boris, 'bot');
  };
  await compact.openChat(boris, 'Рыбалка');
  await button(boris, /^Рыбалка/).tap();
  await openTab(boris, 'bot');
  await button(boris, 'Добавить бота').tap();
  await nameField(boris).fill('Соня');
  await button(boris, 'Создать и добавить').tap();
  await sees(card(boris), 'Активен');

  await removeMember('Анна');
  // Anna's removal changed the key, and the bot isn't given the new one by itself: the owner has
  // to hand it over.
  await sees(card(boris), 'Нет E2EE-ключа');
  await button(boris, 'Передать E2EE-ключ группы боту').tap();
  await sees(card(boris), 'Активен');

  // The bot is a member, but nobody to pass the group on to.
  await openTab(boris, 'members');
  await button(boris, 'Покинуть группу').tap();
  await boris.getByText('при выходе группа и вся переписка будут удалены').waitFor();
  await button(boris, 'Отмена').tap();

  await removeMember('Соня');
  // Two removals, Анна and then Соня, take the epoch from 1 to 2 to 3. A bot removed through the
  // member list counts like a person.
  expect(storedRoom('Рыбалка')?.keyEpoch).toBe(3);
  await boris.getByText('В этой группе пока нет AI-бота').waitFor();
});

test('a developer is promised that the server has no key only until a bot gets it', async () => {
  town.server.rows("UPDATE users SET isDev = 1 WHERE username IN ('anna', 'boris') RETURNING id");
  // The flag was written straight into the database, so the pages are loaded anew to pick it up.
  await Promise.all([anna.reload(), boris.reload()]);
  await Promise.all([wide.createRoom(anna, 'Штаб', { friends: ['Борис'] }), compact.openChat(boris, 'Штаб')]);
  // Locators are looked up afresh at each use, so the same three can be awaited as present now and
  // as gone after the bot is added.
  const promises = [
    anna.getByTitle('Сервер не имеет ключей расшифровки'),
    boris.locator('header').getByText('E2EE').first(),
    boris.getByText('Сервер не имеет доступа к ключам'),
  ];
  for (const promise of promises) await promise.waitFor();

  await button(anna, 'История медиа, файлов и настройки группы').click();
  await openTab(anna, 'bot');
  await button(anna, 'Добавить бота').click();
  await nameField(anna).fill('Писарь');
  await button(anna, 'Создать и добавить').click();
  for (const promise of promises) await promise.waitFor({ state: 'detached' });
});
