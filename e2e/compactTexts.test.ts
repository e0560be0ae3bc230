/*
 * Checks on a phone page where the focus goes around a chat, and how a very long message is shown.
 * A writer's session sends the text before anna signs in, so the chat is there from the start. The
 * first test ends on the chat list, where the second begins.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { room } from './testing/compact';
import { openTown, signIn, type Town } from './testing/people';
import { registerWriter } from './testing/session/person';

/**
 * 22,514 characters: a sentence of 25 repeated 900 times, plus 8 at the start and 6 at the end.
 */
const LONG = `Начало. ${'Увидимся в семь у метро. '.repeat(900)}Конец.`;
let town: Town;
let anna: Page;

const row = () => room(anna, 'Начало.');

beforeAll(async () => {
  town = await openTown();
  const { writer, roomId } = await registerWriter(town.server);
  await writer.session.sendText(roomId, LONG);
  writer.close();
  anna = await town.phone();
  await signIn(anna, 'anna', 'correct horse');
});
afterAll(() => town?.close());

test('the focus goes into a chat, and back to its row', async () => {
  await row().press('Enter');
  await anna.locator('main:focus [role=log]').waitFor();
  // One Tab from the focused main area has to land on the control that leads back to the list.
  await anna.keyboard.press('Tab');
  await anna.keyboard.press('Enter');
  await row().and(anna.locator(':focus')).waitFor();
});

test('a very long text unfolds where its reader is, and the list holds only its start', async () => {
  expect((await row().textContent())?.length).toBeLessThan(300);
  await row().click();
  await anna.getByRole('button', { name: 'Показать полностью' }).click();
  const text = anna.getByRole('log').getByText(LONG);
  await text.waitFor();
  // The list follows a change of size in the frame after it.
  await anna.evaluate('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))');
  // Had the list stuck to its end while the text grew, the text's top would lie far above the
  // screen, with a negative y.
  expect((await text.boundingBox())?.y).toBeGreaterThan(0);
});
