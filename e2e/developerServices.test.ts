/*
 * Takes the developer panels for the AI bot and the cloud disk through their work, with fake
 * services behind both. Boris sets them up from a phone; anna, on a desktop, is first refused,
 * then receives a file, and finally becomes a developer too. The tests depend on their order: the
 * archive sent in the second one is moved, cut off, downloaded and deleted by those after it, and
 * the state of the disk's connection carries over as well.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { STARTING_AI_SETTINGS } from '../protocol/bots/aiSettings';
import { AI_KEY, type FakeAiProvider, startFakeAiProvider } from '../server/testing/fakeAiProvider';
import {
  DISK_CLIENT,
  DISK_LOGIN,
  DISK_TOKEN,
  type FakeCloudDisk,
  startFakeCloudDisk,
} from '../server/testing/fakeCloudDisk';
import * as compact from './testing/compact';
import { button, sees } from './testing/page';
import { openTown, register, type Town } from './testing/people';
import * as wide from './testing/wide';

const DEV_CODE = 'открой, сезам';
/**
 * Moving a file to the disk and deleting it there finish some time after the tap, so polls for
 * them may take up to 20 seconds.
 */
const PATIENCE = { timeout: 20_000 };
/**
 * 12 × 1024 × 1024 = 12,582,912 bytes, shown in the panel as 12.0 МБ. Random content makes the
 * byte comparison after the download meaningful.
 */
const archive = randomBytes(12 * 1024 * 1024);
const folder = mkdtempSync(join(tmpdir(), 'qel-files-'));

let town: Town;
let provider: FakeAiProvider;
let disk: FakeCloudDisk;
/** On a desktop. She is a plain member until the last test. */
let anna: Page;
/** A developer, on a phone. */
let boris: Page;

const openPanel = (page: Page, name: string) => page.locator(`[data-qel-dev-tab-${name}]`).click();
/**
 * A function, because anna has no page yet when this line runs.
 */
const archiveCard = () => button(wide.messages(anna), /карты\.zip/);

beforeAll(async () => {
  [provider, disk] = await Promise.all([startFakeAiProvider({ answer: 'Слышу' }), startFakeCloudDisk()]);
  // disk.settings can be read only once the fake disk has started, so the town can't open in the
  // same Promise.all.
  town = await openTown({ devCode: DEV_CODE, ...disk.settings });
  [anna, boris] = await Promise.all([town.desktop(), town.phone()]);
  await Promise.all([register(anna, 'anna'), register(boris, 'boris', { displayName: 'Борис' })]);
});
afterAll(async () => {
  // The town goes first, so that the services it calls are still there while it shuts down.
  await town?.close();
  await Promise.all([provider?.close(), disk?.close()]);
  rmSync(folder, { recursive: true });
});

test('a developer saves and tests the AI provider; a plain user is refused', async () => {
  await compact.openSettings(boris);
  await boris.locator('[data-qel-version-badge]').click({ clickCount: 5 });
  await boris.getByPlaceholder('Секретный код').fill(DEV_CODE);
  await button(boris, 'Активировать').tap();
  await compact.openTab(boris, 'DEV');

  await boris.getByLabel(/^Base URL/).fill(provider.url);
  await boris.getByLabel(/^API Key/).fill(AI_KEY);
  await button(boris, 'Сохранить').tap();
  await sees(boris, 'Настройки AI-бота сохранены');
  await button(boris, 'Проверить').tap();
  await sees(boris, `API на связи! Модель: ${STARTING_AI_SETTINGS.chatModel} (ответ: «Слышу»)`);
  // content() returns the page's markup, in which text typed into a field doesn't appear by
  // itself. The check is that the saved settings don't write the key into it.
  expect(await boris.content()).not.toContain(AI_KEY);

  // The fetch runs inside anna's page and so goes out with her cookies. She is signed in but
  // hasn't entered the code, hence 403 from both addresses.
  const statusOf = (path: string) => anna.evaluate(async (address) => (await fetch(address)).status, path);
  expect([await statusOf('/api/dev/ai-bot/status'), await statusOf('/api/dev/yadisk/status')]).toEqual([403, 403]);
});

test('he sends a large file to a group', async () => {
  await compact.requestFriendship(boris, 'anna');
  await wide.acceptFriendship(anna, 'boris');
  await wide.createRoom(anna, 'Поход', { friends: ['Борис'] });

  await compact.openChat(boris, 'Поход');
  writeFileSync(join(folder, 'карты.zip'), archive);
  await compact.attach(boris, /^Файл или документ/, [join(folder, 'карты.zip')]);
  await button(boris, 'Отправить (1)').tap();
  // The card is awaited on anna's page, with no step of hers since she created the group.
  await archiveCard().waitFor();
});

