/*
 * Tests how the app learns of a newer release and installs it: by saving an installer, by
 * reloading the page, through a desktop shell and through an Android shell. Releases are raised on
 * the test server with publish and withdrawn after each test. The first three tests share the
 * signed-in pages of Anna and Boris and build on what earlier ones left, such as releases already
 * put off, so their order matters. The shell tests open fresh pages of their own.
 */
import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import built from '../public/version.json';
import * as compact from './testing/compact';
import { beginAt, button, sees, seesToast } from './testing/page';
import { openTown, register, type Town } from './testing/people';
import { putInAndroidShell } from './testing/shells/androidShell';
import { putInDesktopShell } from './testing/shells/desktopShell';
import * as wide from './testing/wide';

const MIB = 1024 * 1024;
const PATIENCE = { timeout: 20_000 };
/**
 * Random bytes make a lost, repeated or swapped range visible in the comparison with the saved
 * file. The size is what the page shows as 10.0 МБ.
 */
const installer = randomBytes(10 * MIB);

let town: Town;
let anna: Page;
let boris: Page;
beforeAll(async () => {
  town = await openTown();
  // Before anybody asks what there is.
  town.server.putUpdateFile(built.setupUrl.slice(1), installer, 'signed');
  [anna, boris] = await Promise.all([town.desktop(), town.phone()]);
  await Promise.all([register(anna, 'anna'), register(boris, 'boris')]);
});
// Else a page that loads meanwhile opens its prompt at once.
afterEach(() => town.server.raiseRelease({}));
afterAll(() => town?.close());

/**
 * Looked up anew at each use, so one helper serves pages of both layouts, before and after a
 * reload.
 */
const prompt = (page: Page) => page.getByRole('dialog', { name: 'Доступно обновление QEL' });
const settings = (page: Page) => page.getByRole('dialog', { name: 'Настройки' });

/** Publishes the release that comes so many steps after this build. */
function publish(steps: number, { needsNewShells = false } = {}): string {
  const version = `9.0 beta ${steps}`;
  // Counted from the build under test, so a positive step is newer whatever its code is:
  // publish(2) gives the code of this build plus 2.
  const code = built.versionCode + steps;
  // When false, the spread below adds nothing and the release carries no minimum for the shells.
  // When set, the minimum equals the new code, so older shells have to be replaced.
  const minimum = needsNewShells && { minDesktopNativeCode: code, minAndroidNativeCode: code };
  town.server.raiseRelease({ version, versionCode: code, webVersion: version, webVersionCode: code, ...minimum });
  return version;
}

it('an installer is saved byte for byte; a cancelled or a missing one is not', async () => {
  const saved: string[] = [];
  // Registered before the first attempt, so a file saved by the cancelled or the missing download
  // would also be listed and break the last expectation.
  anna.on('download', (download) => saved.push(download.suggestedFilename()));
  await button(anna, 'Настройки').click();
  await sees(settings(anna), 'Актуально');

  // Two of the four ranges never come.
  await anna.route(`**${built.setupUrl}`, (route) => {
    // Takes the first number of the header: "bytes=5242880-7864319" gives 5242880. A request
    // without a range counts as starting at 0. With 10 MiB in four equal ranges the starts are 0,
    // 2621440, 5242880 and 7864320, and only the first two lie below the half. The others are
    // neither continued nor refused, so the download hangs until it is cancelled.
    const start = Number(/\d+/.exec(route.request().headers().range ?? '0')?.[0]);
    if (start < installer.length / 2) void route.continue();
  });
  await button(anna, 'Переустановить текущую версию').click();
  // Without a figure: what arrives at once is counted only with the next bytes.
  await anna.getByText(/^Загрузка… /).waitFor();
  await button(anna, 'Отменить').click();
  expect(await button(anna, 'Portable (.exe)').isDisabled()).toBe(true); // this server has none
  // Removes the handler that holds ranges back; the next route then answers everything with 404.
  await anna.unrouteAll();
  await anna.route(`**${built.setupUrl}`, (route) => route.fulfill({ status: 404 }));
  await button(anna, 'Переустановить текущую версию').click();
  await sees(anna, 'Ошибка сервера HTTP 404');
  await anna.unrouteAll();

  // The wait must be set up before the click, or a quick download could pass unnoticed.
  const [download] = await Promise.all([
    anna.waitForEvent('download'),
    button(anna, 'Переустановить текущую версию').click(),
  ]);
  expect(installer.equals(await readFile(await download.path()))).toBe(true);
  await sees(anna, `Файл ${download.suggestedFilename()} сохранён в Загрузки`);
  // One name in all: neither the cancelled attempt nor the one with 404 has saved anything.
  expect(saved).toEqual([built.setupUrl.slice(1)]);
});

