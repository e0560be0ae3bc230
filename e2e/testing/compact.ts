import type { Page } from 'playwright';
import { button } from './page';
import { hold } from './touch';

// The driver of the compact layout: where things are on a phone, and the steps that many journeys take.

export const tab = (page: Page, name: string) => page.getByRole('navigation').getByRole('button', { name });
export const room = (page: Page, text: string | RegExp) =>
  page.locator('[data-qel-room-row]').filter({ hasText: text });
export const messages = (page: Page) => page.getByRole('log');
export const message = (page: Page, text: string) => messages(page).locator('[id^=msg-]').filter({ hasText: text });
export const messageField = (page: Page) => page.getByRole('textbox', { name: /^(Сообщение|Подпись)$/ });
export const messageMenu = (page: Page) => page.getByRole('dialog', { name: 'Действия с сообщением' });

// These three click instead of tapping, so that they also work in a window without a touch screen.

/** From anywhere: an open chat covers the tabs, and a dialog the chat. */
export async function openTab(page: Page, name: string): Promise<void> {
  for (let layer = 0; layer < 3 && !(await tab(page, name).isVisible()); layer += 1)
    await page.keyboard.press('Escape');
  await tab(page, name).click();
}

export async function openSettings(page: Page): Promise<void> {
  await openTab(page, 'Профиль');
  await page.getByRole('tab', { name: 'Настройки' }).click();
}

export async function signOut(page: Page): Promise<void> {
  await openSettings(page);
  await button(page, /^Выйти из аккаунта/).click();
  await button(page, 'Выйти').click();
  await page.locator('form').waitFor();
}

/** Ends on the tab of friends. */
export async function requestFriendship(page: Page, username: string): Promise<void> {
  await openTab(page, 'Друзья');
  await page.getByPlaceholder('username друга').fill(username);
  await button(page, 'Отправить заявку в друзья').tap();
}

/** Ends on the tab of friends, once the request has left the list. */
export async function acceptFriendship(page: Page, username: string): Promise<void> {
  const accept = button(page, `Принять заявку от @${username}`);
  await openTab(page, 'Друзья');
  await accept.tap();
  await accept.waitFor({ state: 'detached' });
}

/** From anywhere: opens the room whose row shows this text. */
export async function openChat(page: Page, text: string | RegExp): Promise<void> {
  await openTab(page, 'Чаты');
  await room(page, text).tap();
}

interface NewRoom {
  /** Display names of the friends to invite. */
  friends?: string[];
  voice?: boolean;
}

/** From any tab: fills in the form and sends it. */
export async function createRoom(page: Page, name: string, { friends = [], voice }: NewRoom = {}): Promise<void> {
  await openTab(page, 'Чаты');
  await button(page, 'Создать канал').tap();
  await page.getByPlaceholder('Название канала').fill(name);
  if (voice) await page.getByRole('radio', { name: 'Голосовой' }).tap();
  for (const friend of friends) await page.getByRole('checkbox', { name: friend }).tap();
  await button(page, 'Создать').tap();
}

/** In the open chat; waits until the sender sees the message. */
export async function send(page: Page, text: string): Promise<void> {
  await messageField(page).fill(text);
  await button(page, 'Отправить сообщение').tap();
  await message(page, text).waitFor();
}

/** A long press on the message, then an entry of its menu. */
export async function chooseForMessage(page: Page, text: string, action: string | RegExp): Promise<void> {
  await hold(message(page, text), messageMenu(page));
  await button(messageMenu(page), action).tap();
}

type PickedFiles = string[] | { name: string; mimeType: string; buffer: Buffer };

/** Stages files through an entry of the attachment menu, without sending them. */
export async function attach(page: Page, entry: RegExp, files: PickedFiles): Promise<void> {
  await button(page, 'Прикрепить фото, файл или опрос').tap();
  const [picker] = await Promise.all([page.waitForEvent('filechooser'), button(page, entry).tap()]);
  await picker.setFiles(files);
}

/** From any tab, through the lobby; waits until the call's timer runs. */
export async function joinVoiceChannel(page: Page, name: string): Promise<void> {
  await openTab(page, 'Звонки');
  await button(page, `Открыть канал ${name}`).tap();
  await page.locator('[data-qel-voice-lobby-join]').tap();
  await page
    .getByRole('dialog', { name: 'Звонок' })
    .getByText(/^\d\d:\d\d/)
    .waitFor();
}
