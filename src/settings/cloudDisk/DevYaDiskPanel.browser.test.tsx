/*
 * Drives the cloud disk panel in a real browser against scripted server answers, and checks both
 * what the user sees and what was sent. Each test starts from one connected status and replaces
 * just the answers it is about. The cases centre on failures: a load, save, disconnect or sign-in
 * that goes wrong must say so and must not overwrite or lose settings.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { DEFAULT_YADISK_FOLDER, YADISK_OAUTH_MESSAGE } from '../../../protocol/cloudDisk';
import { button, noAnswer, refusal, renderPanel, SERVER_ORIGIN } from '../developer/testing/renderPanel';
import DevYaDiskPanel from './DevYaDiskPanel';

/**
 * Two values lie outside the form's own choices on purpose: 3000 bytes is no listed threshold, and
 * 'root' is no listed folder mode.
 */
const status = { connected: true, enabled: false, minSizeBytes: 3000, folderName: 'Файлы', rootMode: 'root' };
const signIn = button('Войти через Яндекс ID');

/**
 * The test's answers are spread last, so they win over the defaults for the same path.
 */
const show = (answers: Parameters<typeof renderPanel>[1]) =>
  renderPanel(<DevYaDiskPanel />, { status, config: status, 'status?quota=1': status, ...answers });

// Puts the real window.open back, so that a stub from one test doesn't decide the next one.
afterEach(() => void vi.restoreAllMocks());

test('after a failed first load nothing is saved until a status has loaded', async () => {
  await show({ status: refusal(), test: refusal('Яндекс Диск не подключён') });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось получить статус Яндекс Диска');
  await expect.element(button('Сохранить')).toBeDisabled();
  await expect.element(signIn).toBeDisabled();

  // The connection test is refused too, yet a status arrives with it: that is what unlocks saving
  // and fills in the folder.
  await button('Проверить').click();
  await expect.element(button('Сохранить')).toBeEnabled();
  await expect.element(page.getByLabelText('Папка на Диске')).toHaveValue('Файлы');
});

test('a save keeps an unusual size, sends only typed credentials, and loses none when it fails', async () => {
  const { answers, sent } = await show({ config: noAnswer });
  // 3000 / 1024 is about 2.9, shown as 3 KB; the exact 3000 must still be what gets sent.
  await expect.element(page.getByLabelText('Минимальный размер')).toHaveDisplayValue('От 3 КБ');
  await expect.element(button('Перенести на Диск (0 шт • 0 Б)')).toBeDisabled();
  // A folder of blanks counts as empty and is replaced by the default folder on saving.
  await page.getByLabelText('Папка на Диске').fill(' ');
  await page.getByLabelText('OAuth-токен').fill(' y0_typed ');
  await button('Сохранить').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Ошибка сохранения настроек');

  // The answers are changed in place, so the second click on the still mounted panel succeeds with
  // the token typed before the failure.
  answers.config = status;
  await button('Сохранить').click();
  await expect.element(page.getByLabelText('OAuth-токен')).toHaveValue('');
  const settings = { enabled: false, minSizeBytes: 3000, folderName: DEFAULT_YADISK_FOLDER, rootMode: 'auto' };
  // Index 1 is the second save. The token went out trimmed, and the client keys that nobody typed
  // carry no value.
  expect(sent('config')[1]).toEqual({ ...settings, oauthToken: 'y0_typed' });
});

test('a failed disconnect says so', async () => {
  await show({ disconnect: refusal() });
  await button('Отключить').click();
  // Two buttons share this name while the dialog is open, so the search is narrowed to the dialog.
  await page.getByRole('dialog').getByRole('button', { name: 'Отключить' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось отключить Яндекс Диск');
});

// The last column counts calls to window.open: a javascript: address is refused before any, while
// an https one is tried once and blocked.
test.each([
  ['javascript:alert(1)', 'Не удалось создать ссылку авторизации Яндекс ID', 0],
  ['https://id.example/authorize', 'Браузер не дал открыть окно авторизации', 1],
])('a sign-in at %s that opens no window is a failure', async (authUrl, text, attempts) => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  const { sent } = await show({ 'oauth/start': { authUrl } });
  await signIn.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent(text);
  // With no client keys typed there is nothing to save before the sign-in, hence no config
  // request.
  expect([open.mock.calls.length, sent('config')]).toEqual([attempts, []]);
});

test("the result of a sign-in counts only from our window and the server's origin", async () => {
  // Two iframes supply real window objects, which a MessageEvent needs as its source.
  const [opened, stranger] = [1, 2].map(() => document.body.appendChild(document.createElement('iframe')));
  vi.spyOn(window, 'open').mockReturnValue(opened?.contentWindow ?? null);
  const { sent } = await show({ 'oauth/start': { authUrl: 'https://id.example/authorize' } });
  await signIn.click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Окно авторизации Яндекс ID открыто');

  const post = (frame: HTMLIFrameElement | undefined, origin: string, type = YADISK_OAUTH_MESSAGE) =>
    window.dispatchEvent(
      new MessageEvent('message', { source: frame?.contentWindow, origin, data: { type, ok: true } }),
    );
  // The first three messages are each wrong in one respect: the window, the origin, the type. Only
  // the fourth matches in all of them.
  post(stranger, SERVER_ORIGIN);
  post(opened, 'https://id.example');
  post(opened, SERVER_ORIGIN, 'other');
  post(opened, SERVER_ORIGIN);
  await expect.element(page.getByRole('status')).toHaveTextContent('Яндекс Диск успешно авторизован и подключён!');
  // A single reload with quota shows that the three messages before it were ignored.
  expect(sent('status?quota=1')).toHaveLength(1);
});
