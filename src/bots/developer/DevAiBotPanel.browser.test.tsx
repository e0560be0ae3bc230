/*
 * Drives the whole AI settings panel in a real browser against canned server answers. Each test
 * renders it with its own answers, may swap them later through `answers`, and acts through labels
 * and buttons as a user would. What reached the server is read back with `sent`. The cases centre
 * on typed keys: when they are sent, kept or dropped as loads, saves and presets change the form.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AI_PROVIDER_PRESETS, STARTING_AI_SETTINGS } from '../../../protocol/bots/aiSettings';
import { button, noAnswer, refusal, renderPanel } from '../../settings/developer/testing/renderPanel';
import DevAiBotPanel from './DevAiBotPanel';

/**
 * Neither model is in `recommendedModels` below, so the form starts with a typed model, and a
 * value that survives a preset or a reload can be recognised.
 */
const settings = { ...STARTING_AI_SETTINGS, chatModel: 'my-model', whisperModel: 'my-whisper' };
const status = {
  ...settings,
  hasApiKey: true,
  apiKeySource: 'settings',
  recommendedModels: [{ id: 'deepseek-flash', label: 'Flash' }],
  providerPresets: AI_PROVIDER_PRESETS,
};

/**
 * Matches the start of a label, so 'TTS Голос' finds the field labelled 'TTS Голос по умолчанию'.
 */
const field = (label: string) => page.getByLabelText(new RegExp(`^${label}`));
/**
 * The test's own answers are spread last and so can replace the default status.
 */
const show = (answers: Parameters<typeof renderPanel>[1]) => renderPanel(<DevAiBotPanel />, { status, ...answers });

// An HTML page counts as a lost connection, a plain 'OK' gets the text for a failed load, and a
// refusal shows the server's own words.
test.each([
  ['Ошибка связи с сервером', noAnswer],
  ['Ошибка связи с сервером', () => new Response('<html>Wi-Fi</html>')],
  ['Не удалось загрузить настройки AI-провайдера', () => new Response('OK')],
  ['Нет прав', { error: 'Нет прав' }],
])('after "%s" nothing is saved until a status has loaded', async (text, failure) => {
  const { answers, sent } = await show({ status: failure, config: status });
  await expect.element(page.getByRole('alert')).toHaveTextContent(text);
  await expect.element(button('Сохранить')).toBeDisabled();
  await field('API Key').fill(' sk-typed ');
  // Enter in a field would submit the form even though the button is disabled. The single request
  // expected at the end proves that this one sent nothing.
  await userEvent.keyboard('{Enter}');

  answers.status = status;
  await button('Обновить статус').click();
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  await button('Сохранить').click();
  // The key typed before the load is still there, because the loaded address equals the starting
  // one, and it goes out without its spaces.
  expect(sent('config')).toEqual([{ ...settings, apiKey: 'sk-typed' }]);
});

test('clearing one key saves the others, which stay typed until the server has taken them', async () => {
  const { answers, sent } = await show({ config: refusal('Неверный адрес') });
  await field('API Key').fill('sk-main');
  await field('Ключ Whisper').fill('sk-whisper');
  await button('Очистить сохранённый ключ').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Неверный адрес');

  answers.config = settings;
  await button('Очистить сохранённый ключ').click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Основной API-ключ удалён');
  // The second request carries the flag for the main key but not 'sk-main': for the key being
  // cleared, the flag takes the place of the typed text. The Whisper key typed beside it is saved
  // in the same request.
  expect(sent('config')[1]).toEqual({ ...settings, clearApiKey: true, whisperApiKey: 'sk-whisper' });
  await expect.element(field('Ключ Whisper')).toHaveValue('');
  // The answer to the save has no `hasApiKey`, so there is no key left to test with.
  await expect.element(button('Проверить')).toBeDisabled();
});

test('a preset replaces an own model, and leaves a recognition model that it does not name', async () => {
  await show({});
  await expect.element(field('Model ID')).toHaveValue('my-model');
  await button('DeepSeek').click();
  await expect.element(button('DeepSeek')).toHaveAttribute('aria-pressed', 'true');
  // The preset's model is a recommended one, so the form moves from the typed Model ID to the
  // list.
  await expect.element(field('Основная модель')).toHaveValue('deepseek-flash');
  await expect.element(field('Whisper модель')).toHaveValue('my-whisper');

  // Going back to a typed model starts from the chosen one instead of an empty field.
  await field('Основная модель').selectOptions('__custom__');
  await expect.element(field('Model ID')).toHaveValue('deepseek-flash');
});

test('the field for the key may stay empty only while the address stays', async () => {
  await show({});
  await expect.element(field('API Key')).toHaveAttribute('placeholder', 'Оставьте пустым, чтобы не менять ключ');
  await button('DeepSeek').click();
  await expect.element(field('API Key')).toHaveAttribute('placeholder', expect.stringMatching(/^Вставьте ключ/));
});

test("a reload that brings the stored address back doesn't leave another provider's key beside it", async () => {
  await show({});
  await button('DeepSeek').click();
  await field('API Key').fill('sk-of-deepseek');
  // The reload restores the stored Base URL. The key was typed for the preset's address, so it
  // must go.
  await button('Обновить статус').click();
  await expect.element(button('DeepSeek')).toHaveAttribute('aria-pressed', 'false');
  await expect.element(field('API Key')).toHaveValue('');
});

test('a test without "ok" has failed, and the late reload after it does not undo a save', async () => {
  const { answers } = await show({ test: { ok: false }, config: { ...status, ttsVoice: 'nova' } });
  // Waits for the first load to end, so that the answer set next serves only the reload that
  // follows the test.
  await expect.element(button('Проверить')).toBeEnabled();
  let answerLate = (_: Response) => {};
  answers.status = () =>
    new Promise((resolve) => {
      answerLate = resolve;
    });
  await button('Проверить').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Проверка API не удалась');

  await button('Сохранить').click();
  await expect.element(field('TTS Голос')).toHaveValue('nova');
  const stale = Response.json(status);
  answerLate(stale);
  // Once its body is read, the stale status has reached the client. Without this wait the last
  // check could pass before the answer arrived.
  await expect.poll(() => stale.bodyUsed).toBe(true);
  await field('TTS Модель').fill('tts-2');
  await expect.element(field('TTS Голос')).toHaveValue('nova');
});
