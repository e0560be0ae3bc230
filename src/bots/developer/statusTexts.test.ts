/*
 * Checks the panel's status texts against raw server answers. Each answer first goes through
 * `normalizeAiStatus`, so the tables also cover absent and malformed fields.
 */
import { expect, test } from 'vitest';
import { normalizeAiStatus } from '../../../protocol/bots/aiSettings';
import { engineStates, mainKeyTexts, testHint, whisperKeyTexts } from './statusTexts';

// A 'local' source wins over `hasApiKey`. A key without a source reads as stored in the database,
// and an absent mask leaves no space before '(из .env)'.
test.each([
  [{ hasApiKey: true, apiKeySource: 'local', whisperApiKeySource: 'env' }, 'Локально (без ключа)', '(из .env)'],
  [{ hasApiKey: true, apiKeySource: 'env', apiKeyMasked: '…' }, '… (из .env)', 'Не задан'],
  [{ hasApiKey: true, apiKeyMasked: '…', whisperApiKeySource: 'inherited' }, '… (в БД)', 'По умолчанию основной ключ'],
  [{ whisperApiKeySource: 'settings' }, 'Не задан', 'Свой ключ: задан'],
])('the states of the keys for %j', (answer, main, whisper) => {
  const status = normalizeAiStatus(answer);
  expect([mainKeyTexts(status).state, whisperKeyTexts(status).state]).toEqual([main, whisper]);
});

// The last row names two engines: `engine` wins over `backend`, and the model is left out because
// nothing is available.
test.each([
  ['nonsense', 'STT (Faster-Whisper / Vosk): нет'],
  [{ fasterWhisperAvailable: true, model: 'small' }, 'Faster-Whisper STT: готов (small)'],
  [{ backend: 'VOSK', fasterWhisperAvailable: true }, 'Vosk STT: готов'],
  [{ engine: 'Faster', backend: 'vosk', model: 'small' }, 'Faster-Whisper STT: нет'],
])('the local recognition %j reads "%s"', (localSttStatus, text) => {
  // Recognition is the second of the three engine states.
  expect(engineStates(normalizeAiStatus({ localSttStatus }))[1]?.text).toBe(text);
});

// The rows follow the order in which the hints are tried.
test.each([
  [false, { enabled: true, hasApiKey: true }, 'Включите'],
  [true, { hasApiKey: true }, 'Нажмите'],
  [true, { enabled: true }, 'Сначала'],
  [true, { enabled: true, hasApiKey: true }, undefined],
])('with the switch at %s and the status %j the hint begins with %s', (isOn, answer, word) => {
  expect(testHint(isOn, normalizeAiStatus(answer))?.split(' ')[0]).toBe(word);
});
