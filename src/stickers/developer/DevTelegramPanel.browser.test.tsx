/*
 * Drives the panel in a browser against scripted replies: the status request first gets no answer,
 * then settings arrive by way of the refresh button. It checks that saving waits for them and that
 * the token typed before is still sent, without its outer spaces.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { button, noAnswer, renderPanel } from '../../settings/developer/testing/renderPanel';
import DevTelegramPanel from './DevTelegramPanel';

test('without its settings the panel says why it saves nothing, and a token stays typed until they are there', async () => {
  const { answers, sent } = await renderPanel(<DevTelegramPanel />, { status: noAnswer, test: { ok: true } });
  await page.getByLabelText('Токен Telegram-бота (BotFather)').fill(' 12:token ');
  // The outcome of the test takes the place of the failure.
  await button('Проверить бота').click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Подключение успешно');
  await expect.element(button('Сохранить')).toBeDisabled();
  await expect.element(page.getByText('Настройки не загружены')).toBeVisible();

  // One reply serves both the refresh and the save that follows it.
  answers.status = answers.config = { enabled: true, apiBaseUrl: 'https://bots.example' };
  await button('Обновить статус').click();
  await button('Сохранить').click();
  // Polled, because the click doesn't wait for the request to be sent.
  await expect
    .poll(() => sent('config'))
    .toEqual([{ enabled: true, apiBaseUrl: 'https://bots.example', botToken: '12:token' }]);
});
