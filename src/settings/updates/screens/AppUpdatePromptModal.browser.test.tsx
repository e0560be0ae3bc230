import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { invokeTopBackHandler } from '../../../widgets/overlays/backHandlers';
import { ConfirmDialog } from '../../../widgets/panels/ConfirmDialog';
import { AppUpdatePromptModal } from './AppUpdatePromptModal';
import { pressButtons } from './testing/pressButtons';
import { type SituationName, situations } from './testing/situations';
import { standInUpdater } from './testing/standInUpdater';
import { UpdaterProvider } from './useUpdater';

const later = { Закрыть: 'dismiss', Позже: 'dismiss' };

// While installing, the main button is disabled, so its click records nothing and only the two
// dismissals remain. An empty record means that no button called the updater.
test.each<[SituationName, Record<string, string>]>([
  ['Браузер: актуально', {}],
  ['Браузер: обновление', { 'Обновить сейчас': 'ota', ...later }],
  ['ПК: портативная', { 'Обновить (80.0 МБ)': 'download', ...later }],
  ['ПК: загрузка', { 'Отменить загрузку': 'cancel' }],
  ['ПК: ошибка', { 'Обновить (90.0 МБ)': 'download', ...later }],
  ['ПК: готово, но другой файл не скачан', { 'Установить и перезапустить': 'install', ...later }],
  ['Android: пакет скачан', { 'Установить v2.0 beta 27': 'download', ...later }],
  ['Android: установка', later],
])('the buttons of the prompt: %s', async (situation, buttons) => {
  expect(await pressButtons(<AppUpdatePromptModal />, situation)).toEqual(buttons);
});

test('a dialog that opens later stays beneath the prompt and gets no keys until the prompt is gone', async () => {
  const { updater } = standInUpdater({ client: 'web', release: 'ota' });
  const onCancel = vi.fn();
  const screens = (isAsking: boolean) => (
    <UpdaterProvider value={updater}>
      <AppUpdatePromptModal />
      <ConfirmDialog open={isAsking} danger title="Удалить?" onConfirm={() => {}} onCancel={onCancel} />
    </UpdaterProvider>
  );
  const { rerender } = await render(screens(false));
  const prompt = page.getByRole('dialog', { name: 'Доступно обновление QEL' });
  await expect.element(prompt).toHaveFocus();
  await rerender(screens(true));

  // The prompt takes Escape and the back press without closing: `true` says that the press was
  // handled, so it goes no further.
  await userEvent.keyboard('{Escape}');
  expect(invokeTopBackHandler()).toBe(true);
  await expect.element(prompt).toHaveFocus();
  // Stepping back from the dialog itself must wrap to its last button, not leave for the dialog
  // beneath.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  await expect.element(page.getByRole('button', { name: 'Позже' })).toHaveFocus();
  expect(onCancel).not.toHaveBeenCalled();

  await page.getByRole('button', { name: 'Позже' }).click();
  await expect.element(prompt).not.toBeInTheDocument();
  await userEvent.keyboard('{Escape}');
  // Exactly once: the Escape and back press from before were swallowed, not kept for later.
  expect(onCancel).toHaveBeenCalledOnce();
});

test('a download that stands still can be put off', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Registered before anything can fail, so that a broken assertion doesn't leave fake timers to
  // later tests.
  onTestFinished(() => void vi.useRealTimers());
  const { updater } = standInUpdater(situations['Android: загрузка интерфейса']);
  await render(
    <UpdaterProvider value={updater}>
      <AppUpdatePromptModal />
    </UpdaterProvider>,
  );
  // A busy prompt drops its cross and its pair of buttons, and a bundle offers no cancelling
  // either.
  expect(page.getByRole('button').all()).toEqual([]);
  vi.advanceTimersByTime(15_000);
  vi.useRealTimers();
  await page.getByRole('button', { name: 'Позже' }).click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});
