/*
 * Runs the same story in a phone page and in a desktop page: somebody registers, loses the
 * connection, sends a photo and then a text, and gets the connection back. One town serves both
 * runs and closes after them. The photo is drawn in the page itself, so the test needs no picture
 * on the disk.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import * as compact from './testing/compact';
import { button } from './testing/page';
import { openTown, register, type Town } from './testing/people';
import * as wide from './testing/wide';

let town: Town;

beforeAll(async () => {
  town = await openTown();
});
// If opening the town fails, the variable is still unset here, and the question mark spares us a
// second error on top of the real one.
afterAll(() => town?.close());

test.each([
  ['phone', compact],
  ['desktop', wide],
] as const)(
  'a photo that is chosen and sent without a network shows at once, and arrives before the text after it: %s',
  async (device, { messages, messageField }) => {
    const page = await town[device]();
    await register(page, device);
    const photo = await page.evaluate(async () => {
      const canvas = document.createElement('canvas');
      Object.assign(canvas, { width: 600, height: 400 });
      canvas.getContext('2d')?.fillRect(0, 0, 300, 400);
      return canvas.toDataURL('image/png').split(',')[1] ?? '';
    });
    await button(page, 'Избранное').click();
    await messageField(page).waitFor();
    const downloads: string[] = [];
    // Listens before the photo is chosen, so a request for an uploaded file at a later step is
    // noticed too.
    page.on('request', (request) => /\/uploads\//.test(request.url()) && downloads.push(request.url()));

    page.line.cut();
    await page.getByText('Переподключение к серверу…').waitFor();
    const file = { name: 'озеро.png', mimeType: 'image/png', buffer: Buffer.from(photo, 'base64') };
    await page.locator('input[type=file]').first().setInputFiles(file);
    await page.locator('img.qel-picture-ground').waitFor();
    await button(page, /^Отправить/)
      .first()
      .click();
    await messageField(page).fill('Смотри');
    await button(page, 'Отправить сообщение').click();
    // Both messages have to be queued before the line is mended, or the order of arrival would
    // prove nothing.
    await page.getByText('Нет связи. 2 сообщения отправятся сами').waitFor();

    page.line.mend();
    const rows = messages(page).locator('[id^=msg-]');
    await expect.poll(() => rows.count()).toBe(2);
    await rows.first().locator('img').waitFor();
    expect(await rows.last().textContent()).toContain('Смотри');
    expect(downloads).toEqual([]);
  },
);
