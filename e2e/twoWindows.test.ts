/*
 * Checks that two windows of one browser share a draft and the queue of unsent messages, in the
 * same layout or in different ones. Each case registers its own account, befriends the common
 * Boris and opens the same chat in both windows, through the driver of each layout. Boris's
 * session then tells what has really arrived.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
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
// The optional calls let the cleanup run when beforeAll failed halfway.
afterAll(async () => {
  boris?.close();
  await town?.close();
});

const LAYOUTS = {
  phone: { address: '/?layout=mobile', driver: compact },
  desktop: { address: '/?layout=desktop', driver: wide },
};

test.each([
  ['phone', 'phone'],
  ['desktop', 'desktop'],
  ['phone', 'desktop'],
] as const)('two windows of one browser write the same letter: %s and %s', async (one, other) => {
  // The cases share one server, so each needs a username of its own, such as phone_desktop.
  const username = `${one}_${other}`;
  const anna = await register(town.server, username);
  await befriend(anna, boris);
  const { id } = await anna.session.openDM(boris.id);
  anna.close();
  await boris.opens(id);

  const first = await town.arrive({ viewport: { width: 1280, height: 800 }, hasTouch: true }, '/');
  await signIn(first, username, 'correct horse');
  // A page of the same context shares its storage and sign-in, as a second window of one browser
  // does.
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
  // Puts the caret behind the text that came from the other window, so the typed words are
  // appended.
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
  // The window that wrote the first message is gone before the line returns. The count of 2 in the
  // other window shows that the message outlived it.
  await first.close();
  await otherField.fill('два');
  await button(second, 'Отправить сообщение').click();
  await second.getByText('Нет связи. 2 сообщения отправятся сами').waitFor();
  first.line.mend();
  await boris.sees('Не забыть палатку', 'раз', 'два');
});
