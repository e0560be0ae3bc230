/*
 * Checks on a phone and on a desktop that closing the page raises the browser's question while
 * something would be lost, and raises none for a stored draft. One page is led through a picked
 * file, a running upload, a recording, a failed note and an unsaved profile, and is asked to close
 * at each stage. The question is dismissed, so the page lives on for the next stage. The check
 * without a question really closes it and therefore has to come last.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import * as compact from './testing/compact';
import { button } from './testing/page';
import { openTown, register, type Town } from './testing/people';

const PLAN = { name: 'план.txt', mimeType: 'text/plain', buffer: Buffer.from('Берём палатку') };

let town: Town;

beforeAll(async () => {
  town = await openTown();
});
afterAll(() => town?.close());

/** Whether the browser asks. Whoever is asked stays. */
async function closesWithQuestion(page: Page): Promise<boolean> {
  // Both listeners are set before the close, since either event may follow at once.
  const asked = page.waitForEvent('dialog').then(async (dialog) => {
    await dialog.dismiss();
    return true;
  });
  const closed = page.waitForEvent('close').then(() => false);
  // Without this option Playwright closes a page without running its beforeunload handlers, and no
  // question could ever appear.
  await page.close({ runBeforeUnload: true });
  return Promise.race([asked, closed]);
}

/**
 * The members are functions because town is still unset when this table is built.
 */
const LAYOUTS = {
  phone: {
    arrive: () => town.phone(),
    openProfile: (page: Page) => compact.openTab(page, 'Профиль'),
    leaveChat: (page: Page) => button(page, 'Назад').click(),
  },
  desktop: {
    arrive: () => town.desktop(),
    openProfile: (page: Page) => page.locator('[data-qel-sidebar-profile]').click(),
    leaveChat: async () => undefined,
  },
};

test.each(['phone', 'desktop'] as const)(
  'the page closes without a question unless something would be lost: %s',
  async (device) => {
    const { arrive, openProfile, leaveChat } = LAYOUTS[device];
    const page = await arrive();
    const recorder = page.getByRole('dialog');
    const expectQuestion = async () => expect(await closesWithQuestion(page)).toBe(true);
    await register(page, device);
    await button(page, 'Избранное').click();

    await page.locator('input[type=file]').first().setInputFiles(PLAN);
    await page.getByText(PLAN.name).first().waitFor();
    await expectQuestion();
    // The hold is placed before the click, so that the page is asked to close in the middle of the
    // upload.
    const upload = page.line.hold('POST /api/upload');
    await button(page, /^Отправить/).click();
    await upload.given;
    await expectQuestion();
    upload.release();
    await compact.message(page, PLAN.name).waitFor();

    await button(page, 'Записать голосовое сообщение').click();
    await recorder.locator('[data-qel-start-record]').click();
    await recorder.getByText(/0:(?!00)\d\d/).waitFor();
    await expectQuestion();
    // Only one upload is refused: the note stays unsent, which is worth a question, and the retry
    // goes through.
    page.line.fail('POST /api/upload', { status: 403, error: 'Нельзя' });
    await button(recorder, 'Отправить').click();
    await button(page, 'Повторить').waitFor();
    await expectQuestion();
    await button(page, 'Повторить').click();
    await button(page, 'Воспроизвести').waitFor();

    await leaveChat(page);
    await openProfile(page);
    await button(page, 'Кастомизация профиля').click();
    await page.getByRole('textbox', { name: 'Текст статуса' }).fill('В походе');
    await expectQuestion();
    await button(page, 'Сохранить оформление').click();
    // It is called otherwise while it saves.
    await button(page, /^Сохран/).waitFor({ state: 'detached' });
    await page.keyboard.press('Escape');

    // The phone has left the chat to reach the profile, whereas the desktop shows both.
    if (device === 'phone') await compact.openChat(page, 'Избранное');
    // Drafts are stored.
    await page.getByPlaceholder(/^Сообщение/).fill('Ещё не дописано');
    expect(await closesWithQuestion(page)).toBe(false);
  },
);