it('a new release is offered in both layouts, signed in or not, and "Позже" lasts until the next one', async () => {
  await beginAt(settings(anna), () => button(anna, 'Настройки').click());
  await compact.openSettings(boris);
  // Published before the strangers' pages open, so they meet the release at load, while Anna and
  // Boris have to ask for it.
  const version = publish(1);
  const [strangers] = await Promise.all([
    Promise.all([town.desktop(), town.phone()]),
    button(anna, 'Проверить обновление').click(),
    button(boris, /^Обновление приложения/).tap(),
  ]);
  for (const page of [anna, boris, ...strangers]) {
    await sees(prompt(page), 'Без переустановки');
    await sees(prompt(page), `v${version}`);
  }
  await Promise.all(strangers.map((page) => page.context().close()));

  // Neither key closes the prompt, or the dialog beneath it.
  await anna.keyboard.press('Escape');
  await boris.goBack();
  // Both buttons can still be pressed, which shows that the prompts outlived Escape and the back
  // gesture.
  await Promise.all([button(anna, 'Позже').click(), button(boris, 'Позже').tap()]);
  // The settings beneath are still open as well, and offer the update that was put off.
  await button(settings(anna), 'Обновить без переустановки').waitFor();
  await Promise.all([boris.waitForEvent('load'), button(boris, 'Обновить интерфейс сейчас').tap()]);

  // Waiting for the badge first matters: count() doesn't wait, so asked right after the load it
  // could be 0 before the page knows of any release.
  await compact.tab(boris, 'Профиль 1 обновление').waitFor();
  expect(await prompt(boris).count()).toBe(0);
  await anna.getByTitle('Нажмите, чтобы открыть профиль (доступно обновление QEL)').waitFor();

  // Anna put off only the first release; the second must open the prompt again.
  const next = publish(2);
  await button(anna, 'Проверить обновление').click();
  await sees(prompt(anna), `v${next}`);
  await button(anna, 'Позже').click();
  // The next test starts from the main screen with this page.
  await button(anna, 'Закрыть настройки').click();
});

it('an update by reload warns of a staged file, and keeps what was being written', async () => {
  await wide.writeTo(anna, 'boris');
  await wide.messageField(anna).fill('Ещё не дописано');
  await anna
    .locator('input[type=file]')
    .first()
    .setInputFiles({ name: 'план.txt', mimeType: 'text/plain', buffer: Buffer.from('…') });
  // Anna has put off releases 1 and 2, so this one is new to her.
  publish(3);
  await button(anna, 'Настройки').click();
  await button(anna, 'Проверить обновление').click();
  // The first press only warns about the staged file; the second one, below, confirms and reloads.
  await button(anna, 'Обновить сейчас').click();
  await seesToast(anna, 'Неотправленное пропадёт');
  const questions: string[] = [];
  // If a dialog did appear, accepting it lets the reload go on, and the test fails on the list of
  // questions rather than on a timeout.
  anna.once('dialog', (dialog) => {
    questions.push(dialog.type());
    void dialog.accept();
  });
  // Slower than a double click, which would not count as the confirmation.
  await Promise.all([anna.waitForEvent('load'), button(anna, 'Обновить сейчас').click({ delay: 700 })]);
  // The browser doesn't ask again.
  expect(questions).toEqual([]);
  // The server still serves this build, so the offer comes again.
  await button(anna, 'Позже').click();
  await wide.openChat(anna, 'boris');
  // The text has come back after the reload; polling allows for the time the chat needs to load.
  await expect.poll(() => wide.messageField(anna).inputValue(), PATIENCE).toBe('Ещё не дописано');
});

