/*
 * Checks where the keyboard focus goes while anna writes, answers and edits, and what a screen
 * reader is told. She is signed in on two pages, one per layout, and boris is a session that
 * writes to her. The compact and wide helpers share the names used here, so one test body runs
 * against either driver. Each test begins with the chat open on both pages.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import * as compact from './testing/compact';
import { hasFocus, pressByKeys } from './testing/keyboard';
import { button } from './testing/page';
import { openTown, signIn, type Town } from './testing/people';
import { type Person, registerWriter } from './testing/session/person';
import * as wide from './testing/wide';

const QUESTION = 'Когда выезжаем?';
/**
 * "as const" keeps the layout names as literal types, so they can index pages without a cast. They
 * also fill $layout in the test titles.
 */
const layouts = [
  { layout: 'compact', driver: compact },
  { layout: 'wide', driver: wide },
] as const;

let town: Town;
/** Anna's: a phone with a keyboard, and a computer. */
let pages: Record<'compact' | 'wide', Page>;
let boris: Person;
let roomId: string;

beforeAll(async () => {
  town = await openTown();
  ({ writer: boris, roomId } = await registerWriter(town.server));
  await boris.session.sendText(roomId, QUESTION);
  pages = { compact: await town.phone(), wide: await town.desktop() };
  for (const { layout } of layouts) await signIn(pages[layout], 'anna', 'correct horse');
});
beforeEach(async () => {
  // Both pages are prepared even for a test that uses one, wherever the test before left them.
  for (const { layout, driver } of layouts) await driver.openChat(pages[layout], 'boris');
});
afterAll(async () => {
  boris?.close();
  await town?.close();
});

test.each(layouts)('who comes back to a half-written text and answers goes on at its end ($layout)', async (place) => {
  const { chooseForMessage, messageField, openChat } = place.driver;
  const page = pages[place.layout];
  await messageField(page).fill('черновик');
  await page.reload();
  await openChat(page, 'boris');
  await chooseForMessage(page, QUESTION, /^Ответить/);
  await expect.poll(() => hasFocus(messageField(page))).toBe(true);
  // The keys go to the focused element at its cursor. With the cursor at the start, the field
  // would read ", дальшечерновик".
  await page.keyboard.type(', дальше');
  expect(await messageField(page).inputValue()).toBe('черновик, дальше');
});

test.each(layouts)('by keyboard, the focus stays with the text after an answer or an edit ($layout)', async (place) => {
  const { chooseForMessage, message, messageField, send } = place.driver;
  const page = pages[place.layout];
  const isTyping = () => hasFocus(messageField(page));
  await chooseForMessage(page, QUESTION, /^Ответить/);
  // Pressing the button by key puts the focus on it, and then it disappears. Unless the focus is
  // handed to the text field, it is lost with the button.
  await pressByKeys(button(page, 'Отменить ответ'));
  await button(page, 'Отменить ответ').waitFor({ state: 'detached' });
  await expect.poll(isTyping).toBe(true);

  // Both runs write to the same chat from the same account, so the layout's name in the text keeps
  // their messages apart.
  await send(page, `Утром: ${place.layout}`);
  await chooseForMessage(page, `Утром: ${place.layout}`, /^Редактировать/);
  await messageField(page).fill(`Вечером: ${place.layout}`);
  await pressByKeys(button(page, 'Сохранить изменения'));
  await message(page, `Вечером: ${place.layout}`).waitFor();
  await button(page, 'Сохранить изменения').waitFor({ state: 'detached' });
  await expect.poll(isTyping).toBe(true);
});

test('on a phone Escape takes back the answer, and only then leaves the chat', async () => {
  const page = pages.compact;
  await compact.chooseForMessage(page, QUESTION, /^Ответить/);
  await page.keyboard.press('Escape');
  await button(page, 'Отменить ответ').waitFor({ state: 'detached' });
  // The first Escape may drop only the answer: the field still has the focus, so the chat is still
  // open. The second one has to lead to the tabs.
  expect(await hasFocus(compact.messageField(page))).toBe(true);
  await page.keyboard.press('Escape');
  await compact.tab(page, 'Чаты').waitFor();
  await compact.openChat(page, 'boris');
  await compact.message(page, QUESTION).waitFor();
});

test('a screen reader hears what others write, and nothing else of the list', async () => {
  await boris.session.sendText(roomId, 'Не забудь палатку');
  for (const page of Object.values(pages)) {
    const status = page.getByRole('status').filter({ hasText: 'Не забудь палатку' });
    // A status meant for screen readers can be hidden from sight, so it is enough that the element
    // exists.
    await status.waitFor({ state: 'attached' });
    expect(await status.textContent()).toBe('boris: Не забудь палатку');
    // An element with the role "log" is announced politely by default. It has to be switched off
    // explicitly, or new messages would be read from the list as well as from the status.
    expect(await page.getByRole('log').getAttribute('aria-live')).toBe('off');
  }
});