test('with a saved token a file moves to the disk', async () => {
  await compact.openTab(boris, 'DEV');
  await openPanel(boris, 'yadisk');
  await boris.getByLabel('OAuth-токен Яндекс Диска').fill(DISK_TOKEN);
  await boris.getByRole('switch', { name: 'Автовыгрузка' }).tap();
  await button(boris, 'Сохранить').tap();
  await sees(boris, 'Настройки Яндекс Диска сохранены');
  await button(boris, 'Проверить').tap();
  await sees(boris, `Подключение активно (@${DISK_LOGIN}), папка disk:/QEL_Messenger_Storage готова.`);

  await button(boris, 'Перенести на Диск (1 шт • 12.0 МБ)').tap();
  await sees(boris, 'В очередь переноса на Яндекс Диск поставлено файлов: 1 (12.0 МБ).');
  // Each poll presses «Проверить» before it reads, because the tap on the transfer button only
  // puts the file into a queue. A reading may still show the old figures, and the next round then
  // asks again.
  const movedFiles = async () => {
    await button(boris, 'Проверить').tap();
    return boris.locator('[data-qel-yadisk-cloud-stats]').textContent();
  };
  await expect.poll(movedFiles, PATIENCE).toBe('1 шт • 12.0 МБ');
});

test('disconnected, the file cannot be had; after a sign-in it arrives whole', async () => {
  await Promise.all([wide.openChat(anna, 'Поход'), compact.openTab(boris, 'DEV')]);
  await openPanel(boris, 'yadisk');
  await button(boris, 'Отключить').tap();
  // The confirming button has the same name as the one in the panel, so the search is limited to
  // the dialog.
  await button(boris.getByRole('dialog'), 'Отключить').tap();
  await sees(boris, 'Яндекс Диск не подключён');
  await archiveCard().click();
  await anna.getByText('Файл сейчас недоступен').first().waitFor();

  await boris.getByLabel('Client ID').fill(DISK_CLIENT.clientId);
  await boris.getByLabel('Client Secret').fill(DISK_CLIENT.clientSecret);
  // The wait for the popup starts together with the tap. Begun after it, the wait could miss a
  // window that had already opened.
  const [popup] = await Promise.all([boris.waitForEvent('popup'), button(boris, 'Войти через Яндекс ID').tap()]);
  await sees(popup, 'Яндекс Диск подключён');
  // A null opener means that the sign-in window has no way to reach the messenger's page.
  expect(await popup.evaluate(() => window.opener)).toBeNull();
  await popup.close();
  await button(boris, 'Проверить').tap();
  await sees(boris, 'Яндекс Диск подключён');

  // The same card that was unavailable before must now deliver the file, and the next line
  // compares it with the original byte for byte.
  const [saved] = await Promise.all([anna.waitForEvent('download'), archiveCard().click()]);
  expect(readFileSync(await saved.path()).equals(archive)).toBe(true);
});

test('deleting the message deletes the file on the disk', async () => {
  // Without this check the empty list expected below would also be reached if no file had ever
  // been on the disk.
  expect(disk.paths()).toHaveLength(1);
  await compact.openChat(boris, 'Поход');
  await compact.chooseForMessage(boris, 'карты.zip', /^Удалить/);
  await expect.poll(disk.paths, PATIENCE).toEqual([]);
});

test("the wide layout has both panels, and shows the provider's last failure", async () => {
  await button(anna, 'Настройки').click();
  await anna.locator('[data-qel-version-badge]').click({ clickCount: 5 });
  await anna.getByPlaceholder('Введите секретный код...').fill(DEV_CODE);
  await anna.keyboard.press('Enter');
  await button(anna, 'Панель Разработчика').click();

  await openPanel(anna, 'aibot');
  provider.failure = 'down';
  await button(anna, 'Проверить').click();
  const reason = await anna.getByRole('tabpanel').getByRole('alert').textContent();
  // Anna leaves the panel and comes back, and the reason she read in the alert must then appear as
  // the last recorded failure.
  await openPanel(anna, 'yadisk');
  await sees(anna, 'Яндекс Диск подключён');

  await openPanel(anna, 'aibot');
  await sees(anna, `Последняя ошибка AI API: ${reason}`);
  provider.failure = null;
  await button(anna, 'Проверить').click();
  await anna.getByText('API на связи!').waitFor();
});
