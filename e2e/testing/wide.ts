import type { Page } from 'playwright';
import { button } from './page';

// The driver of the wide layout: where things are on a desktop, and the steps that many journeys take.

export const sidebar = (page: Page) => page.getByRole('complementary', { name: 'Чаты и друзья' });
export const section = (page: Page, name: 'chats' | 'friends' | 'apps') => page.locator(`[data-qel-nav-tab=${name}]`);
export const searchField = (page: Page) => page.getByPlaceholder('Поиск чатов и @ников...');
export const room = (page: Page, text: string | RegExp) =>
  page.locator('[data-qel-room-row]').filter({ hasText: text });
export const messages = (page: Page) => page.getByRole('log');
export const message = (page: Page, text: string) => messages(page).locator('[id^=msg-]').filter({ hasText: text });
export const messageField = (page: Page) => page.getByPlaceholder(/^(Сообщение|Подпись|Редактировать)\.\.\.$/);

export async function signOut(page: Page): Promise<void> {
  await button(page, 'Выйти из профиля').click();
  await button(page, 'Выйти').click();
  await page.locator('[name=password]').waitFor();
}

/** Ends in the section of friends. */
export async function requestFriendship(page: Page, username: string): Promise<void> {
  await section(page, 'friends').click();
  await page.getByPlaceholder('username друга').fill(username);
  await button(page, 'Запрос').click();
}

/** Ends in the section of friends, once the request has left the list. */
export async function acceptFriendship(page: Page, username: string): Promise<void> {
  const request = sidebar(page)
    .getByRole('listitem')
    .filter({ has: page.getByText(`@${username}`, { exact: true }) });
  const accept = button(request, 'Принять в друзья');
  await section(page, 'friends').click();
  await accept.click();
  await accept.waitFor({ state: 'detached' });
}

/** From any section: opens the room whose row shows this text. */
export async function openChat(page: Page, text: string | RegExp): Promise<void> {
  await section(page, 'chats').click();
  await room(page, text).click();
}

/** Finds a person by username and opens the direct chat. */
export async function writeTo(page: Page, username: string): Promise<void> {
  const results = page.getByRole('region', { name: 'Поиск пользователей и ваших чатов' });
  const found = results.getByRole('listitem').filter({ has: page.getByText(`@${username}`, { exact: true }) });
  await searchField(page).fill(`@${username}`);
  await button(found, 'Написать').click();
  await results.waitFor({ state: 'detached' });
}

interface NewRoom {
  /** Display names of the friends to invite. */
  friends?: string[];
  voice?: boolean;
}

/** Ends in the new room, when all the friends are invited. */
export async function createRoom(page: Page, name: string, { friends = [], voice }: NewRoom = {}): Promise<void> {
  const dialog = page.getByRole('dialog', { name: 'Создать группу или канал' });
  await button(page, 'Создать новую группу или голосовой канал').click();
  await dialog.getByText(voice ? 'Голосовой канал' : 'Группа', { exact: true }).click();
  await dialog.getByLabel(/^Название/).fill(name);
  for (const friend of friends) await dialog.getByRole('checkbox', { name: friend }).click();
  await button(dialog, voice ? 'Создать канал' : 'Создать группу').click();
  await dialog.waitFor({ state: 'detached' });
  if (friends.length > 0) await page.getByText(`В «${name}» приглашено друзей: ${friends.length}`).waitFor();
}

/** In the open chat; waits until the sender sees the message. */
export async function send(page: Page, text: string): Promise<void> {
  await messageField(page).fill(text);
  await messageField(page).press('Enter');
  await message(page, text).waitFor();
}

/** Points at the message and presses a button of its action bar. */
export async function chooseForMessage(page: Page, text: string, action: string | RegExp): Promise<void> {
  await message(page, text).hover();
  await button(message(page, text).getByRole('toolbar'), action).click();
}