// The release demands a newer native shell, so a reload alone can't satisfy it and the installer
// has to be fetched.
it('an old desktop shell downloads its installer, also across a reload, and starts it', async () => {
  publish(1, { needsNewShells: true });
  const page = await town.desktop();
  const shell = await putInDesktopShell(page);
  await sees(prompt(page), 'Установлена устаревшая версия приложения');
  await button(page, 'Обновить (10.0 МБ)').click();
  await sees(page, 'Загрузка 50%');
  await button(page, 'Отменить загрузку').click();

  // After the cancellation the whole size is offered again, and a second download can start.
  await button(page, 'Обновить (10.0 МБ)').click();
  await sees(page, 'Загрузка 50%');
  // The download stays at half until finishDownload, so the reload falls in its middle and the
  // page has to pick up its progress again.
  await page.reload();
  await sees(page, 'Загрузка 50%');
  shell.finishDownload();
  await button(page, 'Установить и перезапустить').click();
  // Exactly one start: the cancelled download must not lead to another.
  await expect.poll(() => shell.started.length, PATIENCE).toBe(1);
  expect(shell.started[0]?.file.equals(installer)).toBe(true);
  // The signature given to putUpdateFile at the beginning must reach the shell unchanged.
  expect(shell.started[0]?.expectedSignature).toBe('signed');
});

it('Android takes a bundle, and later a package once the user allows its installation', async () => {
  // The different sizes tell the two offers apart: the button reads 1.0 МБ for the bundle and 2.0
  // МБ for the package.
  const [bundle, apk] = [Buffer.alloc(MIB, 'bundle'), Buffer.alloc(2 * MIB, 'package')];
  town.server.putUpdateFile(built.otaUrl.slice(1), bundle);
  town.server.putUpdateFile(built.apkUrl.slice(1), apk);
  const version = publish(1);
  const page = await town.phone();
  const shell = await putInAndroidShell(page);

  await button(page, 'Обновить (1.0 МБ)').tap();
  await sees(page, 'Загрузка 50%');
  expect(await prompt(page).getByRole('button').count()).toBe(0); // a bundle can't be cancelled
  // Back is pressed while the bundle is under way; isMinimized below proves that the app didn't
  // leave the screen.
  await shell.pressBack();
  shell.finishDownload();
  await seesToast(page, 'Обновление применено! Перезагружаем интерфейс...');
  expect(shell.device.bundle?.version).toBe(version);
  expect(shell.device.bundle?.file.equals(bundle)).toBe(true);
  expect(shell.device.isMinimized).toBe(false);

  // With a raised native minimum the same page has to take the package instead of a bundle.
  publish(2, { needsNewShells: true });
  await page.reload();
  await button(page, 'Обновить (2.0 МБ)').tap();
  await sees(page, 'Загрузка 50%');
  shell.finishDownload();
  await sees(page, 'Требуется разрешение на установку APK');
  // Refused first, then allowed. The second round passes only if the button is still offered after
  // the refusal.
  for (const allowed of [false, true]) {
    await button(page, 'Разрешить установку').tap();
    await expect.poll(() => shell.device.isInSettings, PATIENCE).toBe(true);
    await shell.returnFromSettings({ allowed });
  }
  await button(page, 'Запуск установки...').waitFor();
  // Checks two things at once: one package was installed, and its bytes are those of the server.
  expect(shell.device.installed.map((file) => file.equals(apk))).toEqual([true]);
});
